/*
 * Keeps the recent texts of each kind in memory and writes the whole list to a JSON file after
 * each change. A store reads its file once, when it is made; from then on the list in memory leads
 * and the file follows. Every change ends in save, which also tells listeners, so a new way to
 * change the list must end there too.
 */
#include "foundation/History.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include "foundation/AppPaths.h"
#include "foundation/settings/PrefsStore.h"
#include "platform/system/SavedFiles.h"
#include "platform/tasks/MainLoop.h"
#include "platform/tasks/Notifications.h"
#include "platform/text/Unicode.h"

namespace savedFiles = platform::savedFiles;

namespace {

std::vector<HistoryItem> decoded(const QJsonArray& stored)
{
    std::vector<HistoryItem> items;
    for (const QJsonValue& entry : stored) {
        const HistoryItem item { QUuid::fromString(entry["id"].toString()), entry["text"].toString(),
            QDateTime::fromString(entry["date"].toString(), Qt::ISODateWithMs) };
        // An entry that lacks a valid id, text or date is dropped, and the others are still kept.
        if (!item.id.isNull() && !item.text.isEmpty() && item.date.isValid())
            items.push_back(item);
    }
    return items;
}

QJsonArray encoded(const std::vector<HistoryItem>& items)
{
    QJsonArray stored;
    // Dates are stored in UTC, so they name the same moment after the user changes the time zone.
    for (const HistoryItem& item : items)
        stored.append(QJsonObject { { "id", item.id.toString(QUuid::WithoutBraces) }, { "text", item.text },
            { "date", item.date.toUTC().toString(Qt::ISODateWithMs) } });
    return stored;
}

QByteArray serialised(const QJsonArray& list)
{
    return QJsonDocument(list).toJson(QJsonDocument::Compact);
}

// A list that is found among the defaults moves to the file: there it would slow down each change of a default.
QString fileFor(const QString& name)
{
    const QString file = PrefsStore::dir() + '/' + name + ".json";
    // Once moved, the list is gone from the defaults, and later starts leave the file alone.
    if (const QJsonValue list = defaults().value(name); list.isArray()) {
        savedFiles::write(file, serialised(list.toArray()));
        defaults().remove(name);
    }
    return file;
}

}

QString HistoryItem::preview() const
{
    constexpr size_t kLongest = 90;
    constexpr qsizetype kLooked = 4000;     // of a text that may be a whole book
    // Trimming comes first, so that blank lines at the start do not count as the first line.
    const QString line = text.trimmed().left(kLooked).section('\n', 0, 0).trimmed();
    const auto boundaries = platform::unicode::characterBoundaries(line);
    // Boundaries lie at both ends too: 90 characters have 91, and boundaries[90] is where the 90th
    // ends. Cutting there never splits a character made of several units.
    return boundaries.size() > kLongest + 1 ? line.left(boundaries[kLongest]) + "…" : line;
}

HistoryStore& HistoryStore::of(HistoryKind kind)
{
    // The first call makes both stores, whichever kind it asks for; they are never deleted, so
    // references to them stay valid.
    static HistoryStore& dictations = *new HistoryStore(fileFor("dictationHistory"), 20);
    static HistoryStore& readings = *new HistoryStore(fileFor("readingHistory"), 10);
    return kind == HistoryKind::Dictations ? dictations : readings;
}

HistoryStore::HistoryStore(const QString& file, size_t limit)
    : m_file(file)
    , m_limit(limit)
{
    const QByteArray content = savedFiles::read(file).value_or(QByteArray());
    const QJsonDocument stored = QJsonDocument::fromJson(content);
    if (!stored.isArray())
        savedFiles::keepDamaged(file, content);
    // A file that holds no array gives an empty list here. The limit is not applied until the next
    // add.
    m_items = decoded(stored.array());
}

void HistoryStore::add(const QString& added)
{
    platform::expectMainThread();
    const QString text = added.trimmed();
    if (text.isEmpty())
        return;
    // A repeated text does not appear twice: its old item goes, and a new one with a new id and
    // the present date comes first.
    std::erase_if(m_items, [&](const HistoryItem& item) { return item.text == text; });
    m_items.insert(m_items.begin(), HistoryItem { .text = text });
    // New items enter at the front, so the oldest are cut off.
    if (m_items.size() > m_limit)
        m_items.resize(m_limit);
    save();
}

void HistoryStore::remove(const QUuid& id)
{
    if (std::erase_if(m_items, [&](const HistoryItem& item) { return item.id == id; }))
        save();
}

void HistoryStore::clear()
{
    m_items.clear();
    save();
}

bool HistoryStore::isWithinLoopWindow(const QDateTime& inserted, const QDateTime& now)
{
    // Exactly 5 seconds still counts and 5.001 does not. A negative span, as after the clock was
    // set back, is outside.
    const double seconds = inserted.msecsTo(now) / 1000.0;
    return seconds >= 0 && seconds <= kLoopWindow;
}

void HistoryStore::save()
{
    // The function carries its own copy of the items, so later changes to the list cannot reach
    // it.
    savedFiles::write(m_file, [items = m_items] { return serialised(encoded(items)); });     // they may be whole books
    platform::post(kDidChange, this);
}
