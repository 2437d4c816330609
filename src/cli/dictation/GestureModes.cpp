#include <algorithm>

#include "cli/Modes.h"
#include "cli/Print.h"
#include "dictation/DictationController.h"
#include "engine/Supervisor.h"
#include "foundation/History.h"
#include "foundation/settings/PrefsStore.h"
#include "foundation/text/Numbers.h"

using enum VoiceKeyAction;
using enum VoiceKeyEvent;
using enum VoiceKeyState;

namespace {

enum class Use { OneKey, Toggle, Separate };

struct Case {
    const char* name;
    Use use;
    std::vector<VoiceKeyEvent> events;
    VoiceKeyMachine::Actions expected;
    VoiceKeyState endState;
};

std::vector<Case> cases()
{
    return {
        { "hold to dictate", Use::OneKey, { Press, HoldElapsed, Release },
            { BeginBuffering, ArmHoldTimer, CommitTake, EndTakeAndInsert }, Idle },
        { "single tap does nothing", Use::OneKey, { Press, Release, TapWindowElapsed },
            { BeginBuffering, ArmHoldTimer, CancelTimers, DiscardBuffer, ArmTapWindow }, Idle },
        { "double tap reads", Use::OneKey, { Press, Release, Press, Release },
            { BeginBuffering, ArmHoldTimer, CancelTimers, DiscardBuffer, ArmTapWindow, CancelTimers, ToggleRead,
                ArmTapWindow },
            TapWindow },
        { "toggle take survives the release, next press ends it", Use::Toggle,
            { Press, HoldElapsed, Release, Press, Release },
            { BeginBuffering, ArmHoldTimer, CommitTake, EndTakeAndInsert }, Idle },
        { "press during a toggle take never reads", Use::Toggle, { Press, HoldElapsed, Release, Press },
            { BeginBuffering, ArmHoldTimer, CommitTake, EndTakeAndInsert }, ConsumingRelease },
        { "escape cancels a held take", Use::OneKey, { Press, HoldElapsed, Escape, Release },
            { BeginBuffering, ArmHoldTimer, CommitTake, CancelTake }, Idle },
        { "escape cancels a toggle take with no key held", Use::Toggle, { Press, HoldElapsed, Release, Escape },
            { BeginBuffering, ArmHoldTimer, CommitTake, CancelTake }, Idle },
        { "escape before the hold commits discards the buffer", Use::OneKey, { Press, Escape, Release },
            { BeginBuffering, ArmHoldTimer, CancelTimers, DiscardBuffer }, Idle },
        { "stale hold timer after a tap is ignored", Use::OneKey, { Press, Release, HoldElapsed, TapWindowElapsed },
            { BeginBuffering, ArmHoldTimer, CancelTimers, DiscardBuffer, ArmTapWindow }, Idle },
        { "release with nothing running is ignored", Use::OneKey, { Release }, {}, Idle },
        { "a third press after the window elapsed starts a fresh gesture", Use::OneKey,
            { Press, Release, Press, Release, TapWindowElapsed, Press, HoldElapsed, Release },
            { BeginBuffering, ArmHoldTimer, CancelTimers, DiscardBuffer, ArmTapWindow, CancelTimers, ToggleRead,
                ArmTapWindow, BeginBuffering, ArmHoldTimer, CommitTake, EndTakeAndInsert },
            Idle },
        { "triple tap redoes", Use::OneKey, { Press, Release, Press, Release, Press, Release },
            { BeginBuffering, ArmHoldTimer, CancelTimers, DiscardBuffer, ArmTapWindow, CancelTimers, ToggleRead,
                ArmTapWindow, CancelTimers, BeginBuffering, ArmHoldTimer, CancelTimers, DiscardBuffer,
                RedoNextLanguage },
            Idle },
        { "double tap then nothing: no redo", Use::OneKey, { Press, Release, Press, Release, TapWindowElapsed },
            { BeginBuffering, ArmHoldTimer, CancelTimers, DiscardBuffer, ArmTapWindow, CancelTimers, ToggleRead,
                ArmTapWindow },
            Idle },
        { "a held third press is a take, not a redo", Use::OneKey,
            { Press, Release, Press, Release, Press, HoldElapsed, Release },
            { BeginBuffering, ArmHoldTimer, CancelTimers, DiscardBuffer, ArmTapWindow, CancelTimers, ToggleRead,
                ArmTapWindow, CancelTimers, BeginBuffering, ArmHoldTimer, CommitTake, EndTakeAndInsert },
            Idle },
        { "escape in the redo window cancels it", Use::OneKey,
            { Press, Release, Press, Release, Escape, Press, Release },
            { BeginBuffering, ArmHoldTimer, CancelTimers, DiscardBuffer, ArmTapWindow, CancelTimers, ToggleRead,
                ArmTapWindow, CancelTimers, BeginBuffering, ArmHoldTimer, CancelTimers, DiscardBuffer, ArmTapWindow },
            TapWindow },
        { "a fourth tap after a redo starts fresh", Use::OneKey,
            { Press, Release, Press, Release, Press, Release, Press, Release },
            { BeginBuffering, ArmHoldTimer, CancelTimers, DiscardBuffer, ArmTapWindow, CancelTimers, ToggleRead,
                ArmTapWindow, CancelTimers, BeginBuffering, ArmHoldTimer, CancelTimers, DiscardBuffer, RedoNextLanguage,
                BeginBuffering, ArmHoldTimer, CancelTimers, DiscardBuffer, ArmTapWindow },
            TapWindow },
        { "toggle mode: triple tap redoes, a held third press starts a toggle take", Use::Toggle,
            { Press, Release, Press, Release, Press, Release, Press, Release, Press, Release, Press, HoldElapsed,
                Release },
            { BeginBuffering, ArmHoldTimer, CancelTimers, DiscardBuffer, ArmTapWindow, CancelTimers, ToggleRead,
                ArmTapWindow, CancelTimers, BeginBuffering, ArmHoldTimer, CancelTimers, DiscardBuffer, RedoNextLanguage,
                BeginBuffering, ArmHoldTimer, CancelTimers, DiscardBuffer, ArmTapWindow, CancelTimers, ToggleRead,
                ArmTapWindow, CancelTimers, BeginBuffering, ArmHoldTimer, CommitTake },
            TakeToggle },
        { "separate: hold dictates, the take starting at the press", Use::Separate, { Press, HoldElapsed, Release },
            { BeginBuffering, CommitTake, ArmHoldTimer, EndTakeAndInsert }, Idle },
        { "separate: a tap discards its take", Use::Separate, { Press, Release, TapWindowElapsed },
            { BeginBuffering, CommitTake, ArmHoldTimer, CancelTimers, DiscardTake, ArmTapWindow }, Idle },
        { "separate: a double tap never reads", Use::Separate, { Press, Release, Press, Release, TapWindowElapsed },
            { BeginBuffering, CommitTake, ArmHoldTimer, CancelTimers, DiscardTake, ArmTapWindow, CancelTimers,
                BeginBuffering, CommitTake, ArmHoldTimer, CancelTimers, DiscardTake, ArmTapWindow },
            Idle },
        { "separate: triple tap redoes on the third release", Use::Separate,
            { Press, Release, Press, Release, Press, Release },
            { BeginBuffering, CommitTake, ArmHoldTimer, CancelTimers, DiscardTake, ArmTapWindow, CancelTimers,
                BeginBuffering, CommitTake, ArmHoldTimer, CancelTimers, DiscardTake, ArmTapWindow, CancelTimers,
                BeginBuffering, CommitTake, ArmHoldTimer, CancelTimers, DiscardTake, RedoNextLanguage },
            Idle },
        { "separate: tap, tap, hold dictates", Use::Separate,
            { Press, Release, Press, Release, Press, HoldElapsed, Release },
            { BeginBuffering, CommitTake, ArmHoldTimer, CancelTimers, DiscardTake, ArmTapWindow, CancelTimers,
                BeginBuffering, CommitTake, ArmHoldTimer, CancelTimers, DiscardTake, ArmTapWindow, CancelTimers,
                BeginBuffering, CommitTake, ArmHoldTimer, EndTakeAndInsert },
            Idle },
        { "separate: escape cancels the take, before or after the hold threshold", Use::Separate,
            { Press, Escape, Release, Press, HoldElapsed, Escape, Release },
            { BeginBuffering, CommitTake, ArmHoldTimer, CancelTimers, CancelTake, BeginBuffering, CommitTake,
                ArmHoldTimer, CancelTake },
            Idle },
    };
}

bool passes(const Case& gesture)
{
    VoiceKeyMachine machine { .toggleMode = gesture.use == Use::Toggle,
        .separateShortcuts = gesture.use == Use::Separate };
    VoiceKeyMachine::Actions got;
    for (const VoiceKeyEvent event : gesture.events)
        std::ranges::copy(machine.handle(event), std::back_inserter(got));

    const bool holds = got == gesture.expected && machine.state == gesture.endState;
    print(QString(holds ? "  ok   " : "  FAIL ") + gesture.name);
    if (got != gesture.expected)
        print("       expected: " + names(gesture.expected) + "\n       got:      " + names(got));
    if (machine.state != gesture.endState)
        print("       end state expected " + name(gesture.endState) + ", got " + name(machine.state));
    return holds;
}

struct LoopCase {
    const char* name;
    int insertedAfter;     // seconds from now
    bool expected;
};

constexpr LoopCase kLoopCases[] = {
    { "just inserted", 0, true },
    { "4s ago — still the loop", -4, true },
    { "6s ago — you have moved on", -6, false },
    { "clock went backwards", 30, false },
};

bool passes(const LoopCase& loop)
{
    const QDateTime now = QDateTime::currentDateTime();
    const bool got = HistoryStore::isWithinLoopWindow(now.addSecs(loop.insertedAfter), now);
    print(got == loop.expected
            ? QString("  ok   loop window: ") + loop.name
            : QString("  FAIL loop window: %1 — expected %2, got %3").arg(loop.name, truth(loop.expected), truth(got)));
    return got == loop.expected;
}

// Seconds with the key down, then up, and so on; none for a name that no script has.
std::vector<double> pauses(const QString& script)
{
    const std::pair<const char*, std::vector<double>> scripts[] = {
        { "hold", { 0.9, 0.4 } },
        { "toggle", { 0.9, 0.4, 0.2, 0 } },
        { "single-tap", { 0.08, 0.6 } },
        { "double-tap", { 0.08, 0.12, 0.08, 0.4 } },
        { "slow-double", { 0.08, 0.6, 0.08, 0.4 } },
        { "triple-tap", { 0.08, 0.12, 0.08, 0.12, 0.08, 0.4 } },
        { "slow-triple", { 0.08, 0.12, 0.08, 0.6, 0.08, 0.4 } },
    };
    const auto* found = std::ranges::find_if(scripts, [&script](const auto& row) { return script == row.first; });
    return found == std::end(scripts) ? std::vector<double>() : found->second;
}

}

// Checks the voice key's state machine by itself, without a keyboard or a clock.
int Modes::gestureTest(const Arguments&)
{
    const auto fails = [](const auto& each) { return !passes(each); };
    const std::vector<Case> gestures = cases();
    auto failed = std::ranges::count_if(gestures, fails);
    failed += std::ranges::count_if(kLoopCases, fails);
    const size_t total = gestures.size() + std::size(kLoopCases);
    print(failed ? QString("\n%1 of %2 cases FAILED").arg(failed).arg(total) : QString("\n%1 cases pass").arg(total));
    return failed ? 1 : 0;
}

// Plays a gesture in real time to a real controller.
int Modes::gestureSim(const Arguments& arguments)
{
    const QString script = arguments.value("--gesture-sim").value_or("double-tap");
    Prefs prefs = PrefsStore::load();
    prefs.toggleDictation = script == "toggle";
    prefs.separateShortcuts = false;

    QStringList outcome;
    const auto note = [&outcome](const QString& line, const QString& word) {
        print("  → " + line);
        outcome += word;
    };
    DictationController controller;
    controller.prefs = [&prefs] { return prefs; };
    controller.setGestureLogging(true);
    controller.onActive = [&](bool on) { note("take active: " + truth(on), on ? "TAKE STARTED" : "TAKE ENDED"); };
    controller.onRead = [&] { note("read", "READ"); };
    controller.onTripleTap = [&](const QString& line, const auto&) { note(line, "REDO"); };
    controller.onError = [](const QString& message) { print("  → error: " + message); };

    print("script: " + script);
    const std::vector<double> steps = pauses(script);
    if (steps.empty()) {
        print("unknown script");
        return kUsage;
    }
    for (size_t step = 0; step < steps.size(); ++step) {
        if (prefs.toggleDictation && step == 2)
            print("  (toggle) second press stops:");
        controller.simulate(step % 2 == 0 ? Press : Release);
        platform::turnFor(steps[step]);
    }
    platform::turnFor(0.3);
    print("outcome: " + (outcome.isEmpty() ? "nothing happened" : outcome.join(" → ")));
    Supervisor::shared().shutdown();
    return 0;
}
