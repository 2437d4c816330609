#pragma once

#include <cstdint>

namespace platform {

// Whether a shortcut is free: takes it for a moment and gives it back. False when another program or the desktop
// holds it, and when the program itself has it installed; true when there is no keyboard to ask.
bool canGrabShortcut(int64_t keyCode, uint64_t flags);

}
