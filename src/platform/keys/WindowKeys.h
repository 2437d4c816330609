#pragma once

#include <optional>

#include "platform/keys/Keys.h"

class QKeyEvent;

namespace platform {

// A key event that one of the program's own windows got, in the terms of the program. None for a key that has no
// virtual key code, and for auto-repeats.
std::optional<KeyEvent> windowKeyEvent(const QKeyEvent& event);

}
