#pragma once

#include <functional>
#include <memory>

#include <QString>

namespace platform {

// A named thread, made for the first task, that runs tasks one after another. Tasks still waiting when the queue is destroyed run
// to their end on that thread; the destructor does not wait for them.
class SerialQueue {
public:
    enum class Start { Running, Suspended };

    explicit SerialQueue(const QString& label, Start start = Start::Running);
    ~SerialQueue();
    SerialQueue(const SerialQueue&) = delete;
    SerialQueue& operator=(const SerialQueue&) = delete;

    void async(std::function<void()> task);
    void after(double seconds, std::function<void()> task);

    // Waits for the task. Never call it from a task of the same queue.
    void sync(const std::function<void()>& task);

    // Starts a queue made suspended; further calls do nothing.
    void resume();

private:
    class Worker;
    std::shared_ptr<Worker> m_worker;
};

// Work that needs no order: a few shared threads.
void inBackground(std::function<void()> task);

// A flag that one thread raises and others wait for.
class Signal {
public:
    Signal();
    void raise();
    void wait() const;
    bool wait(double seconds) const;     // false when it was not raised in time

private:
    class Private;
    std::shared_ptr<Private> m_private;
};

}
