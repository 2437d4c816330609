/*
 * A state machine for the voice key: handle() takes one event, moves to the next state and returns
 * the actions for the caller to perform in their order. It keeps no clock of its own but asks for
 * timers, whose end comes back as an event. An event that means nothing in the current state gives
 * no actions. `taps` carries the count of short presses from one press to the next.
 */
#include "dictation/keys/VoiceKeyMachine.h"

#include <QStringList>

using enum VoiceKeyAction;
using enum VoiceKeyState;

QString name(VoiceKeyEvent event)
{
    // The names in these three tables stand in the order of their enums, whose values are the
    // indexes.
    constexpr const char* kNames[] = { "press", "release", "holdElapsed", "tapWindowElapsed", "escape" };
    return kNames[size_t(event)];
}

QString name(VoiceKeyState state)
{
    constexpr const char* kNames[] = { "idle", "pressedPending", "tapWindow", "readPressed", "takeHold", "takeToggle",
        "consumingRelease" };
    return kNames[size_t(state)];
}

QString names(const std::vector<VoiceKeyAction>& actions)
{
    constexpr const char* kNames[] = { "beginBuffering", "discardBuffer", "commitTake", "endTakeAndInsert",
        "cancelTake", "toggleRead", "redoNextLanguage", "discardTake", "armHoldTimer", "armTapWindow", "cancelTimers" };
    QStringList found;
    for (const VoiceKeyAction action : actions)
        found += kNames[size_t(action)];
    return found.join(", ");
}

VoiceKeyMachine::Actions VoiceKeyMachine::handle(VoiceKeyEvent event)
{
    switch (event) {
    case VoiceKeyEvent::Press:
        return pressed();
    case VoiceKeyEvent::Release:
        return released();
    case VoiceKeyEvent::Escape:
        return escaped();
    case VoiceKeyEvent::HoldElapsed:
        return holdElapsed();
    case VoiceKeyEvent::TapWindowElapsed:
        return state == TapWindow ? go(Idle, 0) : Actions();
    }
    return {};
}

VoiceKeyMachine::Actions VoiceKeyMachine::pressed()
{
    switch (state) {
    case Idle:
    case ConsumingRelease:     // that release was lost
        return begin();
    case TapWindow: {
        // With shared shortcuts the second press starts the reading at once. Its release sets taps
        // to 2, so a third short press begins a buffer and, when released, asks for
        // RedoNextLanguage.
        if (!separateShortcuts && taps == 1)
            return go(ReadPressed, taps, { CancelTimers, ToggleRead });
        Actions actions = begin();
        // CancelTimers has to come first, or it would also stop the hold timer that begin() asks
        // for.
        actions.insert(actions.begin(), CancelTimers);
        return actions;
    }
    case TakeToggle:
        // The press ends the take, and its own release still has to be swallowed.
        return go(ConsumingRelease, 0, { EndTakeAndInsert });
    default:
        return {};
    }
}

VoiceKeyMachine::Actions VoiceKeyMachine::released()
{
    // With separate shortcuts the take was committed at the press, so there is a take to drop and
    // not just a buffer.
    const VoiceKeyAction discard = separateShortcuts ? DiscardTake : DiscardBuffer;
    switch (state) {
    case PressedPending:
        // The tap window is armed after CancelTimers, which would otherwise stop it. With taps at
        // 0 or 1 the count goes up; at 2 this was the third tap.
        return taps < 2 ? go(TapWindow, taps + 1, { CancelTimers, discard, ArmTapWindow })
                        : go(Idle, 0, { CancelTimers, discard, RedoNextLanguage });
    case ReadPressed:
        return go(TapWindow, 2, { ArmTapWindow });
    case TakeHold:
        return go(Idle, 0, { EndTakeAndInsert });
    case ConsumingRelease:
        return go(Idle, 0);
    // In TakeToggle this is the release of the press that began the take, which goes on.
    default:
        return {};
    }
}

VoiceKeyMachine::Actions VoiceKeyMachine::escaped()
{
    switch (state) {
    case PressedPending:
        // The key is still down, so its release is awaited in ConsumingRelease and does not count
        // as a tap.
        return go(ConsumingRelease, 0, { CancelTimers, separateShortcuts ? CancelTake : DiscardBuffer });
    case TapWindow:
        return go(Idle, 0, { CancelTimers });
    case ReadPressed:
        return go(ConsumingRelease, 0);
    case TakeHold:
        return go(ConsumingRelease, 0, { CancelTake });
    case TakeToggle:
        // If the key is still held here, its release finds Idle and does nothing.
        return go(Idle, 0, { CancelTake });
    default:
        return {};
    }
}

VoiceKeyMachine::Actions VoiceKeyMachine::holdElapsed()
{
    // A timer that ends after the key has moved on must not start a take.
    if (state != PressedPending)
        return {};
    // With separate shortcuts begin() has already asked for CommitTake, and a second one would
    // commit the same take twice.
    return go(toggleMode ? TakeToggle : TakeHold, 0, separateShortcuts ? Actions() : Actions { CommitTake });
}

VoiceKeyMachine::Actions VoiceKeyMachine::begin()
{
    if (!separateShortcuts)
        return go(PressedPending, taps, { BeginBuffering, ArmHoldTimer });
    // In toggle mode there is no hold to wait for, so the take runs from the press.
    return toggleMode ? go(TakeToggle, 0, { BeginBuffering, CommitTake })
                      : go(PressedPending, taps, { BeginBuffering, CommitTake, ArmHoldTimer });
}

VoiceKeyMachine::Actions VoiceKeyMachine::go(VoiceKeyState next, int tapsSoFar, Actions actions)
{
    // The state changes before the caller performs any action, so an event that comes during one
    // meets the new state.
    state = next;
    taps = tapsSoFar;
    return actions;
}
