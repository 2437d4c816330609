/*
 * Two ways lead to the same task on the main thread. A signal handler only writes to an event
 * descriptor, whose notifier calls the task from the event loop; a request to quit is caught by an
 * event filter on the application. The application object must exist first.
 */
#include "platform/system/Termination.h"

#include <csignal>

#include <sys/eventfd.h>
#include <unistd.h>

#include <QCoreApplication>
#include <QEvent>
#include <QSocketNotifier>

namespace platform {

namespace {

int wakeUp = -1;

// A handler may interrupt any code, even an allocation, so it does no more than this write, which
// is allowed there.
void caught(int)
{
    const uint64_t one = 1;
    [[maybe_unused]] const ssize_t written = write(wakeUp, &one, sizeof one);
}

class LogoutFilter : public QObject {
public:
    explicit LogoutFilter(std::function<void()> task)
        : QObject(QCoreApplication::instance())
        , m_task(std::move(task))
    {
        parent()->installEventFilter(this);
    }

    bool eventFilter(QObject* watched, QEvent* event) override
    {
        // A filter on the application sees the events of other objects too.
        if (watched != parent() || event->type() != QEvent::Quit)
            return false;
        m_task();
        return true;
    }

private:
    const std::function<void()> m_task;
};

}

void onTermination(std::function<void()> task)
{
    new LogoutFilter(task);     // owned by the application
    // Must exist before the handlers are set, since they write to it.
    wakeUp = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
    auto* notifier = new QSocketNotifier(wakeUp, QSocketNotifier::Read, QCoreApplication::instance());
    QObject::connect(notifier, &QSocketNotifier::activated, notifier, std::move(task));
    for (const int signal : { SIGTERM, SIGINT, SIGHUP })
        std::signal(signal, caught);
}

}
