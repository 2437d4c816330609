/*
 * Turns the raw keys and clicks of all programs into the callbacks for the voice key, Escape and
 * other input. start() opens a tap whose events are passed to the main thread with the time they
 * were seen; handle() sorts them there, and voiceKeyMoved() reduces the voice key's events to one
 * press and one release.
 */
#include "dictation/keys/HotkeyMonitor.h"

#include <utility>

#include "foundation/Log.h"
#include "foundation/Tell.h"
#include "foundation/keys/EventTapThread.h"
#include "platform/keys/KeyPosting.h"
#include "platform/keys/Trust.h"

using Type = platform::KeyEvent::Type;

HotkeyMonitor::~HotkeyMonitor()
{
    stop();
}

bool HotkeyMonitor::start()
{
    if (isActive())
        return true;
    // A tap that is no longer valid may still be held here, and it has to go before a new one is
    // made.
    stop();
    if (!platform::isTrusted())
        return false;
    const auto heard = m_lifetime.guard(std::bind_front(&HotkeyMonitor::handle, this));
    m_tap = platform::KeyTap::listen([heard](const platform::KeyEvent& event) {
        platform::onMain([heard, event, seen = Clock::now()] { heard(event, seen); });
    });
    if (!m_tap) {
        Log::write("hotkey: event tap creation failed (Accessibility not granted yet)");
        return false;
    }
    EventTapThread::shared().add(m_tap);
    tellKeyboard(key());
    return true;
}

void HotkeyMonitor::stop()
{
    // Events already on their way to the main thread are guarded by the old lifetime, so they do
    // not arrive after this.
    m_lifetime.renew();
    m_isHeld = false;     // its release will not be seen
    if (m_tap)
        EventTapThread::shared().remove(std::exchange(m_tap, nullptr));
    if (std::exchange(m_toldKey, std::nullopt))
        platform::setVoiceKey(std::nullopt);
}

void HotkeyMonitor::setTakeActive(bool active)
{
    m_takeActive = active;
    // The handler is empty because handle() is what reports Escape.
    m_escape = active && isActive() ? platform::KeyTap::take({ platform::kEscapeKey }, [](const auto&) {}) : nullptr;
}

void HotkeyMonitor::tellKeyboard(const KeyCombo& voiceKey)
{
    // The new code is stored before the keyboard is asked, so a key that is refused is reported
    // once and not again with every event.
    if (!isActive() || std::exchange(m_toldKey, voiceKey.keyCode) == voiceKey.keyCode
        || platform::setVoiceKey(voiceKey.keyCode))
        return;
    Log::write("hotkey: " + voiceKey.displayLabel() + " is held by another program");
    tell(onKeyTaken, voiceKey);
}

void HotkeyMonitor::handle(const platform::KeyEvent& event, std::optional<Clock::time_point> seen)
{
    platform::expectMainThread();
    // The paste shortcut that the program itself sends carries this mark and must not count as the
    // user's input.
    if (event.userData == platform::kOwnKey)
        return;
    if (event.type == Type::LeftMouseDown) {
        tell(onInput);
        tell(onClick);
        return;
    }
    const KeyCombo voiceKey = key();
    tellKeyboard(voiceKey);     // the key may have been changed in the settings since the last event
    if (event.keyCode == voiceKey.keyCode) {
        // Both keys of a pair, such as left and right Alt, set one flag: it may stay set after the voice key's release.
        const bool isDown =
            voiceKey.isModifier() ? !m_isHeld && event.flags & voiceKey.heldFlag() : event.type == Type::KeyDown;
        return voiceKeyMoved(isDown, seen);
    }
    if (event.type != Type::KeyDown)
        return;
    tell(onInput);
    if (event.keyCode == platform::kEscapeKey && (m_isHeld || m_takeActive))
        tell(onEscape);
    else
        tell(onKey, event.keyCode);
}

void HotkeyMonitor::voiceKeyMoved(bool isDown, std::optional<Clock::time_point> seen)
{
    // A held key repeats its KeyDown, and a release may come without its press; neither changes
    // m_isHeld, so both end here.
    if (isDown == std::exchange(m_isHeld, isDown))
        return;
    // Set before onRelease, which can then read it.
    if (!isDown)
        lastReleaseAt = seen;
    tell(isDown ? onPress : onRelease);
}
