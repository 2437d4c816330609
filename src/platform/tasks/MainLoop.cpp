/*
 * Brings work to the main thread through the application's event queue and turns that queue by
 * hand where code must wait. The posting functions end in onMain or in a QTimer, which onMainAfter
 * starts on the main thread. The waiting call pairs a posted task with a Signal. RepeatingTimer
 * owns a QTimer, and the one-shot `after` is built on it.
 */
#include "platform/tasks/MainLoop.h"

#include <unistd.h>

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QEventLoop>
#include <QTimer>

#include "BuildConfig.h"
#include "platform/tasks/SerialQueue.h"

namespace platform {

namespace {

int milliseconds(double seconds)
{
    // Rounds to the nearest millisecond and takes negative times as zero: 0.0166 gives 16.6 + 0.5,
    // cut to 17.
    return int(std::max(0.0, seconds) * 1000 + 0.5);
}

bool isMainThread()
{
    // On Linux the first thread's id equals the process id. Each thread asks once and keeps its
    // answer.
    static thread_local const bool isMain = gettid() == getpid();
    return isMain;
}

}

void onMain(Task task)
{
    // Queued even when called on the main thread, so the task does not run inside the caller.
    // Without an application object it is dropped.
    if (QCoreApplication* app = QCoreApplication::instance())
        QMetaObject::invokeMethod(app, std::move(task), Qt::QueuedConnection);
}

void onMainAfter(double seconds, Task task)
{
    if (!isMainThread()) {
        // The delay starts to count when this hop reaches the main thread.
        onMain([seconds, task = std::move(task)]() mutable { onMainAfter(seconds, std::move(task)); });
        return;
    }
    if (QCoreApplication* app = QCoreApplication::instance())
        QTimer::singleShot(milliseconds(seconds), Qt::PreciseTimer, app, std::move(task));
}

void onMainAndWait(const Task& task)
{
    if (isMainThread())
        return task();
    Signal done;
    // The task can be held by reference because the caller waits. The Signal is copied, so its
    // shared state outlives the waiter's own while raise() finishes.
    onMain([&task, done]() mutable {
        task();
        done.raise();
    });
    done.wait();
}

void expectMainThread(const char* caller)
{
    if (!build::kIsRelease && !isMainThread())
        qFatal("%s was called off the main thread", caller);
}

Timer after(double seconds, Task task)
{
    auto ticks = std::make_shared<std::optional<RepeatingTimer>>();
    // The tick holds a plain pointer, as a shared one would make the timer own itself and dropping
    // the result would no longer cancel it. It ends the timer before the task, so a task that
    // turns the loop is not run again.
    ticks->emplace(seconds, [ticks = ticks.get(), task = std::move(task)] {
        ticks->reset();
        task();
    });
    return ticks;
}

RepeatingTimer::RepeatingTimer(double seconds, Task tick)
    : m_timer(new QTimer)
{
    expectMainThread();
    m_timer->setTimerType(Qt::PreciseTimer);
    QObject::connect(m_timer, &QTimer::timeout, m_timer, std::move(tick));
    m_timer->start(milliseconds(seconds));
}

RepeatingTimer::~RepeatingTimer()
{
    m_timer->stop();
    m_timer->deleteLater();     // the tick itself may be what ends it
}

bool turnUntil(const std::function<bool()>& condition, double seconds)
{
    expectMainThread();
    // Other threads may make the condition true without an event, so the loop wakes at least this often.
    constexpr int kLookAgain = 10;
    // The condition is tested before the deadline, so one that already holds gives true even for
    // zero seconds.
    const QDeadlineTimer deadline(milliseconds(seconds), Qt::PreciseTimer);
    QTimer wake;
    wake.start(kLookAgain);
    while (!condition()) {
        if (deadline.hasExpired())
            return false;
        QCoreApplication::processEvents(QEventLoop::AllEvents | QEventLoop::WaitForMoreEvents);
        // processEvents alone can leave deleteLater objects waiting, such as the QTimer of an
        // ended RepeatingTimer.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
    return true;
}

void turnFor(double seconds)
{
    turnUntil([] { return false; }, seconds);
}

}
