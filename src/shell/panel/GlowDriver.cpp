/*
 * Chooses one glow from the settings and the program's state, and moves the window to it when it
 * differs from the one shown. Listening goes before processing, and both before reading. Sound
 * levels bypass this choice and go straight to the window.
 */
#include "shell/panel/GlowDriver.h"

#include <utility>

#include "panel/glow/HaloWindow.h"

GlowDriver::GlowDriver(const LiveSettings& settings, const LiveState& state)
    : m_settings(settings)
    , m_state(state)
{
    const auto refresh = [this] { show(wanted()); };
    m_observations = { settings.observe(refresh, &Prefs::halo, &Prefs::workingIndicator), state.observe(refresh) };
}

GlowDriver::~GlowDriver() = default;

void GlowDriver::showLevel(float level)
{
    // Levels that arrive outside listening are dropped; while listening, show has already made the
    // window.
    if (m_shown == Glow::Listening)
        m_window->setAmplitude(level);
}

GlowDriver::Glow GlowDriver::wanted() const
{
    if (!m_settings->halo)
        return Glow::Off;
    if (m_state->phase == MenuBarState::Listening)
        return Glow::Listening;
    if (m_state->phase == MenuBarState::Processing)
        return m_settings->workingIndicator == HaloWorkingStyle::Off ? Glow::Off : Glow::Working;
    return m_state->isPlaying || m_state->clientIsSpeaking ? Glow::Reading : Glow::Off;
}

void GlowDriver::show(Glow glow)
{
    // A new style while working keeps the same glow value, so it needs a test of its own to get
    // past the early return.
    const bool hasNewStyle = m_shown == Glow::Working && m_window->workingStyle != m_settings->workingIndicator;
    if (std::exchange(m_shown, glow) == glow && !hasNewStyle)
        return;     // showing it again would start its movement anew
    if (glow == Glow::Off) {
        m_window->hide();
        return;
    }
    if (!m_window)
        m_window = std::make_unique<HaloWindow>();
    m_window->tint(glow == Glow::Reading ? HaloWindow::kReadBlue : HaloWindow::kRecordRed);
    m_window->workingStyle = m_settings->workingIndicator;
    // Going from listening to working leaves the visible window as it is and changes just its
    // movement.
    if (glow != Glow::Working || !m_window->isShown())
        m_window->show();

    constexpr double kReadingLight = 0.6;
    if (glow == Glow::Reading)
        m_window->setSteady(kReadingLight);
    else if (glow == Glow::Working)
        m_window->setWorking();
}
