/*
 * Turns the saved glow setting and the program's state into a glow that is on or off. A change to
 * either calls the same refresh, which works out the wanted glow afresh and hands it to show,
 * where a repeat of the glow already shown ends without touching the window.
 */
#include "shell/GlowDriver.h"

#include <utility>

#include "panel/glow/HaloWindow.h"

GlowDriver::GlowDriver(const LiveSettings& settings, const LiveState& state)
    : m_settings(settings)
    , m_state(state)
{
    const auto refresh = [this] { show(wanted()); };
    m_observations = { settings.observe(refresh, &Prefs::halo), state.observe(refresh) };
}

GlowDriver::~GlowDriver() = default;

GlowDriver::Glow GlowDriver::wanted() const
{
    if (!m_settings->halo)
        return Glow::Off;
    return m_state->isPlaying || m_state->clientIsSpeaking ? Glow::Reading : Glow::Off;
}

void GlowDriver::show(Glow glow)
{
    if (std::exchange(m_shown, glow) == glow)
        return;     // showing it again would start its movement anew
    if (glow == Glow::Off) {
        m_window->hide();
        return;
    }
    if (!m_window)
        m_window = std::make_unique<HaloWindow>();
    constexpr double kReadingLight = 0.6;
    m_window->tint(HaloWindow::kReadBlue);
    m_window->show();
    m_window->setSteady(kReadingLight);
}
