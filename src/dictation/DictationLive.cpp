/*
 * Does what accompanies a take while it is recorded: it reads the text around the caret, starts
 * the live typing and steers it by the languages heard. `commitTake` calls `readContext` and
 * `beginLive` once `m_take` is set, and `rememberField` only if no live session is recording. Slow
 * reads of other programs are left to queues, so that the main thread does not wait for them.
 */
#include "dictation/DictationController.h"

#include "dictation/field/TakeSpacing.h"
#include "dictation/live/LiveDictation.h"
#include "foundation/Tell.h"
#include "platform/system/Programs.h"

void DictationController::readContext()
{
    if (!ContextPrompt::isOn())
        return;
    if (simulatedField || onDryRun) {
        // The capture is made at once, and the job merely returns it. A dry run without a
        // simulated field gets an unreadable one, so no real field is read.
        const ContextPrompt::Capture capture =
            ContextPrompt::capture(simulatedField ? *simulatedField : SimulatedField { .unreadable = true });
        m_take->context = ContextPrompt::atPress(capture.app, [capture] { return capture; });
        return;
    }
    const auto window = platform::typingWindow();
    const QString app = window ? platform::programs::idOf(*window) : "unknown";
    m_take->context = ContextPrompt::atPress(
        app, [app, pid = window ? window->process : 0] { return ContextPrompt::capture(pid, app); });
}

// The program may be too busy to tell when the take lands.
void DictationController::rememberField()
{
    const auto window = simulatedField || onDryRun ? std::nullopt : platform::typingWindow();
    // Takes that are still to land would change the field after it was read.
    if (!window || !m_settling.empty())
        return;
    // The epoch is taken now and not when the queue gets to the job, so that the text is filed
    // under the moment of the press.
    m_queue.async([memory = m_memory, pid = window->process, epoch = m_memory->currentEpoch()] {
        const auto [spot, before] = TakeSpacing::read(pid);
        // What is already remembered for this spot is not overwritten.
        if (before && !memory->tail(spot))
            memory->landed(*before, spot, epoch);
    });
}

void DictationController::beginLive()
{
    const Prefs& prefs = m_take->prefs;
    const QStringList declared = prefs.dictationLanguages();
    // With de and en declared, a last language of en is used again, while fr falls back to de. At
    // least one language must be declared.
    const QString language = m_sticky && declared.contains(*m_sticky) ? *m_sticky : declared.front();
    LiveDictation::prepare(prefs);
    m_live.begin(simulatedLive
            ? LiveSession::model(simulatedLive->second, simulatedLive->first, prefs, m_memory)
            : LiveSession::begin(language, m_recorder, prefs, declared.size() > 1, simulatedRecognisers, m_memory),
        !m_settling.empty());
    if (m_live.recording() && m_watch && !simulatedLive)
        followLanguages(*m_live.recording());
}

// The callbacks may hold the session by reference: the watch ends with the recording, and the session not before.
void DictationController::followLanguages(LiveSession& session)
{
    m_watch->onPass = [&session](const TakeLanguage::Pass& pass, double seconds) {
        session.languageChecked(pass ? std::optional(pass->code) : std::nullopt, pass && pass->isConfident(), seconds);
    };
    m_watch->onReading = [this, &session] {
        // The sound is copied only once there is a second language to look for in it.
        const LanguageSwitch::Readings& readings = m_watch->evidence().readings;
        const auto isOwn = [&](const LanguageSwitch::Reading& reading) { return reading.code == session.language(); };
        // Without readings this holds as well, and the session gets an empty plan.
        const auto parts = std::ranges::all_of(readings, isOwn)
            ? std::nullopt
            : LanguageSwitch::explain(m_recorder.peek(), readings, session.language()).parts;
        LiveSession::Plan plan;
        for (const LanguageSwitch::Part& part : parts.value_or(LanguageSwitch::Parts()))
            plan.push_back({ WhisperEngine::seconds(size_t(part.start)), part.language });
        session.follow(plan);
    };
}

// For a take that is cancelled, or not worth a decode.
void DictationController::takeLiveTextBack(const LiveTakes::Session& session)
{
    session->cancel();
    const auto done = m_lifetime.guard([this, session](LiveSession::Outcome outcome) {
        m_live.ended(session->typer());
        if (m_settling.empty())
            m_live.allLanded();
        tell(onOutcome, outcome);
    });
    // `end` runs on the queue, behind the decodes already there, because the capture is evaluated
    // before `onMain` is called. Only the outcome reaches the main thread.
    m_queue.async(
        [session, done] { platform::onMain([done, outcome = session->end(std::nullopt)] { done(outcome); }); });
}
