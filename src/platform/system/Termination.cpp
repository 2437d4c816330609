#include "platform/system/Termination.h"

#include <csignal>

#include <sys/eventfd.h>
#include <unistd.h>

#include <QCoreApplication>
#include <QSocketNotifier>

namespace platform {

namespace {

int wakeUp = -1;

void caught(int)
{
    const uint64_t one = 1;
    [[maybe_unused]] const ssize_t written = write(wakeUp, &one, sizeof one);
}

}

void onTermination(std::function<void()> task)
{
    wakeUp = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
    auto* notifier = new QSocketNotifier(wakeUp, QSocketNotifier::Read, QCoreApplication::instance());
    QObject::connect(notifier, &QSocketNotifier::activated, notifier, std::move(task));
    for (const int signal : { SIGTERM, SIGINT, SIGHUP })
        std::signal(signal, caught);
}

}
