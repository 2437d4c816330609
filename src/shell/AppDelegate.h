#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "foundation/Hotkey.h"
#include "foundation/Prefs.h"
#include "panel/window/OverlayPanel.h"
#include "platform/tasks/MainLoop.h"
#include "platform/tasks/Notifications.h"
#include "shell/GlowDriver.h"
#include "shell/ReadingFlow.h"
#include "shell/StartArguments.h"
#include "shell/status/AccessibilityAlert.h"
#include "shell/status/StatusItem.h"

// The running program: owns the live settings, the panel, the reading and the status item, and turns what the user does
// into calls. Main thread only.
class AppDelegate {
public:
    AppDelegate();
    ~AppDelegate();

    // Starts everything and does what the program was started for.
    void launch(const StartArguments& arguments);

    // What a start asks for, of this program or of a later one that handed over.
    void begin(const StartArguments& arguments);

    [[noreturn]] void quit();

private:
    // Changes a setting: the only way to do so.
    void push(const Prefs& next);
    template <typename Value> void push(Value Prefs::*field, const Value& value);
    void save();
    Prefs readingPrefs() const;
    void seedLanguages();

    void connectPanel();
    void connectHome();
    void showHome();
    void closeReading();
    void refreshHome();
    std::optional<QRectF> savedFrame(OverlayPanel::Mode mode) const;
    void rememberFrame(OverlayPanel::Mode mode, const QRectF& frame);

    void chooseVoice(const QString& id);
    void chooseSpeed(double speed);
    void useForThisRun(const std::optional<QString>& voice, const std::optional<double>& speed);
    void changeTextSize(double step);

    void refreshStatusItem();
    std::vector<MenuItem> menuItems();

    void installShortcut();
    void replaceClaimedShortcut();
    void grantAccessibility();
    void accessibilityChanged();
    void trustReturned();

    void refreshGlow();
    void installEngine();

    Prefs m_prefs;
    std::optional<LanguagePref> m_runVoice;     // for this run only, like the speed
    std::optional<double> m_runSpeed;

    OverlayPanel m_panel;
    ReadingFlow m_reading;
    GlowDriver m_glow;
    AccessibilityAlert m_alert;
    Hotkey m_hotkey;
    bool m_shortcutWorks = false;
    std::optional<QString> m_shortcutNote;     // why the read shortcut is not what the user set
    StatusItem m_statusItem;     // its menu tells of all the above

    std::unique_ptr<platform::RepeatingTimer> m_trustTimer;
    std::unique_ptr<platform::RepeatingTimer> m_frameTimer;
    std::vector<platform::Observation> m_observations;
};
