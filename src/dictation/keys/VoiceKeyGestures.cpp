/*
 * Feeds the voice key's events and its own timers to the VoiceKeyMachine and performs the actions
 * that come back: timers here, the rest through m_perform. Beside that it keeps a window after
 * each press in which another key or a click turns the gesture into a chord. Each kind of timer
 * has its own Lifetime, so renewing one leaves the other running.
 */
#include "dictation/keys/VoiceKeyGestures.h"

#include "foundation/Log.h"
#include "foundation/Tell.h"
#include "platform/tasks/MainLoop.h"

namespace {

constexpr double kHoldThreshold = 0.25;
constexpr double kTapWindow = 0.3;
constexpr double kChordWindow = 1;

}

VoiceKeyGestures::VoiceKeyGestures(std::function<Prefs()> prefs, Perform perform)
    : m_prefs(std::move(prefs))
    , m_perform(std::move(perform))
{
}

void VoiceKeyGestures::handle(VoiceKeyEvent event)
{
    const bool isBetween = m_machine.state == VoiceKeyState::Idle || m_machine.state == VoiceKeyState::ConsumingRelease;
    // The settings are read only between gestures, so that one which has begun, a double tap
    // included, ends under the rules it started with.
    if (event == VoiceKeyEvent::Press && isBetween) {
        const Prefs prefs = m_prefs();
        m_machine.toggleMode = prefs.toggleDictation;
        m_machine.separateShortcuts = prefs.separateShortcuts;
        m_dictates = prefs.dictationEnabled;
    }
    if (event == VoiceKeyEvent::Press) {
        m_mayBeChord = true;
        // A new press drops the window of the last one, which would otherwise end this one early.
        m_chordWindow.renew();
        platform::onMainAfter(kChordWindow, m_chordWindow.guard([this] { endChordWindow(); }));
    }
    for (const VoiceKeyAction action : advance(event))
        perform(action);

    // Without a take to end, the next press would be swallowed.
    if (!m_dictates && m_machine.state == VoiceKeyState::TakeToggle)
        m_machine.state = VoiceKeyState::ConsumingRelease;
    // After the machine has moved on, a release settles that the press was no chord, without
    // waiting out the second.
    if (event == VoiceKeyEvent::Release)
        endChordWindow();
}

void VoiceKeyGestures::otherInput()
{
    if (!m_mayBeChord)
        return;
    // A chord takes the machine's way for Escape, but its take is discarded, not cancelled.
    // Further keys find a state in which Escape does nothing.
    for (const VoiceKeyAction action : advance(VoiceKeyEvent::Escape))
        perform(action == VoiceKeyAction::CancelTake ? VoiceKeyAction::DiscardTake : action);
}

void VoiceKeyGestures::holdAtOnce()
{
    // Ends a running take first and puts the machine back to its defaults, so the next release
    // ends the new take.
    finish();
    m_machine.state = VoiceKeyState::TakeHold;
    // Otherwise perform() would hold back both actions when the last gesture ran with dictation
    // off.
    m_dictates = true;
    perform(VoiceKeyAction::BeginBuffering);
    perform(VoiceKeyAction::CommitTake);
}

void VoiceKeyGestures::finish()
{
    // The machine is reset before anything is performed, so a callback that leads back here finds
    // it idle.
    const VoiceKeyState state = std::exchange(m_machine, {}).state;
    m_timers.renew();
    m_mayBeChord = false;
    if (state == VoiceKeyState::TakeHold || state == VoiceKeyState::TakeToggle)
        perform(VoiceKeyAction::EndTakeAndInsert);
    else if (state == VoiceKeyState::PressedPending)
        perform(VoiceKeyAction::DiscardTake);
}

VoiceKeyMachine::Actions VoiceKeyGestures::advance(VoiceKeyEvent event)
{
    const VoiceKeyMachine::Actions actions = m_machine.handle(event);
    if (logs)
        Log::write(QString("gesture: %1 → %2 [%3]").arg(name(event), name(m_machine.state), names(actions)));
    return actions;
}

void VoiceKeyGestures::perform(VoiceKeyAction action)
{
    // The timers run even while dictation is off, since the double tap that starts reading depends
    // on them.
    if (action == VoiceKeyAction::ArmHoldTimer)
        after(kHoldThreshold, VoiceKeyEvent::HoldElapsed);
    else if (action == VoiceKeyAction::ArmTapWindow)
        after(kTapWindow, VoiceKeyEvent::TapWindowElapsed);
    else if (action == VoiceKeyAction::CancelTimers)
        m_timers.renew();
    else if (m_dictates || action == VoiceKeyAction::ToggleRead)
        m_perform(action);
}

void VoiceKeyGestures::endChordWindow()
{
    if (std::exchange(m_mayBeChord, false))
        tell(onMeant);
}

void VoiceKeyGestures::after(double seconds, VoiceKeyEvent event)
{
    platform::onMainAfter(seconds, m_timers.guard([this, event] { handle(event); }));
}
