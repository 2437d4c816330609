/*
 * Turns an outcome into an entry, an entry into a line of compact JSON, and such lines back into
 * entries. append adds a line only while context prompting is on, and read drops whatever decoded
 * rejects. toJson and decoded must agree on keys and types, or lines already written are lost to
 * the report.
 */
#include "dictation/context/ContextLog.h"

#include <algorithm>
#include <mutex>

#include <QFile>
#include <QFileInfo>
#include <QJsonArray>
#include <QJsonDocument>

#include "foundation/Log.h"
#include "platform/text/Unicode.h"

namespace ContextLog {

namespace {

// Checked by type because toInt and toString turn a missing key into 0 or an empty string without
// complaint. The time is checked by its validity instead; the reason and both durations may be
// absent.
constexpr std::pair<const char*, QJsonValue::Type> kRequired[] = { { "app", QJsonValue::String },
    { "changes", QJsonValue::Array }, { "chars", QJsonValue::Double }, { "language", QJsonValue::String },
    { "replacedStyle", QJsonValue::Bool }, { "result", QJsonValue::String }, { "tokens", QJsonValue::Double } };

std::optional<Entry> decoded(const QByteArray& line)
{
    const QJsonObject object = QJsonDocument::fromJson(line).object();
    const auto seconds = [&](const char* key) {
        return object[key].isDouble() ? std::optional(object[key].toDouble()) : std::nullopt;
    };
    Entry entry { .time = QDateTime::fromString(object["time"].toString(), Qt::ISODate),
        .app = object["app"].toString(),
        .language = object["language"].toString(),
        .chars = object["chars"].toInt(),
        .tokens = object["tokens"].toInt(),
        .result = object["result"].toString(),
        .reason = object["reason"].isString() ? std::optional(object["reason"].toString()) : std::nullopt,
        .replacedStyle = object["replacedStyle"].toBool(),
        .changes = {},
        .shadowSeconds = seconds("shadowSeconds"),
        .guardSeconds = seconds("guardSeconds") };
    // A change with a missing or non-text side rejects the whole line, so an entry that is kept
    // has all its changes.
    for (const QJsonValue change : object["changes"].toArray()) {
        if (!change["before"].isString() || !change["after"].isString())
            return std::nullopt;
        entry.changes.push_back({ change["before"].toString(), change["after"].toString() });
    }
    const auto isThere = [&](const auto& member) { return object[member.first].type() == member.second; };
    return entry.time.isValid() && std::ranges::all_of(kRequired, isThere) ? std::optional(entry) : std::nullopt;
}

}

QByteArray Entry::toJson() const
{
    QJsonArray changed;
    for (const auto& [before, after] : changes)
        changed += QJsonObject { { "before", before }, { "after", after } };
    // Written in UTC and to the whole second: 10:00:00.900 reads back as 10:00:00.
    QJsonObject object { { "time", time.toUTC().toString(Qt::ISODate) }, { "app", app }, { "language", language },
        { "chars", chars }, { "tokens", tokens }, { "result", result }, { "replacedStyle", replacedStyle },
        { "changes", changed } };
    // An optional value that is not set leaves out its key, which decoded reads back as unset.
    if (reason)
        object["reason"] = *reason;
    if (shadowSeconds)
        object["shadowSeconds"] = *shadowSeconds;
    if (guardSeconds)
        object["guardSeconds"] = *guardSeconds;
    return QJsonDocument(object).toJson(QJsonDocument::Compact);
}

const QString& url()
{
    // Worked out once, in the directory of the main log. Outside a test home, the variant's suffix
    // is part of the name.
    static const QString path = QFileInfo(Log::url()).path() + '/'
        + (kTestHome ? "" : "Quorvane" + kVariantSuffix + ' ') + "context-prompting.jsonl";
    return path;
}

// The length is that of the context sent, else of the text captured, so a skipped text still shows
// its size; without either it is 0. The changes passed in count only for a used context.
Entry entry(const ContextPrompt::Outcome& outcome, const ContextPrompt::Changes& changes,
    std::optional<double> shadowSeconds, const QDateTime& now)
{
    return { .time = now,
        .app = outcome.capture.app,
        .language = outcome.language,
        .chars = int(platform::unicode::characterCount(outcome.sent.value_or(outcome.capture.text.value_or("")))),
        .tokens = outcome.tokens,
        .result = outcome.used() ? "used" : "skipped",
        .reason = outcome.skip ? std::optional(rawValue(*outcome.skip)) : std::nullopt,
        .replacedStyle = outcome.replacedStyle,
        .changes = outcome.used() ? changes : outcome.reverted,
        .shadowSeconds = shadowSeconds,
        .guardSeconds = outcome.guardSeconds };
}

bool append(const Entry& entry, const QString& path, const platform::Defaults& store, bool release)
{
    if (!ContextPrompt::isOn(store, release))
        return false;
    const QByteArray line = entry.toJson() + '\n';
    static std::mutex mutex;
    // Keeps lines from several threads apart. With no buffer, a failed or short write shows in the
    // result at once.
    const std::lock_guard lock(mutex);
    QFile file(path);
    // The permissions apply when the file is created: only its owner may read what the user said.
    return file.open(QFile::Append | QFile::Unbuffered, QFile::ReadOwner | QFile::WriteOwner)
        && file.write(line) == line.size();
}

std::vector<Entry> read(const QString& path)
{
    std::vector<Entry> entries;
    // A file that cannot be opened gives no entries. The empty piece after the last line break has
    // no valid time and drops out like a bad line.
    if (QFile file(path); file.open(QFile::ReadOnly))
        for (const QByteArray& line : file.readAll().split('\n'))
            if (const std::optional<Entry> entry = decoded(line))
                entries.push_back(*entry);
    return entries;
}

}
