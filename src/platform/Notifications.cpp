/*
 * Calls observers by name within the program, at once and on the thread that posts. The list holds
 * weak pointers, so an observation lasts as long as its caller keeps it; dead entries are cleared
 * by the next observe().
 */
#include "platform/Notifications.h"

#include <algorithm>
#include <mutex>
#include <vector>

namespace platform {

namespace {

struct Observer {
    QString name;
    // Null hears the name from every sender.
    const void* sender;
    std::function<void()> call;
};

struct Center {
    std::mutex mutex;
    std::vector<std::weak_ptr<Observer>> observers;
};

Center& center()
{
    static Center* const one = new Center;      // observers may outlive other globals
    return *one;
}

}

void post(const QString& name, const void* sender)
{
    // Gathered under the lock but called without it, so an observer may post or observe itself.
    // The strong pointers keep each one alive until the round is over.
    std::vector<std::shared_ptr<Observer>> heard;
    {
        const std::lock_guard lock(center().mutex);
        for (const auto& weak : center().observers)
            if (auto observer = weak.lock(); observer && observer->name == name)
                if (!observer->sender || observer->sender == sender)
                    heard.push_back(std::move(observer));
    }
    for (const auto& observer : heard)
        observer->call();
}

Observation observe(const QString& name, std::function<void()> observer, const void* sender)
{
    auto added = std::make_shared<Observer>(Observer { name, sender, std::move(observer) });
    const std::lock_guard lock(center().mutex);
    std::erase_if(center().observers, [](const auto& weak) { return weak.expired(); });
    center().observers.push_back(added);
    return added;
}

}
