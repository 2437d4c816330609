/*
 * Turns voice key events into takes and hands ended ones over to be settled. Events from the
 * monitor go to `m_gestures`, which answers with actions that `perform` carries out. The recorder
 * starts at the press, but `m_take` is set only when `commitTake` runs and is emptied by `endTake`
 * or `dropTake`, so it tells whether a take is being recorded. A recorder that did not start
 * leaves its reason in `m_refusal`, which keeps a take from beginning and is shown only if the
 * press was meant.
 */
#include "dictation/DictationController.h"

#include "dictation/live/LiveDictation.h"
#include "dictation/take/Redo.h"
#include "engine/Supervisor.h"
#include "foundation/Log.h"
#include "foundation/Tell.h"
#include "foundation/keys/EventTapThread.h"
#include "foundation/text/L10n.h"

namespace {

// Why a recording is not worth a decode.
std::optional<QString> emptiness(size_t samples, float peak)
{
    // The order decides which reason is given: a recording that is both silent and too short is
    // reported as silence. A peak of 0.15 is below the threshold of 0.2 and counts as silence
    // however long the recording is.
    if (samples == 0)
        return L("No audio captured");
    if (peak < DictationController::kSilenceThreshold)
        return L("No speech heard");
    if (samples < WhisperEngine::kShortestDecoded)
        return L("Recording too short");
    return std::nullopt;
}

}

// The callbacks call `prefs` anew each time, so a function assigned to it after construction is
// used from then on.
DictationController::DictationController()
    : m_gestures([this] { return prefs(); }, [this](VoiceKeyAction action) { perform(action); })
    , m_tapsDropped(platform::observe(kEventTapsDropped, [this] { m_gestures.finish(); }))
{
    m_gestures.onMeant = [this] { pressMeant(); };
    m_monitor.key = [this] { return prefs().voiceKey; };
    m_monitor.onPress = [this] { keyMoved(VoiceKeyEvent::Press); };
    m_monitor.onRelease = [this] { keyMoved(VoiceKeyEvent::Release); };
    m_monitor.onEscape = [this] {
        // The live text hears of Escape before the gestures do, because they may cancel the take,
        // and `dropTake` then releases the live session.
        m_live.userEscaped();
        keyMoved(VoiceKeyEvent::Escape);
    };
    m_monitor.onInput = [this] { m_memory->userActed(); };
    m_monitor.onKey = [this](int64_t keyCode) {
        m_live.userTyped(keyCode);
        m_gestures.otherInput();
    };
    m_monitor.onClick = [this] {
        m_live.userClicked();
        m_gestures.otherInput();
    };
    m_monitor.onKeyTaken = [this](const KeyCombo& key) { tell(onKeyTaken, key); };
    m_recorder.onLevel = [this](float level) {
        // The recorder already runs before the take is committed; levels from that time are not
        // passed on.
        if (m_take)
            tell(onLevel, level);
    };
    m_recorder.onLost = [this] { inputLost(); };
}

bool DictationController::arm()
{
    LiveDictation::prepare(prefs());
    return m_monitor.start();
}

void DictationController::disarm()
{
    m_monitor.stop();
    m_gestures.finish();
}

void DictationController::directPress()
{
    m_gestures.holdAtOnce();
}

void DictationController::directRelease()
{
    keyMoved(VoiceKeyEvent::Release);
}

void DictationController::keyMoved(VoiceKeyEvent event)
{
    if (event == VoiceKeyEvent::Press)
        m_monitor.lastReleaseAt.reset();     // a take may end with this press, and then no release counts
    m_gestures.handle(event);
}

// Only now is it sure that the user wants a take: a tap or a chord never complains.
void DictationController::pressMeant()
{
    if (m_take)
        platform::liftVoiceKey();     // else Escape would reach the desktop as a combination with the voice key
    // A missing model is looked for only once there is a take. It then ends the same way as a
    // recorder that did not start.
    if (m_take && !Supervisor::shared().hasDictationModel())
        m_refusal = Supervisor::shared().dictation().message();
    // A copy, because the Escape can lead to `dropTake`, which clears `m_refusal` before the
    // message is reported.
    if (const std::optional<QString> refusal = m_refusal) {
        m_gestures.handle(VoiceKeyEvent::Escape);
        reportTrouble(*refusal);
    }
}

void DictationController::perform(VoiceKeyAction action)
{
    switch (action) {
    case VoiceKeyAction::BeginBuffering:
        return beginBuffering();
    case VoiceKeyAction::CommitTake:
        return commitTake();
    case VoiceKeyAction::EndTakeAndInsert:
        return endTake();
    case VoiceKeyAction::CancelTake:
        if (dropTake())
            Log::write("dictation: take cancelled");
        return;
    // `dropTake` tells whether a take had begun. If only the buffer was dropped, `onActive(true)`
    // was never sent and there is nothing to withdraw.
    case VoiceKeyAction::DiscardBuffer:
    case VoiceKeyAction::DiscardTake:
        if (dropTake())
            tell(onWithdrawn);
        return;
    case VoiceKeyAction::ToggleRead:
        return tell(onRead);
    case VoiceKeyAction::RedoNextLanguage:
        return tripleTapped();
    default:
        return;
    }
}

void DictationController::beginBuffering()
{
    // Recording begins before it is known whether this press becomes a take, so that the first
    // words are not lost. The assignment also clears the refusal of an earlier press when the
    // recorder starts.
    m_refusal = m_recorder.start(simulatedAudio);
    if (!m_refusal && prewarmsAtPress(prefs()))
        Supervisor::shared().prewarmDictation();
}

void DictationController::commitTake()
{
    if (m_refusal)
        return;
    // The take keeps the preferences as they are now; a change made while the user speaks counts
    // from the next take.
    m_take = std::make_shared<Take>(Take { prefs() });
    m_monitor.setTakeActive(true);
    Log::write("dictation: take started");
    Supervisor::shared().prewarmDictation();
    if (const QStringList declared = m_take->prefs.dictationLanguages(); LanguageWatch::isOfUse(declared))
        m_watch.emplace(m_recorder, declared);
    // The lambda looks at `m_watch` at each call and gives empty evidence when the languages are
    // not watched. Because it reaches into `m_watch`, both `endTake` and `dropTake` reset
    // `m_ahead` first.
    m_ahead.emplace(m_recorder, m_take->prefs, m_sticky,
        [this] { return m_watch ? m_watch->evidence() : TakeLanguage::Evidence(); });
    readContext();
    beginLive();
    if (!m_live.recording())
        rememberField();
    tell(onActive, true);
}

void DictationController::endTake()
{
    // From here on no take is being recorded, so a second call returns at once and no more levels
    // are sent.
    const std::shared_ptr<Take> take = std::exchange(m_take, nullptr);
    if (!take)
        return;
    take->released = TakeClock::now();
    take->target.window = platform::frontWindow();
    take->keyUp = m_monitor.lastReleaseAt;
    take->live = m_live.release();
    take->samples = std::make_shared<const std::vector<float>>(m_recorder.stop());
    // What the watch and the writing ahead have found must be fetched before they are reset below.
    if (m_watch)
        take->evidence = m_watch->evidence();
    take->heard = m_ahead->heard();
    m_ahead.reset();
    m_watch.reset();
    m_monitor.setTakeActive(false);

    // The decode begins before anything is drawn, and the glow does not go out between recording and working.
    const std::optional<QString> ending = emptiness(take->samples->size(), m_recorder.peakLevel());
    if (ending)
        tell(onSettling, true);
    else
        settle(take);
    tell(onActive, false);
    if (ending) {
        if (take->live)
            takeLiveTextBack(take->live);
        Log::write("dictation: take dropped — " + *ending);
        tell(onError, *ending);
        if (take->samples->empty())     // even silence has samples: the device does not work
            tell(onTrouble, *ending);
        // Takes back the `onSettling(true)` from above, unless an earlier take is still shown. In
        // that case `stopShowing` does it when the last one goes.
        if (m_shown.empty())
            tell(onSettling, false);
    }
}

// The take ends here, so that nobody speaks on in vain. A press that is no take yet goes on without sound.
void DictationController::inputLost()
{
    platform::expectMainThread();
    if (!m_take) {
        // Kept and not reported yet: `commitTake` makes no take while it is set, and `pressMeant`
        // tells the user if the press was meant.
        m_refusal = L("No microphone found");
        return;
    }
    m_gestures.finish();
    warn(L("The microphone is gone. What you said until then is kept."));
}

// False when no take had begun: then only the sound that was recorded ahead is dropped.
bool DictationController::dropTake()
{
    m_recorder.stop();
    m_refusal.reset();
    m_ahead.reset();
    m_watch.reset();
    if (const LiveTakes::Session session = m_live.release())
        takeLiveTextBack(session);
    m_monitor.setTakeActive(false);
    // `onActive(true)` is sent only by `commitTake`, so without a take there is no
    // `onActive(false)` either.
    if (!std::exchange(m_take, nullptr))
        return false;
    tell(onActive, false);
    return true;
}

void DictationController::tripleTapped()
{
    if (m_gestures.alsoReads())
        tell(onCancelRead);

    const RetainedTake last = m_retained.value_or(RetainedTake());
    const std::optional<QString> declined =
        Redo::tripleTapDeclines(last.landed, last.at, TakeClock::now(), m_memory->currentEpoch(), isBusy());
    const std::optional<QString> next =
        declined ? std::nullopt : Redo::nextLanguage(last.language, prefs().dictationLanguages());
    // `next` is missing either because the redo was declined, with a reason, or because there is
    // no other language to go to.
    const QString line = next
        ? QString("dictation: triple-tap — redo as %1 (was %2)").arg(*next, last.language)
        : "dictation: triple-tap — not redone: " + declined.value_or("only one language is declared");
    Log::write(line);
    tell(onTripleTap, line, next);
    if (next)
        redo(*next, last.landed);
}

// With de, en and fr declared and the last take settled as en, de and fr are left. Before the
// first retained take the list is empty.
QStringList DictationController::redoLanguages() const
{
    if (!m_retained)
        return {};
    QStringList others = prefs().dictationLanguages();
    others.removeAll(m_retained->language);
    return others;
}

void DictationController::redo(const QString& language)
{
    redo(language, std::nullopt);
}

// With `takesBack` the earlier text is to be erased from its field first; without it the new text
// is added and the old one stays where it is.
void DictationController::redo(const QString& language, const std::optional<RetainedTake::Landed>& takesBack)
{
    if (!m_retained || isBusy())
        return;
    Take::Redo again { language, m_retained->text, takesBack };
    if (takesBack) {
        again.eraser = std::make_shared<LiveTyper>(takesBack->spot.pid, simulatedField);
        // `settleFirst` ends this watch when the redo is done.
        m_live.watch(again.eraser);
    }
    // Goes through the same queue as a recorded take, with the retained sound in place of a new
    // recording.
    settle(std::make_shared<Take>(Take { .prefs = prefs(),
        .samples = m_retained->samples,
        .released = TakeClock::now(),
        .redo = again,
        .target = { platform::frontWindow() } }));
}
