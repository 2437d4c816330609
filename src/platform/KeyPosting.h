#pragma once

#include <cstdint>

namespace platform {

// Presses and releases a key in the program in front with exactly these modifiers (KeyFlag), whatever modifiers the user
// holds at that moment. `userData` reaches the program's own taps with the events. False without trust. Any thread.
bool pressKey(int64_t keyCode, uint64_t flags, int64_t userData = 0);

// One half of such a press.
bool moveKey(int64_t keyCode, bool down, uint64_t flags, int64_t userData = 0);

// The user data of all that the program types for the user; its own taps do not take it for the user's typing.
inline constexpr int64_t kTypedByProgram = 0x51766E65;

}
