#include "dictation/live/LiveTakes.h"

#include <unistd.h>

#include "platform/tasks/MainLoop.h"

void LiveTakes::begin(Session session, bool followsUnsettled)
{
    m_recording = std::move(session);
    m_gate.renew();
    if (m_recording && followsUnsettled)
        m_recording->typer().gate();
}

LiveTakes::Session LiveTakes::release()
{
    if (!m_recording)
        return nullptr;
    m_recording->release();
    m_released.push_back(m_recording);
    m_activations = platform::observe(platform::kFrontWindowChanged, [this] {
        if (activationFreezes(platform::frontWindow()))
            freezeReleased("another app came forward after release");
    });
    return std::exchange(m_recording, nullptr);
}

void LiveTakes::cancel()
{
    if (const Session session = std::exchange(m_recording, nullptr))
        session->cancel();
}

void LiveTakes::ended(const Session& session)
{
    std::erase(m_released, session);
    if (m_released.empty())
        m_activations.reset();
}

// A program fetches what is pasted at its leisure, and would let typed keys overtake it.
void LiveTakes::allLanded()
{
    constexpr double kUntilPasted = 0.3;
    if (m_recording)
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
    freezeReleased("the user typed after release");
}

void LiveTakes::userEscaped()
{
    freezeReleased("the user pressed Esc after release");
}

void LiveTakes::userClicked()
{
    if (m_recording)
        m_recording->typer().freeze("the user clicked");
    freezeReleased("the user clicked after release");
}

bool LiveTakes::activationFreezes(const std::optional<platform::FrontWindow>& window)
{
    return window && window->process != getpid();
}

void LiveTakes::freezeReleased(const QString& reason)
{
    for (const Session& session : m_released)
        session->typer().freeze(reason);
}
