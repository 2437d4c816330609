#pragma once

#include <functional>

#include <QPointer>

#include "shell/state/LiveSettings.h"
#include "shell/state/LiveState.h"
#include "windows/welcome/WelcomeState.h"

class WelcomeWindow;

// The Welcome window, while there is one: keeps it as settings, state and downloads say, and answers its controls.
class WelcomeWiring {
public:
    WelcomeWiring(LiveSettings& settings, LiveState& state);

    std::function<void()> onRetryDownloads;
    std::function<void()> onDone;

    void show();

    // The user sees on the dictate page how a take has gone.
    bool showsTakes() const;

private:
    void connect(WelcomeWindow& window);
    void finish();
    void forget();
    WelcomeState welcomeState() const;

    LiveSettings& m_settings;
    LiveState& m_state;
    QPointer<WelcomeWindow> m_window;
    platform::Observations m_observations;     // while there is a window
};
