/*
 * Holds one key tap for the current shortcut and passes its presses to the main thread.
 */
#include "foundation/Hotkey.h"

#include <utility>

#include "foundation/EventTapThread.h"
#include "foundation/Tell.h"

Hotkey::~Hotkey()
{
    uninstall();
}

void Hotkey::setCombo(const KeyCombo& combo)
{
    // The new shortcut is stored in any case, but taken at once only if install was called before.
    if (combo == std::exchange(m_combo, combo) || !m_isWanted)
        return;
    uninstall();
    install();
}

bool Hotkey::install()
{
    m_isWanted = true;
    if (isActive())
        return true;
    uninstall();
    const auto pressed = [this, life = std::weak_ptr(m_life)](const platform::KeyEvent&) {
        platform::onMain([this, life] {
            // The object may be gone by the time this runs, so `this` is not touched before the
            // check.
            if (!life.expired())
                tell(onFire);
        });
    };
    m_tap = platform::KeyTap::take({ m_combo.keyCode, m_combo.flags() }, pressed);
    if (m_tap)
        EventTapThread::shared().add(m_tap);
    return m_tap != nullptr;
}

void Hotkey::uninstall()
{
    if (m_tap)
        EventTapThread::shared().remove(std::exchange(m_tap, nullptr));
}
