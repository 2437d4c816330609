/*
 * Turns single looks into a verdict by counting them. One visible look is enough for Visible,
 * while Hidden is given only once the count has reached the number of sample times. The count is
 * not reset here, so a new series needs a new object.
 */
#include "shell/status/MenuBarOverflow.h"

bool MenuBarOverflow::looksHidden(bool hasWindow, bool occlusionVisible, bool onAnyScreen)
{
    return !hasWindow || !occlusionVisible || !onAnyScreen;
}

MenuBarOverflow::Verdict MenuBarOverflow::record(bool hidden)
{
    ++looks;
    if (!hidden)
        return Verdict::Visible;
    // With three sample times, hidden looks 1 and 2 give KeepLooking, and hidden look 3 gives
    // Hidden.
    return looks < int(kSampleTimes.size()) ? Verdict::KeepLooking : Verdict::Hidden;
}

MenuBarOverflow::Verdict MenuBarOverflow::look(bool hidden, const std::function<void(const QString&)>& log)
{
    const Verdict verdict = record(hidden);
    log(logLine(verdict, looks));
    return verdict;
}

QString MenuBarOverflow::logLine(Verdict verdict, int look)
{
    if (verdict == Verdict::Visible)
        return QStringLiteral("menu bar: status item visible at look %1%2")
            .arg(look)
            .arg(look > 1 ? ", hidden before it" : "");
    return QStringLiteral("menu bar: status item hidden at look %1 of %2%3")
        .arg(look)
        .arg(kSampleTimes.size())
        .arg(verdict == Verdict::KeepLooking ? ", looking again" : "");
}
