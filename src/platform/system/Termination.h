#pragma once

#include <functional>

namespace platform {

// Called on the main thread when the system or the user asks the program to end (TERM, INT, HUP).
void onTermination(std::function<void()> task);

}
