/*
 * Checks how the setup log is turned into progress: which lines count, how their share is limited,
 * and how the time left is estimated. Text is appended to a real file and then polled, and the
 * estimate runs on a clock set by hand.
 */
#include <QFile>

#include "engine/InstallLogTail.h"
#include "platform/system/Folders.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/UnitTests.h"

using UnitTests::check;

namespace {

void append(const QString& path, const QByteArray& text)
{
    QFile file(path);
    if (file.open(QIODevice::Append))
        file.write(text);
}

void progressLines(const QString& log)
{
    struct Case {
        const char* name;
        QByteArray text;
        std::optional<InstallProgress> expected;
    };
    const Case cases[] = {
        { "a progress line has a share and a label", "##P 40 Installing voices\n",
            InstallProgress { 0.4, "Installing voices", {} } },
        { "the share stays between none and all", "##P -3 a\n##P 150 b\n", InstallProgress { 1, "b", {} } },
        { "other lines say nothing", "##P 40\n##P x y\n ##P 50 z\n", {} },
        { "half a line waits for its end", "##P 40 Inst", {} },
    };
    for (const auto& [name, text, expected] : cases) {
        // Written before the tail is opened, so it must not be reported. In the cases that expect
        // nothing, it would show up as a share of 0.1.
        append(log, "##P 10 before\n");
        InstallLogTail tail(log);
        append(log, text);
        const std::optional<InstallProgress> progress = tail.poll();
        check(name, progress == expected);
        // Ends the unfinished line of the last case; otherwise the next text would be joined to
        // it.
        append(log, "\n");
    }
}

void timeLeft(const QString& log)
{
    double now = 0;
    InstallLogTail tail(log, [&] { return now; });
    append(log, "##P 2 Starting\n");
    const std::optional<InstallProgress> start = tail.poll();
    append(log, "##P 50 Halfway\n");
    now = 20;
    const std::optional<InstallProgress> half = tail.poll();
    now = 40;
    const std::optional<InstallProgress> stalled = tail.poll();
    // From 2 % to 50 % in 20 s leaves about 21 s. After 40 s without progress the plain estimate
    // would be about 42; 27 shows that the earlier one still weighs in.
    check("the time left is estimated from the speed so far, smoothed",
        start && !start->etaSeconds && half && half->etaSeconds == 21 && stalled && stalled->etaSeconds == 27, [&] {
            return QString("%1, then %2").arg(half->etaSeconds.value_or(-1)).arg(stalled->etaSeconds.value_or(-1));
        });
}

}

void Suites::setupProgress()
{
    const QString log = platform::temporaryFolder() + "/setup.log";
    progressLines(log);
    timeLeft(log);
}
