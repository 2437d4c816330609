#pragma once

#include <vector>

#include <QString>

enum class VoiceKeyEvent { Press, Release, HoldElapsed, TapWindowElapsed, Escape };

enum class VoiceKeyAction {
    BeginBuffering,
    DiscardBuffer,
    CommitTake,
    EndTakeAndInsert,
    CancelTake,
    ToggleRead,
    RedoNextLanguage,
    DiscardTake,
    ArmHoldTimer,
    ArmTapWindow,
    CancelTimers,
};

enum class VoiceKeyState { Idle, PressedPending, TapWindow, ReadPressed, TakeHold, TakeToggle, ConsumingRelease };

QString name(VoiceKeyEvent event);
QString name(VoiceKeyState state);
QString names(const std::vector<VoiceKeyAction>& actions);     // joined with commas

// What the voice key's presses mean: a hold dictates, a double tap reads, a triple tap redoes. It keeps no clock; the
// timers that it asks for come back as events.
struct VoiceKeyMachine {
    using Actions = std::vector<VoiceKeyAction>;

    VoiceKeyState state = VoiceKeyState::Idle;
    bool toggleMode = false;     // a take outlasts the key, and the next press ends it
    bool separateShortcuts = false;     // the key never reads, so the press itself begins the take
    int taps = 0;

    // What is to be done, in order.
    Actions handle(VoiceKeyEvent event);

private:
    Actions pressed();
    Actions released();
    Actions escaped();
    Actions holdElapsed();
    Actions begin();
    Actions go(VoiceKeyState next, int tapsSoFar, Actions actions = {});
};
