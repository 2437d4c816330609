#include "platform/keys/KeyboardLayoutX11.h"

#include <algorithm>

#include "platform/keys/KeyTable.h"
#include "platform/keys/KeyTableX11.h"

#include <X11/XKBlib.h>

namespace platform::x11 {

namespace {

std::map<char, uint32_t> lettersOf(Display* display)
{
    constexpr size_t kMostLetters = 20;     // some Latin layouts do without Q, W or X
    for (int group = 0; group < XkbNumKbdGroups; ++group) {
        std::map<char, uint32_t> letters;
        for (int code = kFirstCode; code < 256; ++code) {
            const auto input = uint32_t(code - kFirstCode);
            const KeySym written = XkbKeycodeToKeysym(display, KeyCode(code), group, 0);
            if (written >= XK_a && written <= XK_z && virtualKey(input))
                letters.emplace(char(written), input);
        }
        if (letters.size() >= kMostLetters)
            return letters;
    }
    return {};
}

// Whether `pressed` changes the layout while `held` is down: then the two cannot be modifiers of a shortcut.
bool switchesLayout(Display* display, KeySym held, KeySym pressed)
{
    unsigned used = 0;
    KeySym meant = NoSymbol;
    XkbLookupKeySym(display, XKeysymToKeycode(display, pressed), XkbKeysymToModifiers(display, held), &used, &meant);
    return meant >= XK_ISO_Next_Group && meant <= XK_ISO_Last_Group_Lock;
}

}

KeyboardLayout KeyboardLayout::of(Display* display)
{
    KeyboardLayout layout { lettersOf(display), {} };
    for (const Modifier& held : kModifiers)
        for (const Modifier& pressed : kModifiers)
            if (held.flag != pressed.flag && switchesLayout(display, held.key, pressed.key))
                layout.switchingFlags.insert(held.flag | pressed.flag);
    return layout;
}

bool KeyboardLayout::switches(uint64_t flags) const
{
    return std::ranges::any_of(switchingFlags, [flags](uint64_t pair) { return (flags & pair) == pair; });
}

}
