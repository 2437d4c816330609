#pragma once

#include <functional>

#include <QStringList>

// The program's checks of itself: suites that run one after another on the main thread, in a test home.
namespace UnitTests {

// Counts the check. One that fails prints its name, with the detail if there is one.
void check(const QString& name, bool held, const std::function<QString()>& detail = {});

// Prints the sum of all checks; the exit status.
int sum();

// Runs the named suites, or all without names, then `sum`. A name that no suite has is a failed check.
int run(const QStringList& names = {});

}
