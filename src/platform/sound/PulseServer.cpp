/*
 * Keeps the program's one connection to the sound server, on a loop with its own thread. `connect`
 * begins an attempt if there is no good one and waits for it to settle; `stateChanged` settles it,
 * posts when readiness changes and, after a loss, has the server looked for again. The context and
 * the fields around it are shared between threads and guarded by the lock.
 */
#include "platform/sound/PulseServer.h"

#include <algorithm>
#include <utility>

#include "platform/tasks/MainLoop.h"
#include "platform/tasks/Notifications.h"

namespace platform {

namespace {

using Seconds = std::chrono::duration<double>;

constexpr double kPatience = 1;
constexpr double kBetweenLooks = 0.2;
constexpr double kLongestRestart = 30;

}

PulseServer& PulseServer::shared()
{
    static PulseServer& server = *new PulseServer;
    return server;
}

PulseServer::PulseServer()
    : m_loop(pa_threaded_mainloop_new())
{
    pa_threaded_mainloop_start(m_loop);
}

bool PulseServer::connect()
{
    const auto [settled, passed] = [this] {
        const Lock lock;
        if (!isGood())
            begin(PA_CONTEXT_NOFLAGS);
        return std::pair(m_settled, Seconds(Clock::now() - m_began).count());
    }();
    // Waits without the lock, which the loop's thread needs to get on with the connection. Callers
    // share one attempt and its time: if it began 0.4 s ago, 0.6 s are left.
    settled.wait(std::max(0.0, kPatience - passed));
    const Lock lock;
    return m_isReady;
}

pa_context* PulseServer::readyContext() const
{
    return m_isReady ? m_context : nullptr;
}

std::optional<double> PulseServer::secondsSinceLoss() const
{
    return m_lost ? std::optional(Seconds(Clock::now() - *m_lost).count()) : std::nullopt;
}

void PulseServer::disconnect()
{
    // Leaves the context terminated, not failed, so this neither counts as a loss nor starts a new
    // search.
    pa_context_disconnect(m_context);
}

bool PulseServer::isGood() const
{
    return m_context && PA_CONTEXT_IS_GOOD(pa_context_get_state(m_context));
}

void PulseServer::begin(pa_context_flags_t flags)
{
    if (m_context)
        pa_context_unref(m_context);
    m_settled = Signal();
    m_began = Clock::now();
    m_context = pa_context_new(pa_threaded_mainloop_get_api(m_loop), "Quorvane");
    pa_context_set_state_callback(
        m_context, [](pa_context*, void* self) { static_cast<PulseServer*>(self)->stateChanged(); }, this);
    if (pa_context_connect(m_context, nullptr, flags, nullptr) < 0)
        m_settled.raise();
}

void PulseServer::stateChanged()
{
    const pa_context_state_t state = pa_context_get_state(m_context);
    const bool wasReady = std::exchange(m_isReady, state == PA_CONTEXT_READY);
    if (m_isReady || !isGood())
        m_settled.raise();
    if (m_isReady != wasReady)
        onMain([] { post(kSoundServerChanged); });

    if (m_isReady)
        m_lost.reset();
    else if (wasReady && state == PA_CONTEXT_FAILED)
        m_lost = Clock::now();
    // Looks again for 30 s after a loss. If the server was never ready, `value_or` gives the full
    // 30 and there is no search.
    if (state == PA_CONTEXT_FAILED && secondsSinceLoss().value_or(kLongestRestart) < kLongestRestart)
        lookAgainSoon();
}

// A server that starts does not announce itself, so it has to be looked for.
void PulseServer::lookAgainSoon()
{
    // One look at a time is pending, however often the state changes.
    if (std::exchange(m_looksAgain, true))
        return;
    onMainAfter(kBetweenLooks, [this] {
        const Lock lock;
        m_looksAgain = false;
        // `connect` may have begun a new attempt meanwhile, which is left alone. This one must not
        // start a server itself, only find one.
        if (!isGood())
            begin(PA_CONTEXT_NOAUTOSPAWN);
    });
}

}
