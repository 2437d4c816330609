#pragma once

#include <QDateTime>

#include "dictation/context/ContextPrompt.h"

// One line of JSON for each take that had a context, to judge over many takes whether it helps. Any thread.
namespace ContextLog {

struct Entry {
    QDateTime time;
    QString app;
    QString language;
    int chars = 0;
    int tokens = 0;
    QString result;     // "used" or "skipped"
    std::optional<QString> reason;
    bool replacedStyle = false;
    ContextPrompt::Changes changes;     // what the context made of the take, or what the guard took back
    std::optional<double> shadowSeconds;
    std::optional<double> guardSeconds;

    bool isUsed() const { return result == "used"; }
    QByteArray toJson() const;
};

const QString& url();

Entry entry(const ContextPrompt::Outcome& outcome, const ContextPrompt::Changes& changes = {},
    std::optional<double> shadowSeconds = {}, const QDateTime& now = QDateTime::currentDateTime());

// False when nothing was written, as always unless context prompting is on.
bool append(const Entry& entry, const QString& path = url(), const platform::Defaults& store = defaults(),
    bool release = kIsReleaseVariant);

// A line that is no entry is passed over.
std::vector<Entry> read(const QString& path = url());

QString report(std::vector<Entry> entries, const std::optional<QDateTime>& since = {});

}
