#include "engine/TTSClient.h"

#include <QFile>
#include <QFileInfo>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>

#include "engine/EngineControl.h"
#include "engine/EngineSettings.h"
#include "foundation/AppPaths.h"
#include "foundation/Stopwatch.h"
#include "platform/system/LocalConnection.h"
#include "platform/system/Processes.h"

namespace TTSClient {

namespace {

constexpr int kConnectAttempts = 20;
constexpr int kAttempts = 3;     // an engine that dies may take one more connection
constexpr int kUsualRendering = 2;     // seconds, after which the engine is asked whether it lives
constexpr int kLongestRendering = 120;

QByteArray request(const QString& text, const QString& voice)
{
    const QJsonObject request {
        { "text", text },
        { "voice", voice },
        { "speed", "1.00" },     // the player speeds it up
        { "lang_code", voice.left(1) },
    };
    return QJsonDocument(request).toJson(QJsonDocument::Compact) + '\n';
}

// The file holds what the user reads: it is deleted at once.
std::vector<TimedText> takeWords(const QString& path)
{
    QFile file(path);
    if (path.isEmpty() || !file.open(QIODevice::ReadOnly))
        return {};
    std::vector<TimedText> words;
    for (const QJsonValue word : QJsonDocument::fromJson(file.readAll()).array()) {
        if (word["t"].isString() && word["s"].isDouble() && word["e"].isDouble())
            words.push_back({ word["t"].toString(), word["s"].toDouble(), word["e"].toDouble() });
    }
    file.remove();
    return words;
}

std::variant<Speech, Failure> speech(const QByteArray& reply)
{
    const QJsonObject answer = QJsonDocument::fromJson(reply).object();
    if (answer["status"].toString() == "ok" && answer["audio_file"].isString())
        return Speech { answer["audio_file"].toString(), takeWords(answer["words_file"].toString()) };
    const QString reason = answer["message"].toString("the engine's answer cannot be read");
    return Failure { reason.startsWith("no voice ") ? Failure::Kind::NoSuchVoice : Failure::Kind::Refused, reason };
}

// Starts the engine when it has ended since it was last used.
std::optional<platform::LocalConnection> connect()
{
    if (std::optional<platform::LocalConnection> engine = platform::LocalConnection::open(kSocketPath))
        return engine;
    if (!isInstalled() || !ensureRunning())
        return std::nullopt;
    return platform::LocalConnection::open(kSocketPath, kConnectAttempts);
}

// False when the engine lives but takes too long. One that is frozen is ended, and with it the connection.
bool awaitAnswer(const platform::LocalConnection& engine)
{
    for (const Stopwatch waiting; waiting.seconds() < kLongestRendering; EngineControl::endIfFrozen()) {
        if (engine.stirs(kUsualRendering))
            return true;
    }
    return false;
}

}

std::variant<Speech, Failure> synthesize(const QString& text, const QString& voice, const std::stop_token& stop)
{
    // An engine that closes without a word has died: the one that takes its place gets the text too.
    for (int attempt = 0; attempt < kAttempts && !stop.stop_requested(); ++attempt) {
        std::optional<platform::LocalConnection> engine = connect();
        if (!engine)
            return Failure { Failure::Kind::Unreachable, "the engine does not run" };
        Supervisor::EngineSettings::introduce();
        const std::stop_callback cancel(stop, [&] { engine->hangUp(); });     // the engine stops rendering then
        engine->setTimeout(kUsualRendering);
        if (!engine->send(request(text, voice)))
            continue;
        if (!awaitAnswer(*engine)) {
            if (const std::optional<pid_t> stuck = enginePid())
                platform::killProcess(*stuck);
            return Failure { Failure::Kind::Refused, "the engine took too long" };
        }
        if (const std::optional<QByteArray> reply = engine->receiveLine())
            return speech(*reply);
    }
    return stop.stop_requested() ? Failure { Failure::Kind::Cancelled, {} }
                                 : Failure { Failure::Kind::Refused, "the engine ended while it spoke" };
}

bool isUp()
{
    return platform::LocalConnection::open(kSocketPath).has_value();
}

bool isVoiceReady()
{
    return QFile::exists(kSupportDir + "/.voice-ready") || isSetupComplete();
}

bool isSetupComplete()
{
    return QFile::exists(kSupportDir + "/.engine-ready");
}

bool isInstalled()
{
    const QFileInfo interpreter(kVenvPython);
    // The interpreter is a link to the system's. Once that has a new minor version, it no longer finds the packages.
    const QString python = QFileInfo(interpreter.canonicalFilePath()).fileName();     // "python3.11"
    const QString packages = kSupportDir + "/venv/lib/";
    const bool isOutdated =
        python.startsWith("python3.") && QFile::exists(packages) && !QFile::exists(packages + python);
    return interpreter.isFile() && interpreter.isExecutable() && !isOutdated;
}

std::optional<pid_t> livePid(const QString& path)
{
    static const QRegularExpression number("^[+-]?[0-9]+$");
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return std::nullopt;
    const QString text = QString::fromUtf8(file.readAll()).trimmed();
    const pid_t pid = number.match(text).hasMatch() ? text.toInt() : 0;
    return pid > 1 && platform::processExists(pid) ? std::optional(pid) : std::nullopt;
}

// A file that a killed engine left behind may name any process by now.
std::optional<pid_t> enginePid()
{
    const std::optional<pid_t> pid = livePid(kSupportDir + "/tts_server.pid");
    return pid && platform::commandLine(*pid).contains("tts_server.py") ? pid : std::nullopt;
}

}
