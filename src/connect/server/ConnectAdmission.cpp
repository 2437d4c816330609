// From a client's hello to its welcome or its denial.
#include "connect/server/ConnectServer.h"

#include <algorithm>
#include <utility>

#include <QUuid>

#include "connect/programs/ConnectCatalog.h"
#include "connect/protocol/Hello.h"
#include "foundation/Log.h"
#include "foundation/Stopwatch.h"

namespace {

const std::optional<QString> kGranted;     // an answer that gives no reason to refuse

QString shortId()
{
    // The first 12 of 32 hex digits. In a random UUID the fixed version digit is the 13th, so
    // these are all random.
    return QUuid::createUuid().toString(QUuid::Id128).first(12);
}

}

void ConnectServer::handleHello(ConnectConnection& connection, const ConnectMessage& message)
{
    const auto parsed = Hello::parse(message);
    if (const auto* error = std::get_if<ConnectError>(&parsed))
        return connection.closeFatal(*error);
    const auto& hello = std::get<Hello>(parsed);
    // Filled in before admit(), because the grant check, the question and the welcome read these
    // from the connection.
    connection.clientId = hello.clientId;
    connection.clientName = hello.clientName;
    connection.clientInstance = hello.instance;
    connection.capabilities = hello.capabilities;
    // Ties the id that the client claims to what is known of its code. Later steps dereference the
    // identity, so it must be set before them.
    connection.identity = ConnectIdentity::make(connection.codeInfo, hello.clientId);
    connection.log(hello.summary(connection.identity->string));

    // Before any denial: the press that woke this client must learn how it ends.
    if (hello.wakeRequestId && hotkey)
        hotkey->helloWakeRequestId(connection, *hello.wakeRequestId);
    admit(connection, hello);
}

// Decides in a fixed order: the main switch, then the token, then whether the user may be asked.
// Being switched off thus beats even a valid token. An unknown token counts as none.
void ConnectServer::admit(ConnectConnection& connection, const Hello& hello)
{
    if (!store.settings().enabled)
        return deny(connection, shortId(), "disabled");
    if (const auto grant = hello.token ? store.grantForToken(*hello.token) : std::nullopt) {
        // Both must match, so a token copied to another program does not admit it. Such a client
        // goes on below as if it had sent none.
        if (grant->clientId == hello.clientId && grant->identity == connection.identity->string) {
            store.touch(grant->id, hello.clientName, hello.instance);
            return welcome(connection);
        }
        connection.log("token bound to another client or identity; treated as no token");
    } else if (hello.token && store.isRecentlyRevoked(*hello.token)) {
        // Ends the connection with an error that names the revocation, instead of asking the user
        // again.
        return connection.closeFatal(ConnectError::revoked());
    }
    if (hello.quiet)
        return deny(connection, shortId(), "quiet");
    beginConsent(connection);
}

// Each way through here sends an answer: a denial if there is no room, else "consentPending"
// followed later by the outcome. A pre-approved client skips both limits.
void ConnectServer::beginConsent(ConnectConnection& connection)
{
    const QString requestId = shortId();
    // This uses the pre-approval up, so it is called once and the result is kept.
    const bool isPreapproved = takePreapproval(connection);
    if (!isPreapproved) {
        const bool hasRoom = debugAutogrant() || hasRoomForQuestion(connection);
        // Without room the store is not asked at all. debugAutogrant() lifts the room check but
        // not this one.
        if (!hasRoom || !store.allowConsentRequest(connection.identity->string))
            return deny(connection, requestId, "rateLimited");
    }
    openQuestion(connection, requestId, isPreapproved ? "pre-approved by Connect in Settings" : "pending");
    // The answer is posted, not called, so an automatic grant takes the same path as the user's:
    // it comes on a later turn and finds the question open.
    if (isPreapproved || debugAutogrant())
        platform::onMain([answer = answerFor(connection)] { answer(kGranted); });
    else
        askUser(connection);
}

void ConnectServer::preapprove(const ConnectCatalogEntry& entry, int seconds)
{
    if (!entry.signerTeamId)
        return;
    // There is one pre-approval at a time; a new one replaces the old. An entry without a team id
    // leaves the old one as it is.
    preapproval = { { entry.clientIds.begin(), entry.clientIds.end() }, *entry.signerTeamId, entry.bundleId,
        now().addSecs(seconds) };
    Log::connect(QString("pre-approved %1 for %2s").arg(entry.id).arg(seconds));
}

bool ConnectServer::takePreapproval(const ConnectConnection& connection)
{
    if (!preapproval)
        return false;
    const bool admits = preapproval->admits(connection.clientId, connection.codeInfo, now());
    // Good for one admission. A client that does not match leaves it in place for the right one,
    // unless its time is up.
    if (admits || preapproval->expires <= now())
        preapproval.reset();
    return admits;
}

bool ConnectServer::hasRoomForQuestion(const ConnectConnection& connection) const
{
    // Works on its own list, so erasing touches no connection of the server. The asking connection
    // is not counted, as its phase changes only in openQuestion().
    Connections pending = connections();
    std::erase_if(pending, [](const auto& other) { return !other->isConsentPending(); });
    // Peers whose process is unknown compare equal and so share one allowance.
    const auto fromPeer = std::ranges::count(pending, connection.peerPid(), &ConnectConnection::peerPid);
    if (fromPeer < maxPendingConsentPerPeer && std::ssize(pending) < maxPendingConsentTotal)
        return true;
    connection.log(
        QString("consent not asked: %1 pending from this process, %2 in all").arg(fromPeer).arg(pending.size()));
    return false;
}

void ConnectServer::openQuestion(ConnectConnection& connection, const QString& requestId, const QString& how)
{
    // Must come before any answer: resolveConsent() is reached only while the connection is
    // pending.
    connection.phase = ConnectConnection::Phase::ConsentPending;
    connection.consentRequestId = requestId;
    connection.send(
        { { "type", "consentPending" }, { "requestId", requestId }, { "timeoutSeconds", consentTimeoutSeconds } });
    connection.log("consent " + how + " request=" + requestId);
    if (hotkey)
        hotkey->connectionConsentPending(connection);
}

void ConnectServer::askUser(ConnectConnection& connection)
{
    // The prompt gives up by itself. The server waits a little longer, in case the prompt never answers.
    constexpr double kGrace = 2;
    // A refusal this close to the end is taken for the prompt's own timeout. With 120 seconds, one
    // after 119.6 is "timeout" and one after 40 is "user".
    constexpr double kSlack = 0.5;
    const int seconds = consentTimeoutSeconds;
    const auto answer = answerFor(connection);
    // Set before the check for a prompt, so that without one the request still ends, after 122
    // seconds if the timeout is 120.
    platform::onMainAfter(seconds + kGrace, [answer] { answer("timeout"); });
    if (!consentUI)
        return;
    const ConsentRequest request { connection.consentRequestId, connection.clientName, connection.clientId,
        *connection.identity, seconds };
    // The stopwatch starts as the callback is built, just before the prompt is asked. The handle
    // is kept so that the question can be withdrawn.
    connection.consentHandle = consentUI->ask(request, [answer, seconds, asked = Stopwatch()](bool allowed) {
        answer(allowed ? kGranted : asked.seconds() >= seconds - kSlack ? "timeout" : "user");
    });
}

// A connection is asked about once. The first answer counts; later ones find it admitted or closed.
std::function<void(const std::optional<QString>&)> ConnectServer::answerFor(ConnectConnection& connection)
{
    // Holds the connection weakly, so a waiting timer does not keep a closed one in memory.
    return m_lifetime.guard([this, weak = connection.weak_from_this()](const std::optional<QString>& refusal) {
        if (const auto asked = weak.lock(); asked && asked->isOpen() && asked->isConsentPending())
            resolveConsent(*asked, refusal);
    });
}

void ConnectServer::resolveConsent(ConnectConnection& connection, const std::optional<QString>& refusal)
{
    if (refusal) {
        // The refusal may come from the server's timer while the prompt is still up, so the prompt
        // is taken down first.
        withdrawQuestion(connection);
        return deny(connection, connection.consentRequestId, *refusal);
    }
    connection.consentHandle.reset();
    const QString& identity = connection.identity->string;
    // The grant is bound to the client id and identity that admit() compares when the token comes
    // back.
    const QString token =
        store.mintGrant(connection.clientId, identity, connection.clientName, connection.clientInstance);
    connection.log("consent granted identity=" + identity);
    // Goes out before the welcome, so a client has its token by the time it may start.
    connection.send({ { "type", "consentGranted" }, { "requestId", connection.consentRequestId }, { "token", token } });
    welcome(connection);
}

void ConnectServer::withdrawQuestion(ConnectConnection& connection)
{
    // Emptied before the call, so the same handle cannot be withdrawn twice.
    if (const auto handle = std::exchange(connection.consentHandle, nullptr))
        handle->withdraw();
}

void ConnectServer::welcome(ConnectConnection& connection)
{
    using namespace ConnectLimits;
    const QJsonObject limits { { "maxFrameBytes", kMaxFrameBytes }, { "maxTextBytes", kMaxTextBytes },
        { "rate", QJsonObject { { "min", kMinRate }, { "max", kMaxRate } } } };
    const QJsonObject grant { { "clientId", connection.clientId }, { "identity", connection.identity->string } };
    // Set before anyone is told, so that sink and hotkey find the connection ready.
    connection.phase = ConnectConnection::Phase::Ready;
    connection.send({ { "type", "welcome" }, { "version", kVersions.front() }, { "server", description() },
        { "capabilities", jsonArray(kServerCapabilities) }, { "limits", limits }, { "grant", grant } });
    connection.log("welcome identity=" + connection.identity->string);
    if (sink)
        sink->connectionDidBecomeReady(connection);
    if (hotkey)
        hotkey->connectionReady(connection);
}

// Ends an admission without a grant. The id is that of the open question or, if none was opened, a
// fresh one. The message must go before close(), since a closing connection sends nothing more.
void ConnectServer::deny(ConnectConnection& connection, const QString& requestId, const QString& reason)
{
    connection.log("consent denied reason=" + reason);
    connection.send({ { "type", "consentDenied" }, { "requestId", requestId }, { "reason", reason } });
    if (hotkey)
        hotkey->connectionConsentDenied(connection);
    connection.close();
}
