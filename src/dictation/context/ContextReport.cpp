/*
 * Builds the readable summary of the log: totals, takes by app, words changed and decode times.
 * report drops entries before `since`, picks out the used ones and joins the sections, each of
 * which is a list of lines. Filtering and sorting work on copies, so no section disturbs the order
 * that another sees.
 */
#include <algorithm>

#include "dictation/context/ContextLog.h"

namespace ContextLog {

namespace {

using Entries = std::vector<Entry>;
using Counts = std::map<QString, int>;

template <typename Test> Entries those(Entries entries, Test test)
{
    // The test may be a pointer to a member. For an optional member it asks whether a value is
    // there, so a time of 0 seconds is kept.
    std::erase_if(entries, std::not_fn(test));
    return entries;
}

// Of an even number, the upper of the two in the middle.
template <typename Value> Value median(Entries entries, Value Entry::*member)
{
    // Needs at least one entry, which the callers check first. Of four sorted entries it takes the
    // third.
    std::ranges::sort(entries, {}, member);
    return entries[entries.size() / 2].*member;
}

QString share(size_t part, size_t whole)
{
    // The bracket stays open for the caller to close, with words of its own if it likes: 3 of 4
    // gives "3 (75%", then ")" or " of used)". A whole of 0 shows 0% instead of dividing by it.
    return QString::asprintf("%zu (%.0f%%", part, whole ? double(part) * 100 / double(whole) : 0);
}

std::vector<std::pair<QString, int>> mostFirst(const Counts& counts)
{
    std::vector<std::pair<QString, int>> sorted(counts.begin(), counts.end());
    // Being stable, the sort leaves equal counts in the map's order by key, so the same log gives
    // the same report.
    std::ranges::stable_sort(sorted, std::greater(), &std::pair<QString, int>::second);
    return sorted;
}

QStringList totals(const Entries& entries, const Entries& used)
{
    QStringList lines { QString("Takes: %1").arg(entries.size()), "Used: " + share(used.size(), entries.size()) + ')' };
    if (!used.empty())
        lines.back() +=
            QString(", median %1 chars / %2 tokens").arg(median(used, &Entry::chars)).arg(median(used, &Entry::tokens));
    if (const auto replaced = std::ranges::count_if(used, &Entry::replacedStyle))
        lines += QString("  in place of the style sample: %1").arg(replaced);
    const Entries changed = those(used, [](const Entry& entry) { return !entry.changes.empty(); });
    lines += "  changed at least one word: " + share(changed.size(), used.size()) + " of used)";

    // The used entries are a subset of all, so this difference cannot wrap below zero.
    lines += "Skipped: " + share(entries.size() - used.size(), entries.size()) + ')';
    Counts reasons;
    for (const Entry& entry : those(entries, std::not_fn(&Entry::isUsed)))
        ++reasons[entry.reason.value_or("unknown")];
    for (const auto& [reason, count] : mostFirst(reasons))
        lines += "  " + reason + ": " + QString::number(count);
    return lines;
}

QStringList byApp(const Entries& entries)
{
    Counts takes, used;
    for (const Entry& entry : entries) {
        ++takes[entry.app];
        // Adds 1 for a used take and 0 for a skipped one.
        used[entry.app] += entry.isUsed();
    }
    QStringList lines { "", "By app (takes, used):" };
    for (const auto& [app, count] : mostFirst(takes))
        lines += "  " + app + QString(": %1, %2").arg(count).arg(used[app]);
    return lines;
}

QStringList tally(const Entries& entries)
{
    // A word only added or only removed has an empty other side, and the sign keeps that visible:
    // "foo → ∅".
    const auto shown = [](const QString& words) { return words.isEmpty() ? "∅" : words; };
    Counts changes;
    for (const Entry& entry : entries)
        for (const auto& [before, after] : entry.changes)
            ++changes[shown(before) + " → " + shown(after)];
    QStringList lines;
    for (const auto& [change, count] : mostFirst(changes))
        lines += QString("  %1×  ").arg(count) + change;
    return lines;
}

QStringList wordsChanged(const Entries& entries, const Entries& used)
{
    size_t count = 0;
    for (const Entry& entry : used)
        count += entry.changes.size();
    QStringList lines { "", QString("Words changed (without context → with it), %1 in all:").arg(count) };
    lines += count ? tally(used) : QStringList("  none");

    const QString echo = rawValue(ContextPrompt::Skip::EchoGuard);
    // An entry without a reason does not match. For these takes the changes are what the guard
    // took back; a take rejected outright as an echo has none, yet is counted in the number of
    // takes. If none of them has changes, the section is left out.
    const Entries guarded = those(entries, [&](const Entry& entry) { return entry.reason == echo; });
    if (const QStringList takenBack = tally(guarded); !takenBack.isEmpty())
        lines << ""
              << QString("Taken back by the echo guard (without context → what the context made of it), %1 takes:")
                     .arg(guarded.size())
              << takenBack;
    return lines;
}

QStringList times(const Entries& entries)
{
    // Both values are dereferenced unchecked, so the list must first be filtered by the same
    // member, and must not be empty.
    const auto spread = [](const Entries& timed, std::optional<double> Entry::*seconds) {
        return QString::asprintf(
            "median %.2fs, max %.2fs", *median(timed, seconds), *(std::ranges::max(timed, {}, seconds).*seconds));
    };
    QStringList lines;
    if (const Entries timed = those(entries, &Entry::shadowSeconds); !timed.empty())
        lines << ""
              << "Shadow decode after the paste: " + spread(timed, &Entry::shadowSeconds);
    if (const Entries timed = those(entries, &Entry::guardSeconds); !timed.empty())
        lines << QString("Echo-guard decode before the paste: %1 takes, ").arg(timed.size())
                + spread(timed, &Entry::guardSeconds);
    return lines;
}

}

QString report(std::vector<Entry> entries, const std::optional<QDateTime>& since)
{
    // An entry exactly at `since` stays in.
    std::erase_if(entries, [&](const Entry& entry) { return since && entry.time < *since; });
    if (entries.empty())
        return since ? "No takes logged in that period." : "No takes logged.";
    const auto time = [](const Entry& entry) { return entry.time.toLocalTime().toString("yyyy-MM-dd HH:mm"); };
    // The first and last entries stand for the period, so the list must come in order of time and
    // must not be empty.
    const QStringList heading { "Context prompting, " + time(entries.front()) + " to " + time(entries.back()), "" };
    const Entries used = those(entries, &Entry::isUsed);
    return (heading + totals(entries, used) + byApp(entries) + wordsChanged(entries, used) + times(entries)).join('\n');
}

}
