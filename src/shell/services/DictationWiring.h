#pragma once

#include <functional>
#include <memory>

#include <QDateTime>

#include "dictation/DictationController.h"
#include "shell/panel/PanelWiring.h"
#include "shell/state/LiveSettings.h"
#include "shell/state/LiveState.h"

class ConnectSessionController;

// Keeps the voice key working as the settings say, shows in the program's state what dictation does and lacks, and tells
// the user when a take fails.
class DictationWiring {
public:
    DictationWiring(LiveSettings& settings, LiveState& state, PanelWiring& panel);

    // A double tap asks for what the read shortcut does; `read` is the plain read, and needs a turn of its own.
    std::function<void(const platform::Task& read)> onRead;
    std::function<void(float level)> onLevel;
    std::function<bool()> isFailureShown;     // by a window other than the panel

    void start();

    // Downloads the recognition models that the settings ask for, unless they are there.
    void fetchModels();

    DictationController& controller() { return m_controller; }

private:
    void connectTakes();
    void followSettings();
    void arm();
    void rest(bool resting);     // the voice key does nothing while a window records a shortcut
    void takeBegan();
    void takeEnded();
    void takeWithdrawn();
    void holdBackReading();
    void holdBackSession();
    void landed();
    void showWaiting();
    void failed(const QString& message);
    void notify(const QString& message);
    void showPhase();
    void read();
    void cancelRead();
    void downloadChanged();
    void watchClipboard();

    LiveSettings& m_settings;
    LiveState& m_state;
    PanelWiring& m_panel;
    DictationController m_controller;
    bool m_isResting = false;
    bool m_isListening = false;
    bool m_isSettling = false;
    bool m_pausedReading = false;     // for the take that is recorded
    std::weak_ptr<ConnectSessionController> m_pausedSession;     // of a client, likewise
    bool m_wantsReading = false;     // the last double tap did, and no third tap took that back
    QDateTime m_askedToReadAt;
    platform::Lifetime m_unshownTake;
    std::unique_ptr<platform::RepeatingTimer> m_clipboardTimer;     // while a take waits there
    platform::Observations m_observations;
};
