#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "connect/server/ConnectConnection.h"
#include "connect_ui/shortcut/ConnectWake.h"
#include "connect_ui/shortcut/PendingRequest.h"
#include "platform/tasks/Lifetime.h"

// Offers a press of the read shortcut to the application in front, waking it if need be. A press has exactly one outcome:
// a client reads, the client's reading pauses or goes on, or the press falls back to the ordinary read. Main thread only.
class HotkeyRouter final : public HotkeyRouting {
public:
    using Outcome = PendingRequest::Outcome;
    using Connections = std::vector<std::shared_ptr<ConnectConnection>>;

    static constexpr int answerMs = ConnectLimits::kAnswerMs;
    static constexpr int acceptedMs = ConnectLimits::kAcceptedMs;
    static constexpr int wakeMs = ConnectLimits::kWakeMs;
    static constexpr int lateConsentMs = 3000;     // after that a refusal no longer starts the ordinary read
    static constexpr int connectWakeMs = 15'000;

    static HotkeyRouter& shared();

    // The environment outlives the router.
    explicit HotkeyRouter(HotkeyEnvironment& environment);

    HotkeySessionControl* sessions = nullptr;
    std::function<Connections()> connections;
    std::function<ConnectSettings()> settings;
    std::function<void()> debugFallback;
    std::function<void(const QString&)> log;
    std::function<std::optional<QString>(const QString& bundleId)> catalogWakeTemplate;

    void handlePress(const std::optional<Frontmost>& frontmost, std::function<void()> fallback) override;
    void debugPress(pid_t pid) override;
    void cancelPress();     // nothing is read for it

    // Asks an application to connect. It replaces an earlier such wake, whose end is never told.
    ConnectWake::Start wakeToConnect(const QString& appAt, const QString& bundleId, bool activates,
        const std::optional<ConnectWake::Instance>& instance, std::function<void(ConnectWake::End)> onEnd);

    void readAccepted(ConnectConnection& connection, const QString& requestId) override;
    void readDeclined(ConnectConnection& connection, const QString& requestId, const QString& reason,
        const std::optional<QString>& detail) override;
    bool claimsRead(ConnectConnection& connection, const QString& requestId) override;
    void readOutcome(const QString& requestId, const std::optional<QString>& startedSessionId) override;
    void helloWakeRequestId(ConnectConnection& connection, const QString& requestId) override;
    void connectionConsentPending(ConnectConnection& connection) override;
    void connectionConsentDenied(ConnectConnection& connection) override;
    void connectionReady(ConnectConnection& connection) override;
    void connectionClosed(ConnectConnection& connection) override;

    const std::optional<PendingRequest>& press() const { return m_press; }
    const std::optional<ConnectWake>& connectWake() const { return m_connectWake; }
    const std::deque<Outcome>& history() const { return m_history; }     // the last 64, the oldest first

    static QString newRequestId();

private:
    using Stage = PendingRequest::Stage;

    // HotkeyRouter.cpp
    void route(const ConnectSettings& now);
    bool togglesLiveSession();
    std::deque<int> candidates();
    void askNext(const QString& reasonWithoutOne);
    void ask(ConnectConnection& connection, const QString& requestId);
    void arm(int milliseconds, const QString& reason);
    bool isAsked(const ConnectConnection& connection, const QString& requestId) const;
    void fallBack(const QString& reason) { conclude(Outcome::fellBack(reason)); }
    void conclude(const Outcome& outcome);
    void logPress(const QString& text) const;
    ConnectConnection* find(int connectionId) const;
    bool belongs(const ConnectConnection& connection, const Frontmost& application);
    int millisecondsSince(Nanoseconds time) const;
    QString since(Nanoseconds time) const;

    // HotkeyRouterWakes.cpp
    void wake();
    std::optional<QString> wakeURL(const Frontmost& application, const QString& requestId,
        const std::optional<ConnectWake::Instance>& instance = std::nullopt);
    ConnectWake::Start checkHandler(const QString& url, const Frontmost& application);
    bool pressAwaitsHello(const QString& requestId) const;
    bool pressWoke(const ConnectConnection& connection) const;
    bool connectWakeAwaitsHello(const QString& requestId) const;
    bool endConnectWake(const ConnectConnection& connection, ConnectWake::End end);
    void endConnectWake(ConnectWake::End end);

    HotkeyEnvironment& m_environment;
    std::optional<PendingRequest> m_press;
    std::optional<ConnectWake> m_connectWake;
    int m_presses = 0;
    std::deque<Outcome> m_history;
    platform::Lifetime m_lifetime;
};
