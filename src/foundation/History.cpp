#include "foundation/History.h"

#include <QJsonArray>
#include <QJsonObject>

#include "foundation/AppPaths.h"
#include "platform/tasks/Notifications.h"
#include "platform/text/Unicode.h"

namespace {

std::vector<HistoryItem> decoded(const QJsonValue& stored)
{
    std::vector<HistoryItem> items;
    for (const QJsonValue& entry : stored.toArray()) {
        const HistoryItem item { QUuid::fromString(entry["id"].toString()), entry["text"].toString(),
            QDateTime::fromString(entry["date"].toString(), Qt::ISODateWithMs) };
        if (!item.id.isNull() && !item.text.isEmpty() && item.date.isValid())
            items.push_back(item);
    }
    return items;
}

QJsonArray encoded(const std::vector<HistoryItem>& items)
{
    QJsonArray stored;
    for (const HistoryItem& item : items)
        stored.append(QJsonObject { { "id", item.id.toString(QUuid::WithoutBraces) }, { "text", item.text },
            { "date", item.date.toUTC().toString(Qt::ISODateWithMs) } });
    return stored;
}

}

QString HistoryItem::preview() const
{
    constexpr size_t kLongest = 90;
    constexpr qsizetype kLooked = 4000;     // of a text that may be a whole book
    const QString line = text.trimmed().left(kLooked).section('\n', 0, 0).trimmed();
    const auto boundaries = platform::unicode::characterBoundaries(line);
    return boundaries.size() > kLongest + 1 ? line.left(boundaries[kLongest]) + "…" : line;
}

HistoryStore& HistoryStore::of(HistoryKind kind)
{
    static HistoryStore& dictations = *new HistoryStore(defaults(), "dictationHistory", 20);
    static HistoryStore& readings = *new HistoryStore(defaults(), "readingHistory", 10);
    return kind == HistoryKind::Dictations ? dictations : readings;
}

HistoryStore::HistoryStore(platform::Defaults& defaults, const QString& key, size_t limit)
    : m_defaults(defaults)
    , m_key(key)
    , m_limit(limit)
    , m_items(decoded(defaults.value(key)))
{
}

void HistoryStore::add(const QString& added)
{
    const QString text = added.trimmed();
    if (text.isEmpty())
        return;
    std::erase_if(m_items, [&](const HistoryItem& item) { return item.text == text; });
    m_items.insert(m_items.begin(), HistoryItem { .text = text });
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
    const double seconds = inserted.msecsTo(now) / 1000.0;
    return seconds >= 0 && seconds <= kLoopWindow;
}

void HistoryStore::save()
{
    if (m_items.empty())
        m_defaults.remove(m_key);
    else
        m_defaults.set(m_key, encoded(m_items));
    platform::post(kDidChange, this);
}
