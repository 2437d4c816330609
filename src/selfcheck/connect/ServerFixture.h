#pragma once

#include <list>

#include "connect/server/ConnectServer.h"
#include "selfcheck/connect/ConnectChecks.h"
#include "selfcheck/connect/RawTestClient.h"

// The checks of the server, its transport and its store.
namespace ConnectTestsA {

using namespace ConnectChecks;

// Answers on a later turn, also when the question was withdrawn meanwhile.
struct FakeConsentUI final : ConnectConsentUI {
    enum class Mode { Allow, Deny, Never, TimeoutNow };

    Mode mode = Mode::Never;
    std::vector<ConsentRequest> requests;
    std::function<void(bool)> lastCompletion;
    int withdrawn = 0;

    std::shared_ptr<ConsentHandle> ask(const ConsentRequest& request, std::function<void(bool)> completion) override;
};

struct FakeSink final : ConnectMessageSink {
    using Ended = std::pair<int, QString>;     // the connection, and the reason

    Messages received;
    std::vector<int> ready;
    std::vector<int> willClose;
    std::vector<Ended> ended;

    void didReceive(ConnectConnection&, const QString&, const ConnectMessage& message) override
    {
        received.push_back(message);
    }
    void connectionDidBecomeReady(ConnectConnection& connection) override { ready.push_back(connection.id); }
    void connectionWillClose(ConnectConnection& connection) override { willClose.push_back(connection.id); }
    void endSession(ConnectConnection& owner, const QString& reason, const std::optional<QString>&) override
    {
        ended.emplace_back(owner.id, reason);
    }
};

struct FixtureOptions {
    QString dir {};     // empty: a new one
    bool start = true;     // a start that fails is a failed check
    bool sink = true;
    bool debugTrigger = false;
};

// A real server and store in a folder of their own, which ends with them.
class Fixture {
public:
    struct Admitted {
        RawTestClient& client;
        QString token;
        ConnectMessage welcome;
    };

    explicit Fixture(const FixtureOptions& options = {});
    ~Fixture();

    const QString dir;
    FakeConsentUI ui;
    FakeSink sink;
    FakeHotkey hot;
    ConnectStore store;
    ConnectServer server;

    // A new client; one that has sent this as its first message.
    RawTestClient& client();
    RawTestClient& client(const ConnectMessage& first);

    // Takes a new client through consent, whatever the prompt's mode. Anything but a welcome is a failed check.
    Admitted handshake(const QString& clientId);

    void setEnabled(bool enabled);

    static ConnectMessage hello(
        const QString& clientId, const ConnectMessage& more = {}, const QString& name = "Test App");
    static QString expectedIdentity(const QString& clientId) { return "unverified:" + clientId; }

private:
    std::list<RawTestClient> m_clients;
};

bool waitFor(const std::function<bool()>& condition);

// That the client gets this fatal error and nothing else, and is then cut off.
void expectFatal(RawTestClient& client, const QString& code, const QString& name, const ConnectMessage& more = {});

}
