#pragma once

#include <cstdint>

#include <QString>

namespace platform {

// Modifier bits of key events. Virtual key codes and these bits are the program's own; one table maps them to the
// keys of this system.
enum KeyFlag : uint64_t {
    kShiftFlag = 0x20000,
    kControlFlag = 0x40000,
    kOptionFlag = 0x80000,
    kCommandFlag = 0x100000,
    kFunctionFlag = 0x800000,
    kModifierFlags = kShiftFlag | kControlFlag | kOptionFlag | kCommandFlag,
};

inline constexpr int64_t kUnknownKey = -1;     // a key that has no virtual key code

// The virtual key codes that the program names; KeyTable.cpp has them all.
enum VirtualKey : int64_t {
    kAKey = 0,
    kSKey = 1,
    kCKey = 8,
    kVKey = 9,
    kWKey = 13,
    kRKey = 15,
    kNKey = 45,
    kBackspaceKey = 51,
    kEscapeKey = 53,
    kRightCommandKey = 54,
    kLeftCommandKey = 55,
    kLeftShiftKey = 56,
    kLeftOptionKey = 58,
    kLeftControlKey = 59,
    kRightShiftKey = 60,
    kRightOptionKey = 61,
    kRightControlKey = 62,
    kFunctionKey = 63,
    kF17Key = 64,
    kF18Key = 79,
    kF19Key = 80,
    kF20Key = 90,
    kF13Key = 105,
    kF16Key = 106,
    kF14Key = 107,
    kF15Key = 113,
    kInsertKey = 114,
};

struct KeyEvent {
    enum class Type {
        KeyDown,
        KeyUp,
        FlagsChanged,
        LeftMouseDown
    };     // the middle and right buttons count as the left

    Type type = Type::KeyDown;
    int64_t keyCode = 0;     // virtual key code, or kUnknownKey
    uint64_t flags = 0;     // KeyFlag bits held after the event
    int64_t userData = 0;     // travels with events that the program posts; 0 for all others
    // What the key writes without modifiers other than Shift, or "F5"; only for the program's own windows.
    QString characters;
};

}
