/*
 * Translates between virtual key numbers and Linux input codes by searching one table in either
 * direction. The table starts with the US positions, and `placeLetters` replaces it when a layout
 * is read, so that a number follows its letter to another key. A mutex lets lookups and
 * replacement come from different threads. Letters, modifier flags and event types follow fixed
 * rules and need no lock.
 */
#include "platform/keys/KeyTable.h"

#include <algorithm>
#include <iterator>
#include <mutex>
#include <string_view>
#include <vector>

#include <linux/input-event-codes.h>

namespace platform {

namespace {

struct Key {
    int64_t virtualKey;
    uint32_t inputCode;
};

// Each number and each input code stands here once. Searches take the first match, so a duplicate
// would hide a key.
constexpr Key kKeys[] = {
    { 0, KEY_A },
    { 1, KEY_S },
    { 2, KEY_D },
    { 3, KEY_F },
    { 4, KEY_H },
    { 5, KEY_G },
    { 6, KEY_Z },
    { 7, KEY_X },
    { 8, KEY_C },
    { 9, KEY_V },
    { 10, KEY_102ND },
    { 11, KEY_B },
    { 12, KEY_Q },
    { 13, KEY_W },
    { 14, KEY_E },
    { 15, KEY_R },
    { 16, KEY_Y },
    { 17, KEY_T },
    { 18, KEY_1 },
    { 19, KEY_2 },
    { 20, KEY_3 },
    { 21, KEY_4 },
    { 22, KEY_6 },
    { 23, KEY_5 },
    { 24, KEY_EQUAL },
    { 25, KEY_9 },
    { 26, KEY_7 },
    { 27, KEY_MINUS },
    { 28, KEY_8 },
    { 29, KEY_0 },
    { 30, KEY_RIGHTBRACE },
    { 31, KEY_O },
    { 32, KEY_U },
    { 33, KEY_LEFTBRACE },
    { 34, KEY_I },
    { 35, KEY_P },
    { 36, KEY_ENTER },
    { 37, KEY_L },
    { 38, KEY_J },
    { 39, KEY_APOSTROPHE },
    { 40, KEY_K },
    { 41, KEY_SEMICOLON },
    { 42, KEY_BACKSLASH },
    { 43, KEY_COMMA },
    { 44, KEY_SLASH },
    { 45, KEY_N },
    { 46, KEY_M },
    { 47, KEY_DOT },
    { 48, KEY_TAB },
    { 49, KEY_SPACE },
    { 50, KEY_GRAVE },
    { 51, KEY_BACKSPACE },
    { 53, KEY_ESC },

    { 54, KEY_RIGHTMETA },
    { 55, KEY_LEFTMETA },
    { 56, KEY_LEFTSHIFT },
    { 57, KEY_CAPSLOCK },
    { 58, KEY_LEFTALT },
    { 59, KEY_LEFTCTRL },
    { 60, KEY_RIGHTSHIFT },
    { 61, KEY_RIGHTALT },
    { 62, KEY_RIGHTCTRL },
    { 63, KEY_FN },

    { 65, KEY_KPDOT },
    { 67, KEY_KPASTERISK },
    { 69, KEY_KPPLUS },
    { 71, KEY_NUMLOCK },
    { 75, KEY_KPSLASH },
    { 76, KEY_KPENTER },
    { 78, KEY_KPMINUS },
    { 81, KEY_KPEQUAL },
    { 82, KEY_KP0 },
    { 83, KEY_KP1 },
    { 84, KEY_KP2 },
    { 85, KEY_KP3 },
    { 86, KEY_KP4 },
    { 87, KEY_KP5 },
    { 88, KEY_KP6 },
    { 89, KEY_KP7 },
    { 91, KEY_KP8 },
    { 92, KEY_KP9 },

    { 122, KEY_F1 },
    { 120, KEY_F2 },
    { 99, KEY_F3 },
    { 118, KEY_F4 },
    { 96, KEY_F5 },
    { 97, KEY_F6 },
    { 98, KEY_F7 },
    { 100, KEY_F8 },
    { 101, KEY_F9 },
    { 109, KEY_F10 },
    { 103, KEY_F11 },
    { 111, KEY_F12 },
    { 105, KEY_F13 },
    { 107, KEY_F14 },
    { 113, KEY_F15 },
    { 106, KEY_F16 },
    { 64, KEY_F17 },
    { 79, KEY_F18 },
    { 80, KEY_F19 },
    { 90, KEY_F20 },

    { 114, KEY_INSERT },
    { 115, KEY_HOME },
    { 116, KEY_PAGEUP },
    { 117, KEY_DELETE },
    { 119, KEY_END },
    { 121, KEY_PAGEDOWN },
    { 123, KEY_LEFT },
    { 124, KEY_RIGHT },
    { 125, KEY_DOWN },
    { 126, KEY_UP },
};

struct Table {
    std::mutex mutex;
    std::vector<Key> keys { std::begin(kKeys), std::end(kKeys) };
};

Table& table()
{
    // On the heap and never freed, so threads that still look up keys while the program ends find
    // it intact.
    static Table& one = *new Table;
    return one;
}

}

std::optional<int64_t> virtualKey(uint32_t inputCode)
{
    const std::lock_guard lock(table().mutex);
    const auto key = std::ranges::find(table().keys, inputCode, &Key::inputCode);
    return key == table().keys.end() ? std::nullopt : std::optional(key->virtualKey);
}

std::optional<uint32_t> inputCode(int64_t virtualKey)
{
    const std::lock_guard lock(table().mutex);
    const auto key = std::ranges::find(table().keys, virtualKey, &Key::virtualKey);
    return key == table().keys.end() ? std::nullopt : std::optional(key->inputCode);
}

void placeLetters(const std::map<char, uint32_t>& inputCodes)
{
    // Starts from the fixed table, not the one in use, so earlier layouts leave no trace and an
    // empty map brings back the US positions.
    std::vector keys(std::begin(kKeys), std::end(kKeys));
    for (Key& key : keys) {
        const auto place = inputCodes.find(letter(key.virtualKey));
        if (place == inputCodes.end())
            continue;
        // Codes are swapped so that each stays on one key. On a French layout 'a' is at KEY_Q:
        // number 0 takes KEY_Q, and 12, the number of 'q', gets KEY_A. When 12 has its turn, it is
        // merely swapped with itself. A letter whose code is not in the table keeps its place.
        if (const auto displaced = std::ranges::find(keys, place->second, &Key::inputCode); displaced != keys.end())
            std::swap(key.inputCode, displaced->inputCode);
    }
    // The new table is finished by now, so lookups wait only for the exchange.
    const std::lock_guard lock(table().mutex);
    table().keys = std::move(keys);
}

char letter(int64_t virtualKey)
{
    constexpr std::string_view kByKey = "asdfhgzxcv bqweryt             ou ip lj k    nm";
    // The place in the string is the key number: 12 gives 'q', while 10 finds a space and 47 lies
    // past the end, so neither has a letter. A negative number must be caught before the cast
    // makes it a huge index.
    const char found = virtualKey >= 0 && virtualKey < int64_t(kByKey.size()) ? kByKey[size_t(virtualKey)] : ' ';
    return found == ' ' ? '\0' : found;
}

uint64_t modifierFlag(int64_t virtualKey)
{
    switch (virtualKey) {
    case kRightCommandKey:
    case kLeftCommandKey:
        return kCommandFlag;
    case kLeftShiftKey:
    case kRightShiftKey:
        return kShiftFlag;
    case kLeftOptionKey:
    case kRightOptionKey:
        return kOptionFlag;
    case kLeftControlKey:
    case kRightControlKey:
        return kControlFlag;
    case kFunctionKey:
        return kFunctionFlag;
    // Caps Lock has no case above and lands here, so `eventType` treats it as a plain key.
    default:
        return 0;
    }
}

KeyEvent::Type eventType(int64_t virtualKey, bool isDown)
{
    using Type = KeyEvent::Type;
    // Press and release of a modifier get the same type, so a handler has to look at the flags.
    return modifierFlag(virtualKey) ? Type::FlagsChanged : isDown ? Type::KeyDown : Type::KeyUp;
}

}
