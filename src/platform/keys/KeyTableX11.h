#pragma once

#include <cstdint>

#include <X11/Xlib.h>
#include <X11/keysym.h>

#include "platform/keys/Keys.h"

// The program's keys and modifiers in X11's terms.
namespace platform::x11 {

struct Modifier {
    KeyFlag flag;
    KeySym key;
};

inline constexpr Modifier kModifiers[] = {
    { kControlFlag, XK_Control_L },
    { kShiftFlag, XK_Shift_L },
    { kOptionFlag, XK_Alt_L },
    { kCommandFlag, XK_Super_L },
};

inline constexpr int kFirstCode = 8;     // no key has it, and it writes nothing

int codeOf(int64_t virtualKey);     // 0 when it has none
int64_t virtualKeyOf(int code);     // or kUnknownKey

uint64_t flagsOf(Display* display, unsigned state);

}
