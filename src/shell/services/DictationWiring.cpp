/*
 * Turns what the dictation controller reports into program state, notices and pauses of whatever
 * is being read aloud. The constructor connects the controller's callbacks, then `start` adds the
 * observers that arm the voice key and fetch models. When a take begins, the panel's reading and a
 * client's session are paused and remembered; a withdrawn take hands them back. The phase on show
 * is derived from two flags, listening and settling. A double tap on the key toggles reading, and
 * a third tap takes that back through `m_wantsReading`.
 */
#include "shell/services/DictationWiring.h"

#include "connect/sessions/ConnectRouter.h"
#include "connect_ui/shortcut/HotkeyRouter.h"
#include "foundation/AppPaths.h"
#include "foundation/Tell.h"
#include "panel/controls/ShortcutRecorder.h"
#include "platform/desktop/Accessibility.h"
#include "platform/desktop/Notice.h"
#include "platform/keys/KeyPosting.h"
#include "platform/sound/Microphone.h"
#include "recognition/WhisperModel.h"
#include "shell/status/AccessibilityAlert.h"

DictationWiring::DictationWiring(LiveSettings& settings, LiveState& state, PanelWiring& panel)
    : m_settings(settings)
    , m_state(state)
    , m_panel(panel)
{
    platform::microphone::prepare();
    // The handlers have to be in place before `start` arms the key, so that the first press finds
    // them.
    connectTakes();
    // The observers below hear only of later changes, so the present state is fetched by hand.
    downloadChanged();
    // The state tells of a failed download in the interface language, so it is made anew when that changes.
    m_observations = {
        platform::observe(WhisperModel::kDownloadChanged, [this] { downloadChanged(); }),
        platform::observe(L10n::kLanguageChanged, [this] { downloadChanged(); }),
    };
}

void DictationWiring::connectTakes()
{
    // Returns a copy of the settings as they are at the moment of the call, so nothing here has to
    // pass changes on.
    m_controller.prefs = [this] { return *m_settings; };
    m_controller.onActive = [this](bool isActive) { isActive ? takeBegan() : takeEnded(); };
    m_controller.onWithdrawn = [this] { takeWithdrawn(); };
    m_controller.onLevel = [this](float level) { tell(onLevel, level); };
    m_controller.onSettling = [this](bool isSettling) {
        m_isSettling = isSettling;
        showPhase();
    };
    m_controller.onInserted = [this](const QString&) { landed(); };
    m_controller.onLeftOnClipboard = [this] { showWaiting(); };
    m_controller.onError = [this](const QString& message) { failed(message); };
    m_controller.onTrouble = [this](const QString& message) { notify(message); };
    m_controller.onKeyTaken = [this](const KeyCombo& key) {
        const QString message = ShortcutNote { key }.text();
        failed(message);
        notify(message);
    };
    m_controller.onRead = [this] { read(); };
    m_controller.onCancelRead = [this] { cancelRead(); };
}

// To be called once, since a second call would append a second set of observers. `follow` runs its
// task at once, so this already arms the key and starts the downloads.
void DictationWiring::start()
{
    const auto lookForMicrophone = [this] {
        m_state.set(&ProgramState::needsMicrophone, !platform::microphone::isPresent());
    };
    // Observers are told inside the change itself. The two that hold back speech therefore wait
    // for a turn of their own, when the reading or session that made the change has finished
    // starting.
    m_observations.insert(m_observations.end(),
        {
            m_settings.follow([this] { followSettings(); }, &Prefs::dictationEnabled, &Prefs::separateShortcuts,
                &Prefs::languages, &Prefs::liveTyping),
            m_state.observe([this] { arm(); }, &ProgramState::accessibilityProblem),
            m_state.observe([this] { platform::onMain([this] { holdBackReading(); }); }, &ProgramState::isReading),
            m_state.observe(
                [this] { platform::onMain([this] { holdBackSession(); }); }, &ProgramState::clientIsSpeaking),
            platform::observe(ShortcutRecorder::kKeyboardChanged, [this] { rest(ShortcutRecorder::hasKeyboard()); }),
            platform::observe(platform::microphone::kChanged,
                [=, this] {
                    // Needs the old value of `needsMicrophone`, so it runs before
                    // `lookForMicrophone` overwrites it. The failure goes when a microphone
                    // appears after none was there, not at other changes of devices.
                    if (m_state->needsMicrophone && platform::microphone::isPresent())
                        m_state.set(&ProgramState::dictationFailure, std::nullopt);
                    lookForMicrophone();
                }),
        });
    platform::onMain(lookForMicrophone);     // the sound server has answered by then
}

void DictationWiring::rest(bool resting)
{
    // Before the launch is complete the flag is only stored, and the next `arm` goes by it.
    m_isResting = resting;
    if (m_state->isLaunched)
        arm();
}

void DictationWiring::followSettings()
{
    arm();
    if (!m_settings->dictationEnabled)
        return m_state.set(&ProgramState::dictationFailure, std::nullopt);
    if (!kTestHome)
        platform::accessibility::switchOn();
    fetchModels();
}

void DictationWiring::fetchModels()
{
    // The default model is fetched in every case, the small one in addition. One language without
    // live typing needs just the first; two languages, or live typing with one, need both.
    WhisperModel::startDownload();
    if (m_settings->dictationLanguages().size() > 1 || m_settings->liveTyping)
        WhisperModel::startDownload(WhisperModel::Size::Small);
}

// Follows the voice key also with dictation off, if a double tap on it reads.
void DictationWiring::arm()
{
    // The key is let go when dictation is off and reading has its own shortcut, or while resting.
    // `voiceKeyWorks` then keeps what the last arming reported.
    const bool isWanted = m_settings->dictationEnabled || !m_settings->separateShortcuts;
    if (isWanted && !m_isResting)
        m_state.set(&ProgramState::voiceKeyWorks, m_controller.arm());
    else
        m_controller.disarm();
}

// Pauses at once, even where showing the take is delayed, because recording is already under way.
void DictationWiring::takeBegan()
{
    m_pausedReading = m_panel.reading().pause();     // the microphone would hear it
    // Held weakly, so a session that ends during the take is not kept alive for the resume.
    m_pausedSession = ConnectRouter::shared().pauseForDictation();
    const auto show = m_unshownTake.guard([this] {
        m_isListening = true;
        m_state.set(&ProgramState::dictationFailure, std::nullopt);
        showPhase();
    });

    // Most presses of AltGr are typing, at which nothing should flicker.
    constexpr double kLongerThanTyping = 0.25;
    // With AltGr as a separate voice key, a press of 0.1 seconds ends before `show` is due and
    // never appears as listening. In the other cases the take shows immediately.
    if (m_settings->separateShortcuts && platform::voiceKeyIsAltGr())
        platform::onMainAfter(kLongerThanTyping, show);
    else
        show();
}

void DictationWiring::takeEnded()
{
    // Voids a `show` that is still waiting. Without this, a press shorter than the delay would
    // switch to listening after its own end, with no further event to switch it off.
    m_unshownTake.renew();
    m_isListening = false;
    showPhase();
}

// Resumes only what was paused for the take. The exchanges empty both memories first, so a second
// call does nothing, and a session that has ended meanwhile locks to null.
void DictationWiring::takeWithdrawn()
{
    if (std::exchange(m_pausedReading, false))
        m_panel.reading().resume();
    if (const auto session = std::exchange(m_pausedSession, {}).lock())
        session->resume();
}

// A reading that begins during a take waits like one that was under way: its words would be dictated.
void DictationWiring::holdBackReading()
{
    // The flag is only ever raised here. Storing a false from `pause` would erase what `takeBegan`
    // had noted.
    if (m_isListening && m_panel.reading().pause())
        m_pausedReading = true;
}

void DictationWiring::holdBackSession()
{
    ConnectRouter& router = ConnectRouter::shared();
    // If no session was paused, `lock` gives null, which differs from a newly active session, so
    // that one is paused. If the active session is the remembered one, it is left to speak.
    const bool wasResumed = router.activeSession() == m_pausedSession.lock();     // by the user, who wants to hear it
    if (m_isListening && m_state->clientIsSpeaking && !wasResumed)
        m_pausedSession = router.pauseForDictation();
}

void DictationWiring::showPhase()
{
    using enum MenuBarState;
    // Listening wins over settling: a take begun while the previous one settles shows as
    // listening, and falls back to processing if it ends first.
    m_state.set(&ProgramState::phase, m_isListening ? Listening : m_isSettling ? Processing : Idle);
}

void DictationWiring::landed()
{
    // A take that was inserted also goes through `showWaiting`, which clears the notice and the
    // timer an earlier take may have left.
    m_settings.set(&Prefs::triedDictation, true);
    showWaiting();
}

// Whether the last take could not be pasted.
void DictationWiring::showWaiting()
{
    m_state.set(&ProgramState::waitingOnClipboard, m_controller.waitingOnClipboard());
    // Ends the watch for an earlier take, whose change count no longer applies.
    m_clipboardTimer.reset();
    if (!m_controller.waitingOnClipboard()) {
        if (!m_state->dictationFailure)     // a failure of this take has a notice of its own
            platform::withdrawNotice();
        return;
    }
    watchClipboard();
    // Dereferencing is allowed because the second argument is true, for which the function returns
    // a text whatever the first one is.
    const QString message = *statusAlertTooltip(m_state->accessibilityProblem.has_value(), true);
    // The message becomes the dictation failure only in the notice's action, just before the panel
    // comes up with it.
    platform::showNotice(L("Dictation"), message, [this, message] {
        failed(message);
        m_panel.showWithoutKeyboard();
    });
}

// Once something else was copied, the take is no longer there to paste.
void DictationWiring::watchClipboard()
{
    constexpr double kLookAgain = 1.5;
    const platform::Clipboard& clipboard = platform::Clipboard::general();
    // The change count is captured when the watch begins. If it was 7, each look that still finds
    // 7 returns, and the first that finds another number drops the waiting take.
    m_clipboardTimer =
        std::make_unique<platform::RepeatingTimer>(kLookAgain, [this, &clipboard, count = clipboard.changeCount()] {
            if (clipboard.changeCount() == count)
                return;
            m_controller.clearWaitingOnClipboard();
            m_state.set(&ProgramState::waitingOnClipboard, false);
            // Stays last, since it destroys the timer that holds this lambda and its captures.
            m_clipboardTimer.reset();
        });
}

void DictationWiring::failed(const QString& message)
{
    m_state.set(&ProgramState::dictationFailure, message);
    m_panel.reading().showNote(message);
}

// Where the desktop has no notifications, the panel comes up and tells.
void DictationWiring::notify(const QString& message)
{
    // Stays silent where the failure is already in view. An unset `isFailureShown` counts as not
    // shown.
    if (!m_panel.showsHome() && !(isFailureShown && isFailureShown()))
        platform::showNotice(L("Dictation"), message, [this] { m_panel.showWithoutKeyboard(); });
}

void DictationWiring::read()
{
    // Noted before anything starts, so that `cancelRead` can name the moment from which a session
    // belongs to this double tap.
    m_askedToReadAt = QDateTime::currentDateTimeUtc();
    m_wantsReading = false;
    // A double tap that ended a client's session is used up: `m_wantsReading` stays false and a
    // third tap has nothing to take back.
    if (ConnectRouter::shared().endActiveSession())
        return;
    m_wantsReading = !m_panel.reading().isReading();
    if (!m_wantsReading)
        return m_panel.stopPanelReading();

    // Finding the selection turns the main loop, and a third tap may come meanwhile.
    tell(onRead, [this] {
        // A third tap during this call may find no reading to stop yet. It has cleared
        // `m_wantsReading` by then, so the check afterwards stops the reading that began in spite
        // of it.
        m_panel.reading().readSelection();
        if (!m_wantsReading && m_panel.reading().isReading())
            m_panel.stopPanelReading();
    });
}

void DictationWiring::cancelRead()
{
    // Acts once for each double tap that asked for reading; after one that stopped something, it
    // does nothing.
    if (!std::exchange(m_wantsReading, false))
        return;
    ConnectRouter::shared().endSession(m_askedToReadAt);
    HotkeyRouter::shared().cancelPress();
    if (m_panel.reading().isReading())
        m_panel.stopPanelReading();
}

void DictationWiring::downloadChanged()
{
    // Read before the state is replaced, so that only the start and the end of a download get past
    // the check below. Mere progress, or a new language, just renews the state.
    const bool wasComing = m_state->dictationModel.isComing();
    m_state.set(&ProgramState::dictationModel, WhisperModel::state());
    if (wasComing == m_state->dictationModel.isComing())
        return;
    m_state.set(&ProgramState::dictationFailure, std::nullopt);     // it may have told that there was no model
    if (wasComing)
        platform::withdrawNotice();
}
