#include "platform/keys/SpareKeysX11.h"

#include <algorithm>
#include <memory>
#include <thread>

#include <poll.h>

#include <QDeadlineTimer>

#include "platform/desktop/X11.h"
#include "platform/keys/KeyTableX11.h"

#include <X11/XKBlib.h>
#include <X11/Xatom.h>
#include <X11/extensions/XTest.h>

namespace platform {

namespace {

// This property lists the codes that are taken, each with its first symbol. It belongs to the root window, so that it
// is still there when this program was killed and its codes are to be given back.
constexpr const char* kTaken = "_QUORVANE_SPARE_KEYS";

constexpr int kF19 = 197;     // has no symbol, but a real key

// With these most takes need no further change. The space comes first: with Shift it would switch input methods.
constexpr std::u32string_view kCommon = U" abcdefghijklmnopqrstuvwxyz.,'?-0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ";

// As Unicode symbols even plain letters pass input methods unchanged. xterm needs the exception.
KeySym symbolOf(char32_t character)
{
    if (!character)
        return NoSymbol;
    return character >= 0xA0 && character <= 0xFF ? character : 0x01000000 | character;
}

struct FreeMap {
    void operator()(XkbDescPtr map) const { XkbFreeKeyboard(map, 0, True); }
};
using Map = std::unique_ptr<XkbDescRec, FreeMap>;

Map readMap(Display* display)
{
    return Map(XkbGetMap(display, XkbAllMapComponentsMask, XkbUseCoreKbd));
}

KeySym symbolAt(const XkbDescRec& map, int code, int level)
{
    return XkbKeyNumGroups(&map, code) && level < XkbKeyGroupsWidth(&map, code) ? XkbKeySymEntry(&map, code, level, 0)
                                                                                : NoSymbol;
}

// Names the changed keys itself, because Xlib's own record of the changes misses some.
void sendSymbols(Display* display, XkbDescRec& map, int firstCode, int lastCode)
{
    XkbMapChangesRec changes {};
    changes.changed = XkbKeySymsMask;
    changes.first_key_sym = KeyCode(firstCode);
    changes.num_key_syms = KeyCode(lastCode - firstCode + 1);
    XkbChangeMap(display, &map, &changes);
}

void setType(XkbDescRec& map, int code, int groups, int type)
{
    XkbMapChangesRec ignored {};
    XkbChangeTypesOfKey(&map, code, groups, XkbGroup1Mask, &type, &ignored);
}

// The one with four levels where the layout can reach them all, else that with two.
int roomiestType(Display* display, XkbDescRec& map)
{
    const Atom name = XInternAtom(display, "FOUR_LEVEL", False);
    XkbGetNames(display, XkbKeyTypeNamesMask, &map);
    for (int type = 0; type < map.map->num_types; ++type)
        if (map.map->types[type].name == name && map.map->types[type].mods.mask == (ShiftMask | Mod5Mask))
            return type;
    return XkbTwoLevelIndex;
}

// Empties the codes that the root window lists, unless a new layout has put something else there. False without a list.
bool emptyTaken(Display* display, bool release)
{
    const Window root = DefaultRootWindow(display);
    const std::vector<unsigned long> taken = x11::numbers(root, kTaken, XA_CARDINAL, 512, display);
    const Map map = taken.empty() ? nullptr : readMap(display);
    if (!map)
        return false;
    for (size_t at = 0; at + 1 < taken.size(); at += 2) {
        const int code = int(std::clamp<unsigned long>(taken[at], map->min_key_code, map->max_key_code));
        if (symbolAt(*map, code, 0) != taken[at + 1])
            continue;
        if (release)
            XTestFakeKeyEvent(display, unsigned(code), False, CurrentTime);
        setType(*map, code, 0, XkbOneLevelIndex);
    }
    sendSymbols(display, *map, map->min_key_code, map->max_key_code);
    XDeleteProperty(display, root, XInternAtom(display, kTaken, False));
    XSync(display, False);
    return true;
}

}

void SpareKeysX11::cleanUp(Display* display)
{
    if (emptyTaken(display, true))
        XkbLockModifiers(display, XkbUseCoreKbd, ShiftMask | Mod5Mask, 0);
    XFlush(display);
}

void SpareKeysX11::prepare(std::u32string_view text)
{
    const std::lock_guard lock(m_mutex);
    keysFor(text);
}

bool SpareKeysX11::type(std::u32string_view text, const Press& press)
{
    const std::lock_guard lock(m_mutex);
    const size_t whole = text.size();
    while (!text.empty()) {
        const std::vector<Key> keys = keysFor(text);
        if (keys.empty())
            return text.size() < whole;
        press(keys);
        text.remove_prefix(keys.size());
    }
    return true;
}

void SpareKeysX11::awaitTyping()
{
    const std::lock_guard lock(m_mutex);
    barrier();
}

bool SpareKeysX11::giveBack(double unusedSeconds)
{
    const std::lock_guard lock(m_mutex);
    if (m_slots.empty())
        return true;
    if (std::chrono::steady_clock::now() - m_usedAt < std::chrono::duration<double>(unusedSeconds))
        return false;
    barrier();
    emptyTaken(m_display, false);
    m_slots.clear();
    return true;
}

// The keys for as much of the text as can be on the keyboard at once. The map is read each time: a change of the layout
// wipes the spare codes.
std::vector<SpareKeysX11::Key> SpareKeysX11::keysFor(std::u32string_view text)
{
    if (!m_display)
        m_display = XOpenDisplay(nullptr);
    const Map map = m_display ? readMap(m_display) : nullptr;
    if (!map)
        return {};
    bool isChanged = !isIntact(*map);
    if (isChanged)
        findSlots(*map);
    if (m_slots.empty())
        return {};

    const uint64_t use = ++m_uses;
    m_usedAt = std::chrono::steady_clock::now();
    m_slots.front().lastUse = use;     // so the space is never replaced
    std::vector<Key> keys;
    for (const char32_t character : text) {
        auto slot = std::ranges::find(m_slots, character, &Slot::character);
        if (slot == m_slots.end()) {
            slot = std::ranges::min_element(m_slots.rbegin(), m_slots.rend(), {}, &Slot::lastUse).base() - 1;
            if (slot->lastUse == use)
                break;
            slot->character = character;
            isChanged = true;
        }
        slot->lastUse = use;
        keys.push_back(slot->key);
    }
    if (isChanged)
        write(*map);
    return keys;
}

bool SpareKeysX11::isIntact(const XkbDescRec& map) const
{
    return !m_slots.empty() && std::ranges::all_of(m_slots, [&](const Slot& slot) {
        return symbolAt(map, slot.key.code, slot.level) == symbolOf(slot.character);
    });
}

void SpareKeysX11::findSlots(XkbDescRec& map)
{
    std::vector<int> codes;
    for (int code = x11::kFirstCode + 1; code <= map.max_key_code; ++code) {
        const bool isOurs = std::ranges::any_of(m_slots, [&](const Slot& slot) {
            return slot.key.code == code && slot.level == 0 && symbolAt(map, code, 0) == symbolOf(slot.character);
        });
        if (code != kF19 && (isOurs || !XkbKeyNumGroups(&map, code)))
            codes.push_back(code);
    }
    m_keyType = roomiestType(m_display, map);
    m_slots.clear();
    for (int level = 0; level < map.map->types[m_keyType].num_levels; ++level) {
        const unsigned modifiers = (level & 1 ? ShiftMask : 0) | (level & 2 ? Mod5Mask : 0);
        for (const int code : codes)
            m_slots.push_back(
                { { code, modifiers }, level, m_slots.size() < kCommon.size() ? kCommon[m_slots.size()] : 0 });
    }
}

// The program in front must have read the keys of the old map before, and the new map afterwards.
void SpareKeysX11::write(XkbDescRec& map)
{
    std::vector<unsigned long> taken;
    for (const Slot& slot : m_slots) {
        if (slot.level == 0) {
            setType(map, slot.key.code, 1, m_keyType);
            taken.insert(taken.end(), { static_cast<unsigned long>(slot.key.code), symbolOf(slot.character) });
        }
        XkbKeySymEntry(&map, slot.key.code, slot.level, 0) = symbolOf(slot.character);
    }
    barrier();
    XChangeProperty(m_display, DefaultRootWindow(m_display), XInternAtom(m_display, kTaken, False), XA_CARDINAL, 32,
        PropModeReplace, reinterpret_cast<const unsigned char*>(taken.data()), int(taken.size()));
    sendSymbols(m_display, map, m_slots.front().key.code, m_slots.back().key.code);
    XSync(m_display, False);
    barrier();
}

// A program answers a ping only after it has read all events before it. One that does not say so gets none: xterm would
// close.
void SpareKeysX11::barrier()
{
    constexpr int kPatience = 300;     // milliseconds
    const Window window = m_display ? x11::activeWindow() : None;
    const std::vector<unsigned long> known =
        window ? x11::numbers(window, "WM_PROTOCOLS", XA_ATOM, 32) : std::vector<unsigned long>();
    if (!window || std::ranges::find(known, x11::atom("_NET_WM_PING")) == known.end())
        return std::this_thread::sleep_for(std::chrono::milliseconds(40));

    const Window root = DefaultRootWindow(m_display);
    XSelectInput(m_display, root, SubstructureNotifyMask | StructureNotifyMask);
    XSync(m_display, True);
    XEvent event {};
    event.xclient = { ClientMessage, 0, True, nullptr, window, x11::atom("WM_PROTOCOLS"), 32, {} };
    std::ranges::copy(std::array { long(x11::atom("_NET_WM_PING")), ++m_ping, long(window) }, event.xclient.data.l);
    // Sent on Qt's connection, where it does no harm when the window is gone by now.
    XSendEvent(x11::display(), window, False, NoEventMask, &event);
    XFlush(x11::display());

    const QDeadlineTimer deadline(kPatience);
    for (bool isAnswered = false; !isAnswered && !deadline.hasExpired();) {
        if (XCheckTypedEvent(m_display, ClientMessage, &event)) {
            isAnswered = event.xclient.data.l[1] == m_ping;
        } else {
            pollfd connection { ConnectionNumber(m_display), POLLIN, 0 };
            poll(&connection, 1, int(deadline.remainingTime()));
        }
    }
    XSelectInput(m_display, root, NoEventMask);
    XSync(m_display, True);
}

}
