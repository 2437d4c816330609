/*
 * Keeps a list of taps and looks at the trust at intervals while there are any. The first add
 * starts the looks; each look schedules the next or, once the trust is gone, invalidates the taps
 * and posts the notification. One mutex guards the list and the looking flag.
 */
#include "foundation/keys/EventTapThread.h"

#include <algorithm>
#include <utility>

#include "foundation/Log.h"
#include "platform/keys/Trust.h"
#include "platform/tasks/Notifications.h"

EventTapThread& EventTapThread::shared()
{
    // Never deleted, since scheduled looks hold a bare `this`.
    static auto* const thread = new EventTapThread(platform::isTrusted);
    return *thread;
}

EventTapThread::EventTapThread(std::function<bool()> isTrusted, double secondsBetweenLooks)
    : m_isTrusted(std::move(isTrusted))
    , m_secondsBetweenLooks(secondsBetweenLooks)
{
}

void EventTapThread::add(const Tap& tap)
{
    const std::lock_guard lock(m_mutex);
    m_installed.push_back(tap);
    if (!std::exchange(m_isLooking, true))
        lookAgain();
}

void EventTapThread::remove(const Tap& tap)
{
    {
        const std::lock_guard lock(m_mutex);
        const auto hosted = std::ranges::find(m_installed, tap);
        if (hosted != m_installed.end())
            m_installed.erase(hosted);
    }
    tap->invalidate();
}

void EventTapThread::lookAgain()
{
    platform::onTapThreadAfter(m_secondsBetweenLooks, [this] { checkTrust(); });
}

void EventTapThread::checkTrust()
{
    std::vector<Tap> dropped;
    {
        const std::lock_guard lock(m_mutex);
        // After the last remove a pending look still arrives; if the list is still empty, it ends
        // the chain without a notification.
        m_isLooking = !m_installed.empty() && m_isTrusted();
        if (m_isLooking)
            return lookAgain();
        dropped = std::exchange(m_installed, {});
    }
    if (dropped.empty())
        return;
    for (const Tap& tap : dropped)
        tap->invalidate();
    Log::write(QString("hotkey: Accessibility no longer covers this process — dropped %1 tap(s)").arg(dropped.size()));
    platform::onMain([] { platform::post(kEventTapsDropped); });
}
