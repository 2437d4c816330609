/*
 * Checks how repeated looks at the menu bar item lead to a verdict on whether it is hidden, and
 * what is logged on the way. A row of looks, each hidden or not, is played into a fresh
 * MenuBarOverflow, once for the verdicts and once for the lines. The test that calls a single look
 * hidden is checked by itself.
 */
#include <algorithm>

#include "selfcheck/Suites.h"
#include "selfcheck/support/Describe.h"
#include "selfcheck/support/UnitTests.h"
#include "shell/status/MenuBarOverflow.h"

using UnitTests::check;

namespace {

using Verdict = MenuBarOverflow::Verdict;
using Looks = std::vector<bool>;     // hidden or not

// Taken from the sample times, so the rows below grow with them if a look is added.
const size_t kLooks = MenuBarOverflow::kSampleTimes.size();

std::vector<Verdict> verdicts(const Looks& looks)
{
    MenuBarOverflow overflow;
    std::vector<Verdict> verdicts;
    for (const bool hidden : looks)
        verdicts.push_back(overflow.record(hidden));
    return verdicts;
}

QStringList logged(const Looks& looks)
{
    MenuBarOverflow overflow;
    QStringList lines;
    for (const bool hidden : looks)
        overflow.look(hidden, [&](const QString& line) { lines += line; });
    return lines;
}

void decisions()
{
    struct Case {
        const char* name;
        Looks looks;
        Verdict last;
    };
    // Hidden at all looks but the last: with three looks it is true, true, false.
    Looks lateRecovery(kLooks, true);
    lateRecovery.back() = false;
    const Case cases[] = {
        { "a hidden first look that recovers does not warn", { true, false }, Verdict::Visible },
        { "hidden until the last look, then visible, does not warn", lateRecovery, Verdict::Visible },
        { "hidden at every look warns, on the last one only", Looks(kLooks, true), Verdict::Hidden },
        { "visible at the first look settles it", { false }, Verdict::Visible },
    };
    // Every look before the last must say KeepLooking, so a verdict that comes too early fails
    // too. For { true, false } that is KeepLooking, then Visible. A row needs at least one look,
    // as back() of an empty vector is undefined.
    for (const auto& [name, looks, last] : cases) {
        std::vector<Verdict> expected(looks.size(), Verdict::KeepLooking);
        expected.back() = last;
        check(name, verdicts(looks) == expected);
    }
    const auto& times = MenuBarOverflow::kSampleTimes;
    check("several looks, the last well after a slow menu bar settles",
        times.size() >= 3 && times.back() >= 5 && std::ranges::is_sorted(times));

    // Only an existing window can look hidden, and then one of the other two being false is
    // enough. Each check turns one argument of the last case around.
    check("no window looks hidden", MenuBarOverflow::looksHidden(false, true, true));
    check("an occluded window looks hidden", MenuBarOverflow::looksHidden(true, false, true));
    check("an off-screen frame looks hidden", MenuBarOverflow::looksHidden(true, true, false));
    check("on screen and visible does not look hidden", !MenuBarOverflow::looksHidden(true, true, true));
}

void lines()
{
    const QStringList first = logged({ false });
    const QStringList recovered = logged({ true, false });
    const QStringList hidden = logged(Looks(kLooks, true));
    const QString all = QString::number(kLooks);
    // The inner function keeps its own copy of the lines, so it does not depend on the reference
    // it was made from.
    const auto seen = [](const QStringList& lines) { return [lines] { return UnitTests::described(lines); }; };

    check("a visible first look logs that it saw the item",
        first == QStringList { "menu bar: status item visible at look 1" }, seen(first));
    // Looks are counted from 1. The second line must also tell that the item was hidden before.
    check("a look that recovers logs each look",
        recovered
            == QStringList { "menu bar: status item hidden at look 1 of " + all + ", looking again",
                "menu bar: status item visible at look 2, hidden before it" },
        seen(recovered));
    // The last line has no ", looking again", since no look follows it.
    check("hidden at every look logs every look",
        hidden.size() == qsizetype(kLooks)
            && hidden.back() == "menu bar: status item hidden at look " + all + " of " + all,
        seen(hidden));
    // Those words are kept for the notice itself, so a search of the log for them does not hit the
    // lines of single looks.
    check("no verdict line reads as the overflow notice",
        !(first + recovered + hidden).join('\n').contains("status item not visible"));
    check("a visible verdict carries its line", recovered.back().startsWith("menu bar: status item visible at look"));
}

}

void Suites::menuBarOverflow()
{
    decisions();
    lines();
}
