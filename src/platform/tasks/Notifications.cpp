/*
 * Keeps a process-wide list of observers and calls the matching ones on the posting thread. The
 * list holds weak pointers, so the Observation given to the caller is what keeps an observer
 * alive. The mutex guards the list alone and is not held during the calls.
 */
#include "platform/tasks/Notifications.h"

#include <algorithm>
#include <mutex>
#include <vector>

namespace platform {

namespace {

struct Observer {
    QString name;
    const void* sender;
    std::function<void()> call;
};

struct Center {
    std::mutex mutex;
    std::vector<std::weak_ptr<Observer>> observers;
};

Center& center()
{
    static Center* const one = new Center;     // observers may outlive other globals
    return *one;
}

}

void post(const QString& name, const void* sender)
{
    std::unique_lock lock(center().mutex);
    // Working on a copy lets an observer post or observe in turn without a deadlock. One added
    // during the calls hears only later posts.
    const std::vector<std::weak_ptr<Observer>> observers = center().observers;
    lock.unlock();
    for (const auto& weak : observers) {
        const auto observer = weak.lock();     // one called before may have ended it
        // An observer without a sender hears every post of its name; a post without a sender
        // reaches only those.
        if (observer && observer->name == name && (!observer->sender || observer->sender == sender))
            observer->call();
    }
}

Observation observe(const QString& name, std::function<void()> observer, const void* sender)
{
    auto added = std::make_shared<Observer>(Observer { name, sender, std::move(observer) });
    const std::lock_guard lock(center().mutex);
    // Dropped observers leave their entries behind until the next one is added.
    std::erase_if(center().observers, [](const auto& weak) { return weak.expired(); });
    center().observers.push_back(added);
    return added;
}

}
