#include "shell/GlowDriver.h"

#include <utility>

#include "panel/glow/HaloWindow.h"

GlowDriver::GlowDriver() = default;
GlowDriver::~GlowDriver() = default;

void GlowDriver::show(State state)
{
    if (std::exchange(m_state, state) == state)
        return;     // showing it again would start its movement anew
    if (state == State::Off) {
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
