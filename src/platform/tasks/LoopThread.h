#pragma once

#include <QObject>
#include <QThread>

#include "platform/tasks/MainLoop.h"

namespace platform {

// A named thread with an event loop of its own, for what waits for events of the system.
class LoopThread {
public:
    explicit LoopThread(const QString& name);
    ~LoopThread();
    LoopThread(const LoopThread&) = delete;
    LoopThread& operator=(const LoopThread&) = delete;

    void runAndWait(const Task& task);
    void after(double seconds, Task task);

    // Calls `read` on this thread whenever there is something to read, until it returns false.
    void watch(int descriptor, std::function<bool()> read);

private:
    QThread m_thread;
    QObject m_context;     // lives on the thread
};

}
