#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "connect/server/ConnectConnection.h"
#include "connect/server/ConnectStore.h"
#include "platform/tasks/Lifetime.h"
#include "platform/tasks/Notifications.h"

struct ConnectCatalogEntry;
struct Hello;
class HotkeyTrigger;

// The door for other applications of the user: listens, admits by a token or by asking the user, and hands what admitted
// clients say to the sink. Nothing reaches the sink before that. Main thread only.
class ConnectServer {
public:
    using Connections = std::vector<std::shared_ptr<ConnectConnection>>;

    static constexpr int kDefaultMaxPendingConsentPerPeer = 1;
    static constexpr size_t kMaxAwaitingHello = 32;     // one more, and the one that has waited longest is closed
    static constexpr size_t kMaxConnections = 256;

    static ConnectServer& shared();

    ConnectServer(const QString& dir, ConnectStore& store);
    ~ConnectServer();

    const QString dir;
    ConnectStore& store;

    ConnectMessageSink* sink = nullptr;
    ConnectConsentUI* consentUI = nullptr;     // without one a stranger waits, and is then denied
    HotkeyRouting* hotkey = nullptr;
    ConnectReadingHost* host = nullptr;     // knows the default voice

    int consentTimeoutSeconds = ConnectLimits::kConsentTimeoutSeconds;
    int maxPendingConsentPerPeer = kDefaultMaxPendingConsentPerPeer;
    int maxPendingConsentTotal = 8;
    std::optional<bool> autograntOverride;
    std::optional<bool> debugTriggerOverride;
    std::function<std::optional<ConnectCodeInfo>(int descriptor, std::optional<pid_t> peerPid)> resolveCode =
        ConnectIdentity::resolveCode;
    std::function<QDateTime()> now = [] { return QDateTime::currentDateTimeUtc(); };     // clock of the pre-approval
    std::optional<ConnectPreapproval> preapproval;

    [[nodiscard]] std::optional<ConnectPathError> start();
    void stop();

    bool isRunning() const { return m_listener != nullptr; }
    const QString& socketPath() const { return m_socketPath; }
    QString discoveryURL() const;

    // The open ones, by id.
    Connections connections() const;

    // Lets the application's next hello in without a question, if it proves who it is.
    void preapprove(const ConnectCatalogEntry& entry, int seconds = ConnectLimits::kConsentTimeoutSeconds);

    // Switches for developers; a release build has neither.
    bool debugTriggerEnabled() const;
    bool debugAutogrant() const;

private:
    // ConnectServer.cpp
    std::optional<ConnectPathError> listen();
    std::optional<ConnectPathError> writeDiscovery() const;
    void removeOwnDiscovery() const;
    static ConnectMessage description();
    void accept(std::unique_ptr<platform::LocalStream> stream);
    bool makeRoom();
    void connectionGone(ConnectConnection& connection);
    void grantRevoked();
    void switchedOff();
    void expel(ConnectConnection& connection, const ConnectError& why);

    // ConnectDispatch.cpp
    void dispatch(ConnectConnection& connection, const QString& type, const ConnectMessage& message);
    void serve(ConnectConnection& connection, const QString& type, const ConnectMessage& message);
    void hotkeyAnswer(ConnectConnection& connection, bool accepted, const ConnectMessage& message);
    ConnectMessage voiceList() const;

    // ConnectAdmission.cpp
    void handleHello(ConnectConnection& connection, const ConnectMessage& message);
    void admit(ConnectConnection& connection, const Hello& hello);
    void beginConsent(ConnectConnection& connection);
    bool takePreapproval(const ConnectConnection& connection);
    bool hasRoomForQuestion(const ConnectConnection& connection) const;
    void openQuestion(ConnectConnection& connection, const QString& requestId, const QString& how);
    void askUser(ConnectConnection& connection);
    std::function<void(const std::optional<QString>& refusal)> answerFor(ConnectConnection& connection);
    void resolveConsent(ConnectConnection& connection, const std::optional<QString>& refusal);
    void withdrawQuestion(ConnectConnection& connection);
    void welcome(ConnectConnection& connection);
    void deny(ConnectConnection& connection, const QString& requestId, const QString& reason);

    QString m_socketPath;
    std::unique_ptr<platform::LocalListener> m_listener;
    std::map<int, std::shared_ptr<ConnectConnection>> m_all;     // also those that are closing
    int m_nextConnectionId = 1;
    std::unique_ptr<HotkeyTrigger> m_trigger;
    platform::Observations m_observations;
    platform::Lifetime m_lifetime;
};
