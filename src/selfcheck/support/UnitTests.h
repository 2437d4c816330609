#pragma once

#include <functional>

#include <QString>

// The program's checks of itself: suites that run one after another on the main thread, in a test home.
namespace UnitTests {

// Counts the check. One that fails prints its name, with the detail if there is one.
void check(const QString& name, bool held, const std::function<QString()>& detail = {});

// Prints the sum of all checks; the exit status.
int sum();

// Runs every suite, then `sum`.
int run();

}
