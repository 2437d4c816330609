#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <optional>

#include "foundation/keys/KeyCombo.h"
#include "platform/keys/KeyTap.h"
#include "platform/tasks/Lifetime.h"

// Follows the voice key, and what else the user types and clicks, in every program. Main thread only; so are callbacks.
class HotkeyMonitor {
public:
    using Clock = std::chrono::steady_clock;

    HotkeyMonitor() = default;
    ~HotkeyMonitor();
    HotkeyMonitor(const HotkeyMonitor&) = delete;
    HotkeyMonitor& operator=(const HotkeyMonitor&) = delete;

    std::function<KeyCombo()> key = KeyCombo::defaultVoice;     // asked for every event
    std::function<void()> onPress;     // the voice key, once however long it is held
    std::function<void()> onRelease;
    std::function<void()> onInput;     // any other key, or a click
    std::function<void()> onClick;
    std::function<void()> onEscape;     // while the voice key is held or a take runs; onKey gets it at other times
    std::function<void(int64_t keyCode)> onKey;
    std::function<void(const KeyCombo&)> onKeyTaken;     // another program or the desktop gets the voice key as well

    std::optional<Clock::time_point> lastReleaseAt;     // when the keyboard said so; none for a simulated release

    // True when the keys are followed afterwards; false without trust.
    bool start();
    void stop();
    bool isActive() const { return m_tap && m_tap->isValid(); }

    // While a take runs no other program gets Escape, unless a modifier is held with it.
    void setTakeActive(bool isActive);

    // Handles the event at once, as if the user had caused it.
    void simulate(const platform::KeyEvent& event) { handle(event, std::nullopt); }

private:
    void tellKeyboard(const KeyCombo& voiceKey);
    void handle(const platform::KeyEvent& event, std::optional<Clock::time_point> seen);
    void voiceKeyMoved(bool isDown, std::optional<Clock::time_point> seen);

    std::shared_ptr<platform::KeyTap> m_tap;
    std::shared_ptr<platform::KeyTap> m_escape;     // keeps that key from the others
    bool m_takeActive = false;
    std::optional<int64_t> m_toldKey;
    bool m_isHeld = false;
    platform::Lifetime m_lifetime;
};
