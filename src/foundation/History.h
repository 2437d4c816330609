#pragma once

#include <vector>

#include <QDateTime>
#include <QString>
#include <QUuid>

// One text that was dictated or read aloud.
struct HistoryItem {
    QUuid id = QUuid::createUuid();
    QString text;
    QDateTime date = QDateTime::currentDateTime();

    // Its first line that says something, cut to 90 characters.
    QString preview() const;

    bool operator==(const HistoryItem&) const = default;
};

enum class HistoryKind { Dictations = 0, Readings = 1 };

// The last texts of a kind, newest first, kept in a file of their own. Main thread only.
class HistoryStore {
public:
    static HistoryStore& of(HistoryKind kind);

    // Posted with the store as its sender, before the call that changed it returns.
    inline static const QString kDidChange = QStringLiteral("QuorvaneHistoryChanged");

    HistoryStore(const QString& file, size_t limit);

    const std::vector<HistoryItem>& items() const { return m_items; }
    void add(const QString& text);
    void remove(const QUuid& id);
    void clear();

    static constexpr double kLoopWindow = 5.0;     // seconds
    static bool isWithinLoopWindow(const QDateTime& inserted, const QDateTime& now);

private:
    void save();

    const QString m_file;
    const size_t m_limit;
    std::vector<HistoryItem> m_items;
};
