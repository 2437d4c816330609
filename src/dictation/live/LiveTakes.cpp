/*
 * Keeps the take being recorded apart from the typers of earlier takes that are still watched, and
 * freezes them when the user does something else. A take moves from the first to the others in
 * `release` and leaves in `ended`. A new take that starts while others are unsettled is gated, and
 * `allLanded` opens it once none is watched.
 */
#include "dictation/live/LiveTakes.h"

#include <unistd.h>

#include "platform/tasks/MainLoop.h"

void LiveTakes::begin(Session session, bool followsUnsettled)
{
    m_recording = std::move(session);
    // An `allLanded` still waiting from the take before must not open the gate of this one.
    m_gate.renew();
    if (m_recording && (followsUnsettled || !m_watched.empty()))
        m_recording->typer().gate();
}

LiveTakes::Session LiveTakes::release()
{
    if (m_recording) {
        m_recording->release();
        // The pointer names the typer but shares ownership of the session, which so lives at least
        // until `ended`.
        watch({ m_recording, &m_recording->typer() });
    }
    return std::exchange(m_recording, nullptr);
}

void LiveTakes::watch(const std::shared_ptr<LiveTyper>& typer)
{
    m_watched.push_back(typer);
    m_activations = platform::observe(platform::kFrontWindowChanged, [this] {
        if (activationFreezes(platform::frontWindow()))
            freezeWatched("another app came forward after release");
    });
}

void LiveTakes::ended(const LiveTyper& typer)
{
    platform::expectMainThread();
    std::erase_if(m_watched, [&typer](const auto& watched) { return watched.get() == &typer; });
    if (m_watched.empty())
        m_activations.reset();
}

// A program fetches what is pasted at its leisure, and would let typed keys overtake it.
void LiveTakes::allLanded()
{
    constexpr double kUntilPasted = 0.3;
    if (m_recording && m_watched.empty())
        platform::onMainAfter(kUntilPasted, m_gate.guard([this] {
            if (m_recording)
                m_recording->typer().ungate();
        }));
}

void LiveTakes::userTyped(int64_t keyCode)
{
    if (keyCode == platform::kEscapeKey)
        return userEscaped();
    if (m_recording)
        m_recording->typer().freeze("the user typed");
    freezeWatched("the user typed after release");
}

void LiveTakes::userEscaped()
{
    // The recorded take is left unfrozen, as a frozen typer would refuse to erase its text.
    freezeWatched("the user pressed Esc after release");
}

void LiveTakes::userClicked()
{
    if (m_recording)
        m_recording->typer().freeze("the user clicked");
    freezeWatched("the user clicked after release");
}

bool LiveTakes::activationFreezes(const std::optional<platform::FrontWindow>& window)
{
    return window && window->process != getpid();
}

void LiveTakes::freezeWatched(const QString& reason)
{
    for (const auto& typer : m_watched)
        typer->freeze(reason);
}
