#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "connect/sessions/ConnectRouter.h"
#include "connect_ui/pill/ConnectPillModel.h"
#include "platform/tasks/Lifetime.h"
#include "platform/tasks/MainLoop.h"
#include "platform/tasks/Notifications.h"

// The pill's window, as the controller sees it.
class ConnectPillDisplay {
public:
    virtual ~ConnectPillDisplay() = default;

    virtual void show(const ConnectPillModel& model) = 0;
    virtual void update(const ConnectPillModel& model) = 0;
    virtual void hide() = 0;
};

// Follows the session that the router started last, and decides when the pill is shown. Its controls act on that session
// only, and only while it is live. Main thread only.
class ConnectPillController {
public:
    static constexpr double hideDelay = 1.0;     // seconds after the end

    ConnectPillController();

    std::function<bool()> isEnabled;
    std::function<std::shared_ptr<ConnectPillDisplay>()> makeDisplay;     // called when it is first needed
    std::function<platform::Timer(double seconds, platform::Task)> schedule = platform::after;
    std::function<std::vector<VoiceOption>(const LanguagePref&, bool onlyLanguage)> voiceOptions;

    // The router outlives the controller.
    void attach(ConnectRouter& router);
    void settingsChanged();

    void playPause();
    void previous();
    void next();
    void setRate(double rate);
    void setVoice(const QString& id);
    void stop();
    std::optional<ConnectVoiceChoices> voiceChoices() const;

    const std::optional<ConnectPillModel>& model() const { return m_model; }
    bool isShown() const { return m_isShown; }

private:
    void track(ConnectSessionController& session);
    void sessionChanged(ConnectSessionController& session);
    void hideNow();
    ConnectRouter::Session liveSession() const;

    ConnectRouter* m_router = nullptr;
    std::weak_ptr<ConnectSessionController> m_session;
    std::optional<ConnectPillModel> m_model;
    bool m_isShown = false;
    std::shared_ptr<ConnectPillDisplay> m_display;
    platform::Timer m_hideTimer;
    platform::Observation m_settingsObservation;
    platform::Lifetime m_lifetime;
};
