/*
 * Runs tasks in order of their due time on one detached thread per queue, or without order on a
 * shared pool. SerialQueue is a handle on a Worker, which the thread also owns, so the Worker can
 * outlast the queue. Adding a task or setting a flag wakes the thread, which then looks at its
 * state afresh. Signal lets one thread wait for another, and sync uses it to wait for its own
 * task.
 */
#include "platform/tasks/SerialQueue.h"

#include <chrono>
#include <condition_variable>
#include <map>
#include <mutex>
#include <thread>
#include <utility>

#include <pthread.h>

#include <QThreadPool>

namespace platform {

using Clock = std::chrono::steady_clock;

namespace {

Clock::duration duration(double seconds)
{
    return std::chrono::duration_cast<Clock::duration>(std::chrono::duration<double>(seconds));
}

}

class SerialQueue::Worker : public std::enable_shared_from_this<Worker> {
public:
    explicit Worker(const QString& label)
        : m_label(label)
    {
    }

    // The first task starts the thread. It is started under the lock, so it cannot look at the
    // list before the task is in it.
    void add(Clock::time_point due, std::function<void()> task)
    {
        const std::lock_guard lock(m_mutex);
        if (!std::exchange(m_isStarted, true))
            start();
        m_tasks.emplace(due, std::move(task));     // equal times keep their order
        m_changed.notify_one();
    }

    // Sets m_resumed or m_ended under the lock, so that the thread cannot miss the change between
    // its check and its wait. One notification is enough, as only one thread waits here.
    void set(bool Worker::*flag)
    {
        const std::lock_guard lock(m_mutex);
        this->*flag = true;
        m_changed.notify_one();
    }

    bool m_resumed = false;
    bool m_ended = false;

private:
    void start()
    {
        // The captured pointer keeps the Worker alive for as long as the thread runs. Linux allows
        // 15 bytes for a thread's name, so only the part after the last dot is used:
        // "app.audio.decode" becomes "decode".
        std::thread([self = shared_from_this(), name = m_label.section('.', -1).left(15).toUtf8()] {
            pthread_setname_np(pthread_self(), name.constData());
            self->run();
        }).detach();
    }

    void run()
    {
        std::unique_lock lock(m_mutex);
        while (true) {
            if (!m_resumed || m_tasks.empty()) {
                // The end is looked at only when nothing can run, so a resumed queue first works
                // off its tasks, delayed ones included. A queue still suspended ends here with its
                // tasks not run.
                if (m_ended)
                    return;
                m_changed.wait(lock);
                continue;
            }
            const auto next = m_tasks.begin();
            if (next->first > Clock::now()) {
                // A new task also ends this wait. If the next one is due in five seconds and
                // another is added for now, the loop starts over and finds the new one first.
                m_changed.wait_until(lock, Clock::time_point(next->first));
                continue;
            }
            std::function<void()> task = std::move(next->second);
            m_tasks.erase(next);
            // Unlocked, so the task may add others to this queue.
            lock.unlock();
            task();
            // Destroys what the task captured while the lock is still open, since a destructor may
            // use the queue too.
            task = nullptr;
            lock.lock();
        }
    }

    const QString m_label;
    bool m_isStarted = false;
    std::mutex m_mutex;
    std::condition_variable m_changed;
    std::multimap<Clock::time_point, std::function<void()>> m_tasks;
};

SerialQueue::SerialQueue(const QString& label, Start start)
    : m_worker(std::make_shared<Worker>(label))
{
    // No thread exists yet, so this needs no lock.
    m_worker->m_resumed = start == Start::Running;
}

SerialQueue::~SerialQueue()
{
    m_worker->set(&Worker::m_ended);
}

void SerialQueue::async(std::function<void()> task)
{
    // Sorted by the time of the call: a delayed task that fell due earlier but still waits goes
    // first.
    m_worker->add(Clock::now(), std::move(task));
}

void SerialQueue::after(double seconds, std::function<void()> task)
{
    m_worker->add(Clock::now() + duration(seconds), std::move(task));
}

void SerialQueue::sync(const std::function<void()>& task)
{
    Signal done;
    // Both captures follow the same rule as in onMainAndWait: the task by reference, the Signal as
    // a copy that shares its state.
    async([&task, done]() mutable {
        task();
        done.raise();
    });
    done.wait();
}

void SerialQueue::resume()
{
    m_worker->set(&Worker::m_resumed);
}

void inBackground(std::function<void()> task)
{
    // Never destroyed: a worker may still wait for an answer when the program ends.
    static QThreadPool* const pool = [] {
        auto* made = new QThreadPool;
        // Further tasks wait in the pool until a thread is free.
        made->setMaxThreadCount(64);     // they wait more than they work
        return made;
    }();
    pool->start(std::move(task));
}

class Signal::Private {
public:
    std::mutex mutex;
    std::condition_variable changed;
    bool raised = false;
};

Signal::Signal()
    : m_private(std::make_shared<Private>())
{
}

void Signal::raise()
{
    const std::lock_guard lock(m_private->mutex);
    // Stays set once raised, so a wait that begins later returns at once.
    m_private->raised = true;
    m_private->changed.notify_all();
}

void Signal::wait() const
{
    std::unique_lock lock(m_private->mutex);
    m_private->changed.wait(lock, [this] { return m_private->raised; });
}

bool Signal::wait(double seconds) const
{
    std::unique_lock lock(m_private->mutex);
    // Gives the flag's state at the end of the wait, which guards against wake-ups without a
    // cause.
    return m_private->changed.wait_for(lock, duration(seconds), [this] { return m_private->raised; });
}

}
