/*
 * Turns facts about the engines, the setup and the permissions, together with the settings, into
 * the state that the Home card shows. A private step picks one status with its title and detail by
 * the first condition that holds; the public function copies that and fills in hints, notes and
 * histories beside it. Nothing is kept here between calls.
 */
#include "shell/HomeCard.h"

namespace HomeCard {

namespace {

using Status = HomeState::Status;

struct Header {
    Status status = Status::Ready;
    QString title;
    std::optional<QString> detail {};
};

// The order of the checks is their priority: the first match returns and hides whatever else is
// true. When settings cannot be saved while a model is downloading, for example, the card tells of
// the settings and not of the download.
Header header(const Facts& facts, const Prefs& prefs)
{
    // Reading stands first, so its message is the one shown when both engines have failed.
    for (const EngineState& engine : { facts.reading, facts.dictation })
        if (engine.isFailed())
            return { Status::Attention, L("Needs attention"), engine.message() };
    // Has to come before the next check, which would turn the same dictation failure into a call
    // for attention.
    if (facts.program.dictationFailure && facts.setupProblem)     // without a network both downloads stop
        return { Status::Working, L("Setup paused"), facts.program.dictationFailure };
    if (facts.program.dictationFailure && !facts.program.needsMicrophone)
        return { Status::Attention, L("Needs attention"), facts.program.dictationFailure };
    if (facts.cannotSave)
        return { Status::Attention, L("Needs attention"), L("Settings cannot be saved. Is the disk full?") };
    if (facts.program.accessibilityProblem)
        return { Status::Attention, L("Needs attention") };     // its reason has a row of its own
    // With dictation switched off, a missing microphone does not count and the checks go on.
    if (facts.program.needsMicrophone && prefs.dictationEnabled)
        return { Status::Attention, L("Almost ready") };     // and so has this
    if (!facts.program.shortcutWorks)
        return { Status::Attention, L("Needs attention"), facts.program.shortcutText() };
    if (facts.reading.kind == EngineState::Kind::Installing || facts.installProgress)
        return { Status::Working, L("Setting up") };
    if (facts.program.modelDownload && prefs.dictationEnabled)
        return { Status::Working, L("Setting up"), L("Getting dictation ready… %d%%", *facts.program.modelDownload) };
    // Reached when no install is under way, so a running one is told as setup and not as a pause.
    if (facts.setupProblem)
        return { Status::Working, L("Setup paused") };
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
    // The same condition as for the title "Setting up", but free of the header's order: it can be
    // true while the title reports a failure.
    state.installing = facts.reading.kind == EngineState::Kind::Installing || facts.installProgress;
    if (facts.installProgress)
        state.installDetail = L(facts.installProgress->label);
    else if (facts.setupProblem)
        state.installDetail =
            *facts.setupProblem + ' ' + L("The system's voices read meanwhile. The next start tries again.");
    state.needsAccessibility = facts.program.accessibilityProblem.has_value();
    state.needsMicrophone = facts.program.needsMicrophone && prefs.dictationEnabled;
    state.canChooseMicrophone = facts.canChooseMicrophone;
    state.dictateHint = prefs.toggleDictation ? L("Press %@", voiceKey) : L("Hold %@", voiceKey);
    state.readHint = prefs.separateShortcuts ? prefs.readShortcut.displayLabel() : L("Double-tap %@", voiceKey);
    state.dictationEnabled = prefs.dictationEnabled;
    if (!state.dictationEnabled)
        state.dictateNote = L("Off");
    // Comes after the note for disabled dictation and leaves that one standing, so the user still
    // reads "Off" there.
    if (facts.program.accessibilityProblem) {
        state.accessibilityReason = L(*facts.program.accessibilityProblem);
        state.readNote = L("Needs X11");
        if (state.dictationEnabled)
            state.dictateNote = L("Needs X11");
    }
    state.updateTitle = facts.program.update.homeTitle();
    state.recents = HistoryStore::of(HistoryKind::Readings).items();
    state.dictations = HistoryStore::of(HistoryKind::Dictations).items();
    return state;
}

}
