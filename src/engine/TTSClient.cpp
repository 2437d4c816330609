#include "engine/TTSClient.h"

#include <QFile>
#include <QFileInfo>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>

#include "foundation/AppPaths.h"
#include "platform/LocalConnection.h"
#include "platform/Processes.h"

namespace TTSClient {

namespace {

constexpr int kConnectAttempts = 20;
constexpr int kRenderTimeout = 120;

QByteArray request(const QString& text, const QString& voice)
{
    const QJsonObject request {
        { "text", text },
        { "voice", voice },
        { "speed", "1.00" },    // the player speeds it up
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

}

std::optional<Speech> synthesize(const QString& text, const QString& voice)
{
    std::optional<platform::LocalConnection> engine = platform::LocalConnection::open(kSocketPath, kConnectAttempts);
    if (!engine)
        return std::nullopt;
    engine->setTimeout(kRenderTimeout);
    if (!engine->send(request(text, voice)))
        return std::nullopt;
    const QJsonObject reply = QJsonDocument::fromJson(engine->receiveLine()).object();
    if (reply["status"].toString() != "ok" || !reply["audio_file"].isString())
        return std::nullopt;
    return Speech { reply["audio_file"].toString(), readWords(reply["words_file"].toString()) };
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
