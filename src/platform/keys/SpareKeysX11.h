#pragma once

#include <chrono>
#include <functional>
#include <mutex>
#include <string>
#include <vector>

struct _XDisplay;
struct _XkbDesc;

namespace platform {

// Puts characters on the key codes that the user's layout leaves unused, so that each can be typed whatever that layout
// is. Every change costs the window manager 50 ms and more, so they stay there until they are given back. Has a
// connection of its own, and may wait on it for the program in front. Any thread.
class SpareKeysX11 {
public:
    struct Key {
        int code = 0;
        unsigned modifiers = 0;     // that choose the character
    };
    using Press = std::function<void(const std::vector<Key>& keys)>;

    SpareKeysX11() = default;
    SpareKeysX11(const SpareKeysX11&) = delete;
    SpareKeysX11& operator=(const SpareKeysX11&) = delete;

    // Takes back what a run that was killed left behind.
    static void cleanUp(_XDisplay* display);

    // Gets as many of the characters ready as there is room for.
    void prepare(std::u32string_view text);

    // Hands the keys for the text to `press`, in as few parts as can be. False when there are no spare codes.
    bool type(std::u32string_view text, const Press& press);

    void awaitTyping();

    // True when the keyboard's map is the user's again; false when it was typed with in the last seconds.
    bool giveBack(double unusedSeconds);

private:
    struct Slot {
        Key key;
        int level = 0;
        char32_t character = 0;
        uint64_t lastUse = 0;
    };

    std::vector<Key> keysFor(std::u32string_view text);
    bool isIntact(const _XkbDesc& map) const;
    void findSlots(_XkbDesc& map);
    void write(_XkbDesc& map);
    void barrier();

    std::mutex m_mutex;
    _XDisplay* m_display = nullptr;     // opened when first needed
    std::vector<Slot> m_slots;     // all first levels, then all second ones, and so on; empty while none is taken
    int m_keyType = 0;
    uint64_t m_uses = 0;
    std::chrono::steady_clock::time_point m_usedAt;
    long m_ping = 0x51000000;
};

}
