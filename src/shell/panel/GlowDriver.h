#pragma once

#include <memory>

#include "shell/state/LiveSettings.h"
#include "shell/state/LiveState.h"

class HaloWindow;

// Shows in the glow what the program does. The window is made when it is first wanted.
class GlowDriver {
public:
    GlowDriver(const LiveSettings& settings, const LiveState& state);
    ~GlowDriver();

    void showLevel(float level);     // of the microphone

private:
    enum class Glow { Off, Listening, Working, Reading };

    Glow wanted() const;
    void show(Glow glow);

    const LiveSettings& m_settings;
    const LiveState& m_state;
    Glow m_shown = Glow::Off;
    std::unique_ptr<HaloWindow> m_window;
    platform::Observations m_observations;
};
