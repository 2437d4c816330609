#pragma once

#include <functional>
#include <memory>

#include "foundation/keys/KeyCombo.h"
#include "platform/keys/KeyTap.h"
#include "platform/tasks/Lifetime.h"

// The shortcut that works in every program: it is taken from the program in front, and `onFire` is called on the main
// thread, once a press. Main thread only.
class Hotkey {
public:
    ~Hotkey();

    std::function<void()> onFire;

    const KeyCombo& combo() const { return m_combo; }

    // Takes effect at the next press. False when the shortcut worked and another program holds the new one: it stays as it was.
    bool setCombo(const KeyCombo& combo);

    // True when the shortcut works afterwards; false without trust or when another program holds it.
    bool install();
    bool isActive() const { return m_tap && m_tap->isValid(); }
    void uninstall();

private:
    KeyCombo m_combo = KeyCombo::defaultRead();
    std::shared_ptr<platform::KeyTap> m_tap;
    platform::Lifetime m_lifetime;
};
