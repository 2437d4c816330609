/*
 * Decides how the last take may be redone: which language comes next, whether a triple tap still
 * counts, and whether the old text can be replaced in its field. Nothing here acts or keeps state;
 * the caller passes in what it has observed, and in both checks the first obstacle met gives the
 * reason.
 */
#include "dictation/take/Redo.h"

#include "dictation/live/LiveTyper.h"
#include "platform/text/Unicode.h"

namespace Redo {

namespace {

constexpr auto kUserActed = "the user typed or clicked since";

// The last characters before a take of that length which ends the text.
QString beforeTake(QStringView text, qsizetype takeLength)
{
    constexpr qsizetype kLongestCharacter = 16;     // units; spares a long document the counting
    const QString end = text.right((takeLength + InsertionMemory::kTail) * kLongestCharacter).toString();
    const std::vector<qsizetype> starts = platform::unicode::characterBoundaries(end);
    const auto fromEnd = [&starts](qsizetype characters) {
        // Counts on boundaries at both ends of the text: "ab cd" has six, so two characters from
        // the end is starts[3], offset 3. A count that reaches beyond the text stops at its first
        // boundary.
        return starts[size_t(std::max<qsizetype>(std::ssize(starts) - 1 - characters, 0))];
    };
    return end.left(fromEnd(takeLength)).mid(fromEnd(takeLength + InsertionMemory::kTail));
}

}

std::optional<QString> nextLanguage(const QString& after, const QStringList& declared)
{
    if (declared.size() < 2)
        return std::nullopt;
    // Of en, de, fr, the one after fr is (2 + 1) % 3, en again. A language that is not declared
    // has index -1 and so leads to the first.
    return declared[(declared.indexOf(after) + 1) % declared.size()];
}

std::optional<QString> tripleTapDeclines(const std::optional<RetainedTake::Landed>& landed, TakeClock::time_point at,
    TakeClock::time_point now, quint64 epochNow, bool busy)
{
    if (busy)
        return "a take is recording or settling";
    if (!landed)
        return "no take landed in a field";
    // A landing later than the tap gives a negative time and is declined too.
    if (const double ago = secondsBetween(at, now); ago < 0 || ago > kTripleTapWindow)
        return QString::asprintf("landed %.1f s ago", ago);
    if (epochNow != landed->epoch)
        return kUserActed;
    return std::nullopt;
}

FieldReplacement fieldReplacement(
    const QString& old, bool samePid, bool sameElement, bool userActed, const std::optional<AXField::Read>& read)
{
    const auto append = [](const char* reason) { return FieldReplacement { FieldReplacement::Append, reason }; };
    if (userActed)
        return append(kUserActed);
    if (!samePid)
        return append("focus moved to another app");
    if (!sameElement)
        return append("focus moved to another field");
    if (!read)
        return append("unreadable");
    const std::optional<int> end = LiveTyper::erasableEnd(*read, old);
    if (!end)
        return append("text differs");
    // The text is cut where the old take ends, so that counting back the take's characters from
    // there reaches what stood before it.
    return { FieldReplacement::Replace,
        beforeTake(QStringView(read->value).left(*end), platform::unicode::characterCount(old)) };
}

}
