#pragma once

#include <memory>

class HaloWindow;

// Shows in the glow what the program does. The window is made when it is first wanted.
class GlowDriver {
public:
    enum class State { Off, Reading };

    GlowDriver();
    ~GlowDriver();

    void show(State state);

private:
    State m_state = State::Off;
    std::unique_ptr<HaloWindow> m_window;
};
