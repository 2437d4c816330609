/*
 * Turns one snapshot of the program's facts and the user's preferences into the HomeState that the
 * Home card shows. A chain of tests picks the headline first, and state() then puts the hints,
 * notes, update title and histories around it. Nothing is kept between calls, so the caller
 * gathers fresh facts whenever something changes. The histories are not passed in with the facts
 * but read from the shared stores.
 */
#include "shell/panel/HomeCard.h"

namespace HomeCard {

namespace {

using Status = HomeState::Status;

struct Header {
    Status status = Status::Ready;
    QString title;
    std::optional<QString> detail {};
};

// Either sign is enough: the reading engine says that it installs, or there is progress to show.
bool installsVoices(const Facts& facts)
{
    return facts.reading.kind == EngineState::Kind::Installing || facts.installProgress;
}

// The order of the tests is the order of importance: the first that holds gives the whole header.
// With a failed reading engine and a missing microphone permission, for example, the card shows
// the engine's message and not "Almost ready".
Header header(const Facts& facts, const Prefs& prefs)
{
    const bool dictates = prefs.dictationEnabled && facts.program.canDictate();
    const DownloadState& model = facts.program.dictationModel;
    if (facts.reading.isFailed())
        return { Status::Attention, L("Needs attention"), facts.reading.message() };
    if (dictates && model.problem)
        return { Status::Working, installsVoices(facts) ? L("Setting up") : L("Setup paused"), model.problem };
    // A failed dictation engine counts only once its model is there. A model with a problem has
    // already been shown above as setup, if dictation is on and possible.
    if (facts.dictation.isFailed() && model.isThere())
        return { Status::Attention, L("Needs attention"), facts.dictation.message() };
    if (facts.program.dictationFailure && !facts.program.needsMicrophone)
        return { Status::Attention, L("Needs attention"), facts.program.dictationFailure };
    if (facts.cannotSave)
        return { Status::Attention, L("Needs attention"), L("Settings cannot be saved. Is the disk full?") };
    if (facts.program.accessibilityProblem)
        return { Status::Attention, L("Needs attention") };     // Home shows the reason in the row of this permission
    if (facts.program.needsMicrophone && prefs.dictationEnabled)
        return { Status::Attention, L("Almost ready") };     // Home has a row for the microphone
    if (!facts.program.shortcutWorks)
        return { Status::Attention, L("Needs attention"), facts.program.shortcutText() };
    if (installsVoices(facts))
        return { Status::Working, L("Setting up") };
    if (dictates && model.isComing())
        return { Status::Working, L("Setting up"), L("Getting dictation ready… %d%%", model.percent()) };
    if (facts.voices.problem)
        return { Status::Working, L("Setup paused") };
    // One warming engine is enough, and both give the same header, so their order does not matter.
    for (const EngineState& engine : { facts.reading, facts.dictation })
        if (engine.kind == EngineState::Kind::Warming)
            return { Status::Working, L("Getting ready"), facts.statusLine };
    if (facts.reading.isReady() && facts.dictationWarm)
        return { Status::Ready, L("Ready"), L("Both engines warm") };
    return { Status::Ready, L("Ready"), facts.program.shortcutText() };
}

}

HomeState state(const Facts& facts, const Prefs& prefs)
{
    const Header top = header(facts, prefs);
    const QString voiceKey = prefs.voiceKey.displayLabel();
    HomeState state;
    state.status = top.status;
    state.statusTitle = top.title;
    state.statusDetail = top.detail;
    state.installing = installsVoices(facts);
    // Progress wins over an earlier problem. With neither, the detail is left unset.
    if (facts.installProgress)
        state.installDetail = L(facts.installProgress->label);
    else if (facts.voices.problem)
        state.installDetail =
            L10n::joined(*facts.voices.problem, L("The system's voices read meanwhile. The next start tries again."));
    state.needsAccessibility = facts.program.accessibilityProblem.has_value();
    state.needsMicrophone = facts.program.needsMicrophone && prefs.dictationEnabled;
    state.canChooseMicrophone = facts.canChooseMicrophone;
    state.dictateHint = prefs.toggleDictation ? L("Press %@", voiceKey) : L("Hold %@", voiceKey);
    state.readHint = prefs.separateShortcuts ? prefs.readShortcut.displayLabel() : L("Double-tap %@", voiceKey);
    state.dictationEnabled = prefs.dictationEnabled;
    if (!state.dictationEnabled)
        state.dictateNote = L("Off");
    else if (!facts.program.dictationModel.isThere())
        state.dictateNote = facts.program.dictationModel.isComing() ? L("Setting up") : L("Not installed");
    // Has to come after the hints and notes above, because it replaces them: a dictation noted as
    // "Setting up" now says "Needs X11", while one that is switched off keeps "Off".
    if (facts.program.accessibilityProblem) {
        state.accessibilityReason = L(*facts.program.accessibilityProblem);
        state.readsClipboard = true;
        state.readHint = L("Read Clipboard");
        if (state.dictationEnabled)
            state.dictateNote = L("Needs X11");
    }
    state.updateTitle = facts.program.update.homeTitle();
    state.recents = HistoryStore::of(HistoryKind::Readings).items();
    state.dictations = HistoryStore::of(HistoryKind::Dictations).items();
    return state;
}

}
