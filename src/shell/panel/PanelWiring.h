#pragma once

#include <functional>
#include <optional>

#include "panel/window/OverlayPanel.h"
#include "shell/panel/ReadingFlow.h"
#include "shell/state/LiveSettings.h"
#include "shell/state/LiveState.h"

// The floating panel with its Home card and its reading: keeps them as settings and state say, and answers their controls.
class PanelWiring {
public:
    PanelWiring(LiveSettings& settings, LiveState& state);

    std::function<void()> onGrantAccessibility;
    std::function<void()> onSettings;
    std::function<void()> onInstallUpdate;
    std::function<void()> onQuit;

    ReadingFlow& reading() { return m_reading; }

    // Brings the panel up: with the reading that runs, else with Home.
    void show();
    void showHome();
    void readClipboard();
    void refreshHome();
    bool showsHome() const;     // in the active window: elsewhere another may cover it

    // The panel as it is, while the user goes on typing elsewhere.
    void showWithoutKeyboard();

    // Ends the reading and takes its panel away.
    void stopPanelReading();

private:
    void connectPanel();
    void connectHome();
    void followSettings();
    void followLanguage();
    void closeReading();
    void changeTextSize(double step);
    std::optional<QRectF> savedFrame(OverlayPanel::Mode mode) const;
    void rememberFrame(OverlayPanel::Mode mode, const QRectF& frame);

    LiveSettings& m_settings;
    LiveState& m_state;
    OverlayPanel m_panel;
    ReadingFlow m_reading;
    AppLanguage m_language = L10n::language();     // of the panel's views
    platform::Observations m_observations;
};
