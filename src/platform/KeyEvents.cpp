/*
 * Keeps the list of key taps and hands key events to them, with one thread serving the work.
 * shared() takes the X11 backend, or the in-process one when that yields none. Taps without a
 * shortcut are listeners; one with a shortcut is its taker.
 */
#include "platform/KeyEvents.h"

#include <algorithm>

#include <QThread>
#include <QTimer>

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

KeyEvents::KeyEvents()
{
    auto* const thread = new QThread;
    thread->setObjectName("event-taps");
    m_context.moveToThread(thread);
    thread->start();
}

void KeyEvents::runAndWait(const Task& task)
{
    // A blocking call queued to the own thread would wait for itself for ever.
    if (m_context.thread() == QThread::currentThread())
        return task();
    QMetaObject::invokeMethod(&m_context, task, Qt::BlockingQueuedConnection);
}

void KeyEvents::after(double seconds, Task task)
{
    // The timer has to be started on the tap thread, whose event loop then runs it.
    QMetaObject::invokeMethod(&m_context, [this, seconds, task = std::move(task)]() mutable {
        QTimer::singleShot(int(seconds * 1000), &m_context, std::move(task));
    });
}

void KeyEvents::add(KeyTap* tap)
{
    // A refused tap stays out of the list and invalid, which KeyTap::start() turns into null.
    if (tap->m_shortcut && (isTaken(*tap->m_shortcut) || !grab(*tap->m_shortcut)))
        return;
    m_taps.push_back(tap);
    tap->m_isValid = true;
}

void KeyEvents::remove(KeyTap* tap)
{
    // Ungrabs only for a tap that was in the list, so a refused one cannot free a shortcut that
    // another tap holds.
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
    // A listener has no shortcut here and so equals none that is looked for.
    const auto tap = std::ranges::find(m_taps, shortcut, &KeyTap::m_shortcut);
    return tap == m_taps.end() ? nullptr : *tap;
}

}
