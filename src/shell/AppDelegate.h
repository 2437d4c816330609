#pragma once

#include "shell/StartArguments.h"
#include "shell/UIDriver.h"
#include "shell/panel/GlowDriver.h"
#include "shell/panel/PanelWiring.h"
#include "shell/panel/ReadShortcut.h"
#include "shell/services/ConnectHost.h"
#include "shell/services/DictationWiring.h"
#include "shell/services/EngineSync.h"
#include "shell/state/InterfaceLanguage.h"
#include "shell/state/LiveSettings.h"
#include "shell/state/LiveState.h"
#include "shell/state/Permissions.h"
#include "shell/status/StatusWiring.h"
#include "shell/windows/SettingsWiring.h"
#include "shell/windows/TermsGate.h"
#include "shell/windows/UpdateWiring.h"
#include "shell/windows/WelcomeWiring.h"

// The running program: owns its parts, introduces them to each other and starts them in order. Making a part shows
// nothing and takes no key; starting it does. Main thread only.
class AppDelegate {
public:
    AppDelegate();

    // Once the terms are accepted, starts everything and does what the program was started for.
    void launch(const StartArguments& arguments);

    // What a later start, which handed over to this program, asks for.
    void begin(const StartArguments& arguments);

    [[noreturn]] void quit();

private:
    void connectParts();
    void startUIDriver();
    void continueLaunching();
    void seedLanguages();
    bool obey(const StartArguments& arguments);     // false when they ask for nothing
    void greet();
    void fetchWhatIsMissing();

    LiveSettings m_settings;
    LiveState m_state;
    InterfaceLanguage m_language { m_settings };     // before anything that shows a text
    platform::Observation m_appearance;
    StartArguments m_start;     // waits while the terms are shown

    Permissions m_permissions { m_state };
    PanelWiring m_panel { m_settings, m_state };
    UpdateWiring m_updates { m_state };
    GlowDriver m_glow { m_settings, m_state };
    ConnectHost m_connect { m_settings, m_state, m_panel };
    ReadShortcut m_shortcut { m_settings, m_state };
    DictationWiring m_dictation { m_settings, m_state, m_panel };
    StatusWiring m_status { m_settings, m_state };
    EngineSync m_engineSync { m_settings };
    SettingsWiring m_settingsWindow { m_settings, m_state };
    TermsGate m_terms { m_settings };
    WelcomeWiring m_welcome { m_settings, m_state };
    std::unique_ptr<UIDriver> m_uiDriver;
};
