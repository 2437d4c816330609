#pragma once

#include <chrono>
#include <memory>
#include <optional>

#include <pulse/pulseaudio.h>

#include <QString>

#include "platform/tasks/SerialQueue.h"

namespace platform {

// Posted on the main thread when the connection to the sound server has come to stand, and when it was lost.
inline const QString kSoundServerChanged = QStringLiteral("quorvane.soundServerChanged");

// The process's one connection to the sound server, for output and input. When the server ends, its successor is looked
// for during half a minute; streams and subscriptions end with their context and are made anew by their owners.
// Its thread holds the lock during every callback. Any thread.
class PulseServer {
public:
    static PulseServer& shared();

    class Lock {
    public:
        Lock() { pa_threaded_mainloop_lock(shared().m_loop); }
        ~Lock() { pa_threaded_mainloop_unlock(shared().m_loop); }
        Lock(const Lock&) = delete;
        Lock& operator=(const Lock&) = delete;
    };

    // False without a server that answers. One that hangs is waited for a second, once, not at every call.
    bool connect();

    // These three under the lock.
    pa_context* readyContext() const;
    std::optional<double> secondsSinceLoss() const;     // none while no server has gone
    void disconnect();

private:
    using Clock = std::chrono::steady_clock;

    PulseServer();

    bool isGood() const;
    void begin(pa_context_flags_t flags);
    void stateChanged();
    void lookAgainSoon();

    pa_threaded_mainloop* const m_loop;
    pa_context* m_context = nullptr;
    bool m_isReady = false;
    bool m_looksAgain = false;
    Signal m_settled;
    Clock::time_point m_began;
    std::optional<Clock::time_point> m_lost;
};

// A request to the server whose callback is not called once this has ended. Ends under the lock.
struct CancelPulseOperation {
    void operator()(pa_operation* operation) const
    {
        pa_operation_cancel(operation);
        pa_operation_unref(operation);
    }
};
using PulseOperation = std::unique_ptr<pa_operation, CancelPulseOperation>;

}
