#pragma once

#include <functional>
#include <memory>

class QTimer;

namespace platform {

using Task = std::function<void()>;

// The main thread's queue: tasks run in the order they were posted, also while a menu, a modal alert
// or a hand-turned loop runs. Every function here may be called from any thread unless it says otherwise.
void onMain(Task task);
void onMainAfter(double seconds, Task task);

// Runs the task on the main thread and waits for it; at once when called there.
void onMainAndWait(const Task& task);

// Stands at the top of what only the main thread may do. A development build ends with the caller's name when another does.
void expectMainThread(const char* caller = __builtin_FUNCTION());

// Runs the task once after the seconds, unless the result has been dropped by then. Main thread only.
using Timer = std::shared_ptr<void>;
[[nodiscard]] Timer after(double seconds, Task task);

// Calls `tick` on the main thread until the timer is destroyed. Made and destroyed on the main thread.
class RepeatingTimer {
public:
    RepeatingTimer(double seconds, Task tick);
    ~RepeatingTimer();
    RepeatingTimer(const RepeatingTimer&) = delete;
    RepeatingTimer& operator=(const RepeatingTimer&) = delete;

private:
    QTimer* m_timer;
};

// Turns the main loop (main thread only) until the condition holds; false when the seconds ran out first.
bool turnUntil(const std::function<bool()>& condition, double seconds);

// Turns the main loop for that long.
void turnFor(double seconds);

}
