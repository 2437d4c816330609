#pragma once

#include <cstdint>
#include <map>
#include <set>

#include <X11/Xlib.h>

namespace platform::x11 {

// What the user's keyboard layouts mean for shortcuts.
struct KeyboardLayout {
    std::map<char, uint32_t> letters;     // the input code of each, in the first Latin layout
    std::set<uint64_t> switchingFlags;     // modifiers that go to the next layout when they are pressed together

    static KeyboardLayout of(Display* display);

    bool switches(uint64_t flags) const;

    bool operator==(const KeyboardLayout&) const = default;
};

}
