#pragma once

#include "connect/ConnectInterfaces.h"
#include "connect_ui/consent/ConsentPrompt.h"
#include "connect_ui/pill/ConnectPillController.h"
#include "platform/tasks/Lifetime.h"
#include "shell/state/LiveSettings.h"
#include "shell/state/LiveState.h"

class PanelWiring;

// Runs the server for other applications, lends their readings the user's voices, and has them take turns with the
// program's own.
class ConnectHost final : public ConnectReadingHost {
public:
    ConnectHost(LiveSettings& settings, LiveState& state, PanelWiring& panel);

    // When the server cannot start, the program runs on without it.
    void start();
    void stop();

    // The application in front may take the read shortcut. If it does not, `read` runs on a turn of its own.
    void hotkeyPressed(const platform::Task& read);

    bool isLaunched() const override { return m_state->isLaunched; }
    bool panelIsReading() const override;
    void stopPanelReading() override;
    void connectSpeaking(bool speaking) override;
    ReaderPrefs readerPrefs() const override { return { m_settings->voice, m_settings->speed, m_settings->languages }; }
    void fallbackRead() override;
    void saveVoice(const QString& id) override { m_settings.chooseVoice(id); }
    void saveSpeed(double speed) override { m_settings.chooseSpeed(speed); }

private:
    void stepAside();

    LiveSettings& m_settings;
    LiveState& m_state;
    PanelWiring& m_panel;
    ConsentPrompt m_consent;
    ConnectPillController m_pill;
    platform::Observation m_ownReading;
    platform::Lifetime m_comingGlow;
};
