#include "engine/TTSClient.h"

#include <QFile>
#include <QFileInfo>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>

#include "foundation/AppPaths.h"
#include "platform/system/LocalConnection.h"
#include "platform/system/Processes.h"

namespace TTSClient {

namespace {

constexpr int kConnectAttempts = 20;
constexpr int kRenderTimeout = 120;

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

std::vector<TimedText> readWords(const QString& path)
{
    QFile file(path);
    if (path.isEmpty() || !file.open(QIODevice::ReadOnly))
        return {};
    std::vector<TimedText> words;
    for (const QJsonValue word : QJsonDocument::fromJson(file.readAll()).array()) {
        if (word["t"].isString() && word["s"].isDouble() && word["e"].isDouble())
            words.push_back({ word["t"].toString(), word["s"].toDouble(), word["e"].toDouble() });
    }
    return words;
}

std::optional<Speech> speech(const QByteArray& reply)
{
    const QJsonObject answer = QJsonDocument::fromJson(reply).object();
    if (answer["status"].toString() != "ok" || !answer["audio_file"].isString())
        return std::nullopt;
    return Speech { answer["audio_file"].toString(), readWords(answer["words_file"].toString()) };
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

}

std::optional<Speech> synthesize(const QString& text, const QString& voice)
{
    // An engine that closes without a word has died: the one that takes its place gets the text too. While it dies it may
    // take one more connection.
    for (int attempt = 0; attempt < 3; ++attempt) {
        std::optional<platform::LocalConnection> connection = connect();
        if (!connection)
            return std::nullopt;
        connection->setTimeout(kRenderTimeout);
        if (!connection->send(request(text, voice)))
            continue;
        if (const std::optional<QByteArray> reply = connection->receiveLine())
            return speech(*reply);
    }
    return std::nullopt;
}

bool isUp()
{
    return platform::LocalConnection::open(kSocketPath).has_value();
}

bool isVoiceReady()
{
    return QFile::exists(kSupportDir + "/.voice-ready") || QFile::exists(kSupportDir + "/.engine-ready");
}

bool isInstalled()
{
    const QFileInfo interpreter(kVenvPython);
    return interpreter.isFile() && interpreter.isExecutable();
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

}
