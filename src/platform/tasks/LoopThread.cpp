/*
 * Gives work an event loop on a thread of its own. m_context lives there, so calls invoked on it,
 * its timers and its socket notifiers all run on that thread. The destructor empties m_context
 * there before it quits the loop.
 */
#include "platform/tasks/LoopThread.h"

#include <QSocketNotifier>
#include <QTimer>

namespace platform {

LoopThread::LoopThread(const QString& name)
{
    m_thread.setObjectName(name);
    m_context.moveToThread(&m_thread);
    m_thread.start();
}

LoopThread::~LoopThread()
{
    // Notifiers belong to the thread they live on and are deleted there, which needs the loop
    // still running.
    runAndWait([this] { qDeleteAll(m_context.children()); });
    m_thread.quit();
    m_thread.wait();
}

void LoopThread::runAndWait(const Task& task)
{
    // A blocking call queued to the own thread would wait for itself.
    if (QThread::currentThread() == &m_thread)
        return task();
    QMetaObject::invokeMethod(&m_context, task, Qt::BlockingQueuedConnection);
}

void LoopThread::after(double seconds, Task task)
{
    QMetaObject::invokeMethod(&m_context, [this, seconds, task = std::move(task)]() mutable {
        QTimer::singleShot(int(seconds * 1000), &m_context, std::move(task));
    });
}

void LoopThread::watch(int descriptor, std::function<bool()> read)
{
    // The wait keeps the captured references valid.
    runAndWait([&] {
        auto* const notifier = new QSocketNotifier(descriptor, QSocketNotifier::Read, &m_context);
        QObject::connect(notifier, &QSocketNotifier::activated, notifier,
            [notifier, read = std::move(read)] { notifier->setEnabled(read()); });
    });
}

}
