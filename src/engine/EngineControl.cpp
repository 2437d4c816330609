/*
 * Puts requests to the engine over HTTP or over its local socket, and gives the caller the same
 * kind of reply for both. On the socket a request is one line of JSON and the answer another, with
 * a code and a body. Status 0 means that no usable answer came. The check for a frozen engine uses
 * the socket in either case.
 */
#include "engine/EngineControl.h"

#include <cmath>

#include <QJsonDocument>
#include <QJsonObject>

#include "engine/TTSClient.h"
#include "foundation/AppPaths.h"
#include "foundation/Log.h"
#include "platform/system/LocalConnection.h"
#include "platform/system/Processes.h"

namespace EngineControl {

namespace {

constexpr int kFrozenAfter = 5;     // seconds
constexpr int kAttemptsPerSecond = 20;

// The line break ends the request. Compact JSON has none of its own, as those inside strings are
// escaped.
QByteArray line(const QByteArray& method, const QString& path, const QByteArray& json)
{
    QJsonObject request { { "method", QString(method) }, { "path", path } };
    if (!json.isEmpty())
        request["body"] = QJsonDocument::fromJson(json).object();
    return QJsonDocument(request).toJson(QJsonDocument::Compact) + '\n';
}

platform::HttpReply askAtSocket(const QByteArray& request, double seconds)
{
    std::optional<platform::LocalConnection> engine = platform::LocalConnection::open(kSocketPath);
    if (!engine)
        return { 0, {}, "the engine does not run" };
    // Rounded up, so that half a second becomes 1 and not 0.
    engine->setTimeout(int(std::ceil(seconds)));
    const std::optional<QByteArray> reply = engine->send(request) ? engine->receiveLine() : std::nullopt;
    const QJsonObject answer = QJsonDocument::fromJson(reply.value_or(QByteArray())).object();
    // Catches a failed send, a missing reply and one that is not JSON alike, since each leaves an
    // empty object.
    if (!answer["code"].isDouble())
        return { 0, {}, "the engine does not answer" };
    return { answer["code"].toInt(), QJsonDocument(answer["body"].toObject()).toJson(QJsonDocument::Compact), {} };
}

// A frozen engine accepts nobody, so that its socket turns everyone away once enough are waiting.
bool showsLife()
{
    auto engine = platform::LocalConnection::open(kSocketPath, kFrozenAfter * kAttemptsPerSecond);
    // A connection that opens but cannot send counts as life. No connection, or silence after the
    // request, does not.
    return engine && (!engine->send(line("GET", "/settings", {})) || engine->stirs(kFrozenAfter));
}

}

platform::HttpReply ask(const QByteArray& method, const QString& path, const QByteArray& json, double seconds)
{
    return platform::isPortOfThisUser(kEnginePort) ? platform::httpAndWait(method, kEngineHTTP + path, json, seconds)
                                                   : askAtSocket(line(method, path, json), seconds);
}

bool endIfFrozen()
{
    const std::optional<pid_t> engine = TTSClient::enginePid();
    // The pid is asked for again because the probe can take seconds: an engine that has ended or
    // been replaced meanwhile must not be killed for the old one's silence.
    if (!engine || showsLife() || TTSClient::enginePid() != engine)
        return false;
    Log::write(QString("engine: pid %1 no longer answers — replacing it").arg(*engine));
    platform::killProcess(*engine);
    return true;
}

}
