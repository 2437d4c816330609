#pragma once

#include <functional>

#include "shell/state/LiveState.h"

// Tells the updater what the program is doing, and the program what the updater has found.
class UpdateWiring {
public:
    explicit UpdateWiring(LiveState& state);

    std::function<void()> onQuit;     // the program then comes back as the new version

    void start();
    void showPending();

private:
    void tellActivity();

    LiveState& m_state;
    platform::Observations m_observations;
};
