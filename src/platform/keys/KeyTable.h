#pragma once

#include <cstdint>
#include <map>
#include <optional>

#include "platform/keys/Keys.h"

// Where the program's virtual key codes meet this system's: its input event codes, which are 8 less than X11's.
namespace platform {

std::optional<int64_t> virtualKey(uint32_t inputCode);
std::optional<uint32_t> inputCode(int64_t virtualKey);

// Tells the table which keys write the letters, in lower case, in the user's layout. The keys that the letters leave take
// the codes of those that they displace, so that the table stays one to one. Any thread, like the two above.
void placeLetters(const std::map<char, uint32_t>& inputCodes);

// The letter that this key writes on a Latin keyboard, in lower case; 0 for all other keys.
char letter(int64_t virtualKey);

// The flag (KeyFlag) that holds while this modifier key is down; 0 for all other keys.
uint64_t modifierFlag(int64_t virtualKey);

// What an event says of this key.
KeyEvent::Type eventType(int64_t virtualKey, bool isDown);

}
