#pragma once

// For suites that need the speech engine's place or the models of a test home.
namespace TestHome {

// Says that the suite is left out when there is none, as in a release build.
bool isThere(const char* suite = __builtin_FUNCTION());

// The same, and ends the speech engine that an earlier suite has started or is starting.
bool isThereWithoutEngine(const char* suite = __builtin_FUNCTION());

}
