#pragma once

#include <functional>
#include <memory>

#include "foundation/KeyCombo.h"

// The shortcut that works in every program: it is taken from the program in front, and `onFire` is called on the main
// thread, once a press.
class Hotkey {
public:
    Hotkey();
    ~Hotkey();

    std::function<void()> onFire;

    KeyCombo combo() const;
    void setCombo(const KeyCombo& combo);       // takes effect at the next press

    // True when the shortcut works afterwards; false without trust or when another program holds it.
    bool install();
    bool isActive() const;

private:
    class Private;
    std::unique_ptr<Private> m_private;
};
