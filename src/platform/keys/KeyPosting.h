#pragma once

#include <cstdint>

namespace platform {

// The `userData` of every key that the program presses for its user.
inline constexpr int64_t kOwnKey = 0x51564B59;

// Presses and releases a key in the program in front with exactly these modifiers (KeyFlag), whatever modifiers the user
// holds at that moment. `userData` reaches the program's own taps with the events. False without trust. Any thread.
bool pressKey(int64_t keyCode, uint64_t flags, int64_t userData = 0);

// One half of such a press.
bool moveKey(int64_t keyCode, bool down, uint64_t flags, int64_t userData = 0);

}
