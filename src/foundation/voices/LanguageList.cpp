/*
 * Turns the engine's JSON list of languages into typed entries and keeps the last list in a file
 * under the support folder. A raw array, fresh or from cached, goes through parse to become
 * entries with their voices. The check in isList guards what cached hands back, while keep writes
 * what it is given, and parse passes over entries without a language code.
 */
#include "foundation/voices/LanguageList.h"

#include <algorithm>

#include <QDir>
#include <QFile>
#include <QJsonDocument>
#include <QJsonObject>

#include "foundation/AppPaths.h"
#include "platform/system/Folders.h"

namespace {

// "female", "FEMALE" -> "Female"
QString capitalized(const QString& words)
{
    QString text = words.toLower();
    for (qsizetype at = 0; at < text.size(); ++at)
        if (at == 0 || text[at - 1].isSpace())
            text[at] = text[at].toUpper();
    return text;
}

std::vector<VoiceOption> voices(const QJsonValue& list, Provider provider)
{
    std::vector<VoiceOption> found;
    for (const QJsonValue& voice : list.toArray()) {
        // A voice without a name goes by its identifier, and a missing gender becomes an empty
        // string.
        const QString id = voice["id"].toString();
        if (voice["id"].isString())
            found.push_back(
                { id, voice["name"].toString(id), provider, 0, capitalized(voice["gender"].toString()), {} });
    }
    return found;
}

}

namespace LanguageList {

std::vector<EngineLanguage> parse(const QJsonArray& list)
{
    std::vector<EngineLanguage> languages;
    for (const QJsonValue& entry : list) {
        if (!entry["code"].isString())
            continue;
        EngineLanguage language;
        language.code = entry["code"].toString();
        // A missing or unknown provider counts as Kokoro; needs_extra is taken over for Kokoro
        // entries alone.
        language.provider = Providers::fromRawValue(entry["provider"].toString()).value_or(Provider::Kokoro);
        if (language.provider == Provider::Kokoro && entry["needs_extra"].isString())
            language.needsExtra = entry["needs_extra"].toString();
        language.voices = voices(entry["voices"], language.provider);
        languages.push_back(language);
    }
    return languages;
}

const QString& cachePath()
{
    static const QString path = kSupportDir + "/languages.json";
    return path;
}

std::optional<QJsonArray> cached()
{
    QFile file(cachePath());
    if (!file.open(QIODevice::ReadOnly))
        return std::nullopt;
    const QJsonDocument document = QJsonDocument::fromJson(file.readAll());
    return document.isArray() && isList(document.array()) ? std::optional(document.array()) : std::nullopt;
}

void keep(const QJsonArray& list)
{
    QDir().mkpath(kSupportDir);
    platform::writeAtomically(cachePath(), QJsonDocument(list).toJson(QJsonDocument::Compact));
}

bool isList(const QJsonValue& value)
{
    // For a value that is no array toArray gives an empty list, and all_of holds for an empty
    // list, so isArray must be asked too. A real empty array passes.
    const QJsonArray list = value.toArray();
    return value.isArray() && std::all_of(list.begin(), list.end(), [](const auto& entry) { return entry.isObject(); });
}

}
