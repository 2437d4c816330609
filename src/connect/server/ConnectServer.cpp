/*
 * Runs the server from start to stop and keeps the list of its connections. A new peer is checked
 * for its user and for room, then wired so that its messages go to `dispatch`; it stays in `m_all`
 * until its socket is closed, which is later than when it begins to close. Notifications from the
 * store end the sessions whose grant is revoked, or all of them when the feature is switched off.
 * The discovery file exists to lead clients to the socket, so it is written only once the server
 * listens.
 */
#include "connect/server/ConnectServer.h"

#include <algorithm>
#include <cerrno>

#include <unistd.h>

#include <QDir>
#include <QFileInfo>
#include <QJsonDocument>

#include "BuildConfig.h"
#include "connect/server/HotkeyTrigger.h"
#include "foundation/Log.h"
#include "platform/system/Bundle.h"

using Phase = ConnectConnection::Phase;

ConnectServer& ConnectServer::shared()
{
    // Never destroyed, so its destructor does not run at exit: discovery is removed and the store
    // saved only if `stop()` is called.
    static ConnectServer& one = *new ConnectServer(ConnectPaths::dir(), ConnectStore::shared());
    return one;
}

ConnectServer::ConnectServer(const QString& dir, ConnectStore& store)
    : dir(QDir::cleanPath(dir))
    , store(store)
{
}

ConnectServer::~ConnectServer()
{
    stop();
}

std::optional<ConnectPathError> ConnectServer::start()
{
    platform::expectMainThread();
    if (isRunning())
        return std::nullopt;
    if (const auto error = listen())
        return error;
    if (const auto error = writeDiscovery()) {
        // Without its listener the server counts as not running, so a later `start()` tries
        // everything again.
        m_listener.reset();
        return error;
    }
    // Set up only after both steps that can fail, and only for this server's own store.
    m_observations = {
        platform::observe(
            ConnectStore::kDidRevoke, [this] { grantRevoked(); }, &store),
        platform::observe(
            ConnectStore::kDidDisable, [this] { switchedOff(); }, &store),
    };
    if (debugTriggerEnabled())
        m_trigger = std::make_unique<HotkeyTrigger>(dir, [this](pid_t pid) {
            // Looked up at each press, so the routing may be set or replaced after the start.
            if (hotkey)
                hotkey->debugPress(pid);
        });
    Log::connect("listening socket=" + m_socketPath + (debugAutogrant() ? " autogrant" : "")
        + (debugTriggerEnabled() ? " debug-trigger" : ""));
    return std::nullopt;
}

void ConnectServer::stop()
{
    if (!isRunning())
        return;
    // First of all, so that no new peer arrives while the others are being closed. From here on
    // `isRunning()` is false, and a second `stop()` returns at once.
    m_listener.reset();
    // Goes over a copy, because a finished connection erases itself from `m_all`. The copy also
    // keeps each connection alive through both calls.
    for (const auto& [id, connection] : std::map(m_all)) {
        connection->close();
        // Does not wait for the second that `close()` would grant to what is still queued.
        connection->finish();
    }
    m_trigger.reset();
    m_observations.clear();
    removeOwnDiscovery();
    store.saveIfBehind();
    Log::connect("stopped");
}

std::optional<ConnectPathError> ConnectServer::listen()
{
    const QString path = ConnectPaths::socketPath(dir);
    // The two differ when the path was too long and the socket went to the fallback folder; then
    // both have to be private.
    for (const QString& folder : { dir, QFileInfo(path).path() })
        if (const auto error = ConnectPaths::ensureDirectory(folder))
            return error;
    // Asked before listening, so that a second instance gives way to the first and leaves its
    // discovery file alone.
    if (platform::LocalListener::isListening(path)) {
        Log::connect("another Quorvane is already listening at socket=" + path + "; not starting");
        return ConnectPathError { "connect (already listening)", EADDRINUSE };
    }
    auto listener = platform::LocalListener::listen(path, [this](auto stream) { accept(std::move(stream)); });
    if (const auto* error = std::get_if<ConnectPathError>(&listener))
        return *error;
    // The members change only on success; a failed attempt leaves the server as it was.
    m_listener = std::move(std::get<0>(listener));
    m_socketPath = path;
    return std::nullopt;
}

QString ConnectServer::discoveryURL() const
{
    return dir + '/' + ConnectPaths::kDiscoveryFileName;
}

ConnectMessage ConnectServer::description()
{
    return { { "name", "Quorvane" }, { "version", platform::bundle::version() }, { "bundleId", kBundleID } };
}

std::optional<ConnectPathError> ConnectServer::writeDiscovery() const
{
    // The process id is also what `removeOwnDiscovery` goes by later.
    const QJsonObject discovery { { "protocol", ConnectLimits::kProtocolName },
        { "versions", jsonArray(ConnectLimits::kVersions) }, { "socket", m_socketPath }, { "pid", getpid() },
        { "server", description() }, { "startedAt", QDateTime::currentDateTimeUtc().toString(Qt::ISODate) } };
    return ConnectPaths::writeAtomically(QJsonDocument(discovery).toJson(), discoveryURL());
}

void ConnectServer::removeOwnDiscovery() const
{
    QFile file(discoveryURL());
    // Another instance may have replaced the file since. One with a different process id, or that
    // cannot be parsed, stays where it is.
    if (file.open(QIODevice::ReadOnly) && QJsonDocument::fromJson(file.readAll())["pid"] == getpid())
        file.remove();
}

ConnectServer::Connections ConnectServer::connections() const
{
    // Holds shared pointers of its own, so callers can close connections while they go through it.
    // Ids only grow and the map is sorted by them, so the oldest comes first.
    Connections open;
    for (const auto& [id, connection] : m_all)
        if (connection->isOpen())
            open.push_back(connection);
    return open;
}

void ConnectServer::accept(std::unique_ptr<platform::LocalStream> stream)
{
    // Comes before `makeRoom`, so that a peer of another user cannot push out a client that is
    // still waiting.
    if (!stream->peerIsOurUser())
        return Log::connect("rejected a peer with a foreign uid");
    if (!makeRoom())
        return Log::connect("rejected a peer: too many connections");

    // Both are read before the stream is moved into the connection.
    const std::optional<pid_t> pid = stream->peerPid();
    const std::optional<ConnectCodeInfo> code = resolveCode(stream->descriptor(), pid);
    const auto connection = std::make_shared<ConnectConnection>(m_nextConnectionId++, std::move(stream));
    connection->codeInfo = code;
    connection->onMessage = [this](
                                auto& from, const auto& type, const auto& message) { dispatch(from, type, message); };
    connection->onGone = [this](ConnectConnection& gone) { connectionGone(gone); };
    // This drops the server's own reference. Until then a closing connection still takes up one of
    // the places that `makeRoom` counts.
    connection->onFinished = [this](ConnectConnection& finished) { m_all.erase(finished.id); };
    m_all[connection->id] = connection;
    connection->log("accepted peerPid=" + (pid ? QString::number(*pid) : "unknown"));
}

// Those that never say hello must neither use up the descriptors nor keep out those that do.
bool ConnectServer::makeRoom()
{
    Connections silent = connections();
    std::erase_if(silent, [](const auto& connection) { return connection->phase != Phase::AwaitingHello; });
    // With 32 already silent, a 33rd peer closes the first in the list, which has waited longest.
    // Just one is closed for each new peer.
    if (silent.size() >= kMaxAwaitingHello)
        silent.front()->closeFatal({ "protocolError", "The first message must be hello." });
    // Counts the closing ones too, the one from just above included: at 255 entries the peer is
    // let in, at 256 it is refused.
    return m_all.size() < kMaxConnections;
}

void ConnectServer::connectionGone(ConnectConnection& connection)
{
    withdrawQuestion(connection);
    if (sink)
        sink->connectionWillClose(connection);
    if (hotkey)
        hotkey->connectionClosed(connection);
}

void ConnectServer::grantRevoked()
{
    // The notification itself brings no grant, so the store is asked for the latest one.
    const GrantRecord grant = store.lastRevoked();
    for (const auto& connection : connections())
        if (connection->phase == Phase::Ready && connection->clientId == grant.clientId
            && connection->identity->string == grant.identity)
            expel(*connection, ConnectError::revoked());
}

void ConnectServer::switchedOff()
{
    // Ready clients are expelled and open questions are answered with a refusal. Clients that have
    // not said hello yet are left alone.
    for (const auto& connection : connections()) {
        if (connection->phase == Phase::Ready)
            expel(*connection, ConnectError::unauthorized("disabled", "Quorvane no longer allows other apps."));
        else if (connection->isConsentPending() && connection->isOpen())
            resolveConsent(*connection, "disabled");
    }
}

void ConnectServer::expel(ConnectConnection& connection, const ConnectError& why)
{
    // The session ends before the connection closes, so the sink learns the reason "revoked" first
    // and hears that the connection is closing only afterwards. Switching the feature off gives
    // the same reason.
    if (sink)
        sink->endSession(connection, "revoked", std::nullopt);
    connection.closeFatal(why);
}

bool ConnectServer::debugTriggerEnabled() const
{
    // A release build decides this at compile time: neither the override nor the environment can
    // turn it on.
    if constexpr (build::kIsRelease)
        return false;
    else
        return debugTriggerOverride.value_or(kTestHome || qgetenv("QUORVANE_CONNECT_DEBUG") == "1");
}

bool ConnectServer::debugAutogrant() const
{
    if constexpr (build::kIsRelease)
        return false;
    else
        return autograntOverride.value_or(qgetenv("QUORVANE_CONNECT_AUTOGRANT") == "1");
}
