#pragma once

#include <functional>
#include <memory>
#include <set>
#include <vector>

#include "connect/ConnectInterfaces.h"
#include "connect/protocol/ConnectWire.h"
#include "connect/server/SendQueue.h"
#include "platform/system/LocalServer.h"

// One client: turns its bytes into messages and queues what it is sent, however slowly it reads. Always owned by a shared
// pointer; who keeps one beyond a call keeps `weak_from_this()`. Main thread only.
class ConnectConnection : public std::enable_shared_from_this<ConnectConnection> {
public:
    enum class Phase { AwaitingHello, ConsentPending, Ready };

    static constexpr qsizetype kCoalesceBytes = 262'144;     // unsent; above it stale positions are dropped
    static constexpr qsizetype kCloseBytes = 4'194'304;     // unsent; above it the client is given up

    // With a socket, which is read from the next turn of the main loop on.
    ConnectConnection(int id, std::unique_ptr<platform::LocalStream> stream);

    // Without one, for checks: what it is sent ends up in `sentForTests`.
    ConnectConnection(int testId, std::optional<pid_t> peerPid);

    const int id;
    Nanoseconds acceptedAt = 0;
    Nanoseconds lastInboundAt = 0;
    std::optional<ConnectCodeInfo> codeInfo;

    // What the handshake has settled so far.
    Phase phase = Phase::AwaitingHello;
    QString consentRequestId;     // while consent is pending
    std::shared_ptr<ConsentHandle> consentHandle;
    QString clientId;
    QString clientName;     // untrusted
    std::optional<QString> clientInstance;
    std::optional<ConnectIdentity> identity;
    std::set<QString> capabilities;

    std::vector<ConnectMessage> sentForTests;

    std::function<void(ConnectConnection&, const QString& type, const ConnectMessage&)> onMessage;
    std::function<void(ConnectConnection&)> onGone;     // once, when it begins to close
    std::function<void(ConnectConnection&)> onFinished;     // once, when its socket is closed

    // None once that process has ended: its number may be a stranger's by now.
    std::optional<pid_t> peerPid() const;

    bool isOpen() const { return m_life == Life::Open; }
    bool isConsentPending() const { return phase == Phase::ConsentPending; }
    qsizetype unsentBytes() const { return m_queue.bytes(); }
    int droppedEvents() const { return m_droppedEvents; }

    // These never call back: when the client turns out to be lost, `onGone` follows on a later turn.
    void send(const ConnectMessage& message, const std::optional<QString>& coalesceKey = std::nullopt);
    void sendError(const ConnectError& error);

    // What is queued is still delivered, for a second at most.
    void close();
    void closeFatal(ConnectError error);

    // Closes at once; what is queued is lost.
    void finish();

    // Logs a line about this connection.
    void log(const QString& text) const;

private:
    enum class Life { Open, Closing, Closed };

    std::function<void()> whileAlive(void (ConnectConnection::*step)());
    void read();
    void handleLines();
    void handle(const QByteArray& line);
    void giveUpOnSlowClient();
    bool flush();     // false when the client is lost
    void writeMore();
    void stopReading();
    void closeLater();
    void drain();
    void tellGone();

    std::unique_ptr<platform::LocalStream> m_stream;
    const std::optional<pid_t> m_peerPid;
    const std::optional<QByteArray> m_peerStart;     // none without a socket
    Life m_life = Life::Open;
    NDJSONFramer m_framer { ConnectLimits::kMaxFrameBytes };
    QList<QByteArray> m_unhandled;     // lines that wait for a later turn; nothing more is read meanwhile
    SendQueue m_queue;
    int m_droppedEvents = 0;
};
