/*
 * Holds one tap for the combination, registers it with EventTapThread and passes presses on to the
 * main thread. A new combination swaps the tap, and a failed swap brings the old combination back.
 */
#include "foundation/keys/Hotkey.h"

#include <utility>

#include "foundation/Tell.h"
#include "foundation/keys/EventTapThread.h"

Hotkey::~Hotkey()
{
    uninstall();
}

bool Hotkey::setCombo(const KeyCombo& combo)
{
    const KeyCombo old = std::exchange(m_combo, combo);
    if (combo == old || !isActive())
        return true;
    uninstall();
    if (install())
        return true;
    m_combo = old;
    install();
    return false;
}

bool Hotkey::install()
{
    platform::expectMainThread();
    if (isActive())
        return true;
    // A tap invalidated by EventTapThread is still held here and must go before a new one is
    // taken.
    uninstall();
    if (m_combo.isCopyOrPaste())
        return false;
    const auto pressed = [fire = m_lifetime.guard([this] { tell(onFire); })](
                             const platform::KeyEvent&) { platform::onMain(fire); };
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
