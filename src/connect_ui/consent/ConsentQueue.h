#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "connect/ConnectInterfaces.h"
#include "foundation/Log.h"
#include "platform/tasks/Lifetime.h"
#include "platform/tasks/MainLoop.h"

// The open questions in the order in which they came; only the first is shown. Each ends exactly once: it is answered,
// withdrawn, or its time runs out, which counts from the asking. Main thread only.
class ConsentQueue {
public:
    using Answer = std::function<void(bool allowed)>;

    struct Entry {
        ConsentRequest request;
        QDateTime askedAt;
        Answer completion {};
        platform::Timer timer {};
        int number = 0;
    };

    std::function<void(const Entry&, Answer)> show;     // in place of the one shown before
    std::function<void()> hide;
    std::function<platform::Timer(double seconds, platform::Task)> schedule = platform::after;
    std::function<QDateTime()> now = [] { return QDateTime::currentDateTimeUtc(); };
    std::function<void(const QString&)> log = Log::connect;

    std::shared_ptr<ConsentHandle> ask(const ConsentRequest& request, Answer completion);

    const std::vector<Entry>& entries() const { return m_entries; }

private:
    void present();
    void finish(int number, const QString& how, std::optional<bool> answer);

    std::vector<Entry> m_entries;
    int m_asked = 0;
    platform::Lifetime m_lifetime;
};
