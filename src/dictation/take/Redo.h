#pragma once

#include "dictation/take/Take.h"
#include "foundation/History.h"

// The rules by which a triple tap decodes the last take in another language and puts that in its place.
namespace Redo {

inline constexpr double kTripleTapWindow = HistoryStore::kLoopWindow;     // seconds from the landing

// Round and round the declared ones; none when there is no other.
std::optional<QString> nextLanguage(const QString& after, const QStringList& declared);

// The reason, for the log, why the take that landed `at` is not redone.
std::optional<QString> tripleTapDeclines(const std::optional<RetainedTake::Landed>& landed, TakeClock::time_point at,
    TakeClock::time_point now, quint64 epochNow, bool busy);

struct FieldReplacement {
    enum Kind { Replace, Append };

    Kind kind = Append;
    QString text;     // what stands before the old take; or why that stays

    bool operator==(const FieldReplacement&) const = default;
};

// Nothing is erased that cannot be seen to be the old take.
FieldReplacement fieldReplacement(
    const QString& old, bool samePid, bool sameElement, bool userActed, const std::optional<AXField::Read>& read);

}
