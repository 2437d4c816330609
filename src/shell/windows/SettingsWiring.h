#pragma once

#include <functional>
#include <memory>

#include <QUrl>

#include "shell/state/LiveSettings.h"
#include "shell/state/LiveState.h"

class SettingsWindow;

// The Settings window: made when it is first opened and anew for each interface language, and kept as the settings say.
class SettingsWiring {
public:
    SettingsWiring(LiveSettings& settings, const LiveState& state);
    ~SettingsWiring();

    std::function<void()> onOpen;
    std::function<void(const QString& text)> onReplay;

    void open();

    // False, and nothing happens, for a link that does not lead to the settings.
    bool open(const QUrl& link);

private:
    void make();
    void remake();
    void setLaunchAtLogin(bool on);

    LiveSettings& m_settings;
    const LiveState& m_state;
    std::unique_ptr<SettingsWindow> m_window;
    platform::Observations m_observations;     // while there is a window
};
