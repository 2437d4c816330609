#pragma once

#include <functional>

namespace platform {

// Called on the main thread when the system or the user asks the program to end: by a signal (TERM, INT, HUP), or because
// the user logs out. Qt's own way out, which asks every window first, is never taken.
void onTermination(std::function<void()> task);

}
