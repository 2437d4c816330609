/*
 * Keeps the list of taps and hands events to them: a tap without a shortcut hears all that
 * listeners are told, a tap with one only its own key. The list has no lock, so it belongs to the
 * thread of the taps.
 */
#include "platform/keys/KeyEvents.h"

#include <algorithm>

#include "platform/keys/KeyPosting.h"

namespace platform {

KeyEvents& KeyEvents::shared()
{
    // Never destroyed: its thread serves until the program ends.
    static KeyEvents* const events = [] {
        std::unique_ptr<KeyEvents> x11 = openKeyEventsX11();
        return (x11 ? std::move(x11) : openKeyEventsInProcess()).release();
    }();
    return *events;
}

void KeyEvents::add(KeyTap* tap)
{
    if (tap->m_shortcut && (isTaken(*tap->m_shortcut) || !grab(*tap->m_shortcut)))
        return;
    m_taps.push_back(tap);
    tap->m_isValid = true;
}

void KeyEvents::remove(KeyTap* tap)
{
    // A tap that `add` refused is not in the list, so it must not give back a shortcut that
    // another tap may hold.
    if (std::erase(m_taps, tap) && tap->m_shortcut)
        ungrab(*tap->m_shortcut);
    tap->m_isValid = false;
}

void KeyEvents::tellListeners(const KeyEvent& event)
{
    const std::vector<KeyTap*> taps = m_taps;     // a handler may end its own tap
    for (const KeyTap* tap : taps)
        if (!tap->m_shortcut)
            tap->m_handler(event);
    if (event.userData != kOwnKey
        && (event.type == KeyEvent::Type::KeyDown || event.type == KeyEvent::Type::LeftMouseDown))
        ++m_userInputs;
}

bool KeyEvents::tellTaker(const KeyEvent& event)
{
    const KeyTap* const tap = taker({ event.keyCode, event.flags & kModifierFlags });
    if (tap)
        tap->m_handler(event);
    return tap;
}

KeyTap* KeyEvents::taker(const Shortcut& shortcut) const
{
    // A listener's empty `m_shortcut` equals no shortcut, so it is not found here.
    const auto tap = std::ranges::find(m_taps, shortcut, &KeyTap::m_shortcut);
    return tap == m_taps.end() ? nullptr : *tap;
}

}
