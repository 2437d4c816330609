#pragma once

#include <functional>

#include "dictation/keys/VoiceKeyMachine.h"
#include "foundation/settings/Prefs.h"
#include "platform/tasks/Lifetime.h"

// Runs the voice key's machine by the clock and the settings, and tells a gesture from a chord such as AltGr+Q.
// Main thread only.
class VoiceKeyGestures {
public:
    // Gets all that the machine asks for but the timers; while dictation is off, only the reading.
    using Perform = std::function<void(VoiceKeyAction)>;

    VoiceKeyGestures(std::function<Prefs()> prefs, Perform perform);

    void handle(VoiceKeyEvent event);

    // Another key or a click. Soon after the press it makes a chord, whose take is discarded; a later slip destroys nothing.
    void otherInput();

    // The press can be no chord any more: what it began, if it is still there, is meant.
    std::function<void()> onMeant;

    // A take at once, as if the key had been held long enough.
    void holdAtOnce();

    // No release will come, or none matters: a take ends as if it had.
    void finish();

    bool alsoReads() const { return !m_machine.separateShortcuts; }     // in the current gesture

    bool logs = false;

private:
    VoiceKeyMachine::Actions advance(VoiceKeyEvent event);
    void perform(VoiceKeyAction action);
    void endChordWindow();
    void after(double seconds, VoiceKeyEvent event);

    const std::function<Prefs()> m_prefs;
    const Perform m_perform;
    VoiceKeyMachine m_machine;
    bool m_dictates = true;
    bool m_mayBeChord = false;
    platform::Lifetime m_chordWindow;
    platform::Lifetime m_timers;
};
