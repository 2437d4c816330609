/*
 * Keeps the two counts that all suites share and turns them into the exit status, 0 only if
 * nothing failed. `check` asks for the detail only after a failure, so building it may be costly.
 */
#include "selfcheck/support/UnitTests.h"

#include <cstdio>

#include "selfcheck/Suites.h"

namespace UnitTests {

namespace {

int passes = 0;
int failures = 0;

}

void check(const QString& name, bool held, const std::function<QString()>& detail)
{
    if (held) {
        ++passes;
        return;
    }
    ++failures;
    const QString more = detail ? detail() : QString();
    std::puts(qUtf8Printable("FAIL  " + name + (more.isEmpty() ? "" : " — " + more)));
}

int sum()
{
    std::printf("%d passed, %d failed\n", passes, failures);
    return failures == 0 ? 0 : 1;
}

int run(const QStringList& names)
{
    QStringList unknown = names;
    for (const auto& [name, suite] : Suites::kInOrder) {
        // Removing every copy of the name leaves only unknown ones, and a suite named twice runs
        // once.
        if (names.isEmpty() || unknown.removeAll(name) > 0)
            suite();
    }
    for (const QString& name : unknown)
        check("there is a suite named " + name, false);
    return sum();
}

}
