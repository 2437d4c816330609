#include "platform/keys/KeyTableX11.h"

#include "platform/keys/KeyTable.h"

#include <X11/XKBlib.h>

namespace platform::x11 {

int codeOf(int64_t virtualKey)
{
    const std::optional<uint32_t> code = inputCode(virtualKey);
    return code ? int(*code) + kFirstCode : 0;
}

int64_t virtualKeyOf(int code)
{
    return virtualKey(uint32_t(code - kFirstCode)).value_or(kUnknownKey);
}

uint64_t flagsOf(Display* display, unsigned state)
{
    uint64_t flags = 0;
    for (const auto& [flag, key] : kModifiers)
        if (state & XkbKeysymToModifiers(display, key))
            flags |= flag;
    return flags;
}

}
