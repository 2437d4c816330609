#pragma once

#include <functional>
#include <memory>

#include "foundation/KeyCombo.h"
#include "platform/keys/KeyTap.h"

// The shortcut that works in every program: it is taken from the program in front, and `onFire` is called on the main
// thread, once a press. Main thread only.
class Hotkey {
public:
    ~Hotkey();

    std::function<void()> onFire;

    const KeyCombo& combo() const { return m_combo; }
    void setCombo(const KeyCombo& combo);     // takes effect at the next press

    // True when the shortcut works afterwards; false without trust or when another program holds it.
    bool install();
    bool isActive() const { return m_tap && m_tap->isValid(); }

private:
    void uninstall();

    KeyCombo m_combo = KeyCombo::defaultRead();
    bool m_isWanted = false;     // installed once, though perhaps in vain
    std::shared_ptr<platform::KeyTap> m_tap;
    const std::shared_ptr<bool> m_life = std::make_shared<bool>();     // ends with this object; presses may come later
};
