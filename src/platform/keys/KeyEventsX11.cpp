#include <algorithm>
#include <bitset>
#include <deque>
#include <utility>

#include "platform/keys/KeyEvents.h"
#include "platform/keys/KeyTable.h"
#include "platform/keys/KeyTableX11.h"
#include "platform/keys/KeyboardLayoutX11.h"
#include "platform/keys/SpareKeysX11.h"
#include "platform/tasks/Notifications.h"
#include "platform/tasks/SerialQueue.h"
#include "platform/text/UserText.h"

#include <X11/XF86keysym.h>
#include <X11/XKBlib.h>
#include <X11/extensions/XInput2.h>
#include <X11/extensions/XTest.h>

namespace platform {

namespace {

// Xlib ends the program for an error that nobody handles. Those of our connection are noted; the others keep their
// handlers.
Display* own = nullptr;
int errors = 0;
std::atomic<bool> isLost = false;
XErrorHandler othersError = nullptr;
XIOErrorHandler othersLoss = nullptr;

int noteError(Display* display, XErrorEvent* error)
{
    return display == own ? ++errors : othersError(display, error);
}

int noteLoss(Display* display)
{
    return display == own ? isLost = true : othersLoss(display);
}

class KeyEventsX11 : public KeyEvents {
public:
    explicit KeyEventsX11(Display* display)
        : m_display(display)
    {
        thread().runAndWait([this] { start(); });
    }

    std::optional<QString> problem() const override
    {
        if (m_isUsable && !isLost)
            return std::nullopt;
        return forL("Quorvane needs an X server with XInput 2.1 and XTEST for its shortcuts.");
    }

    std::unique_ptr<KeyReceiver> openReceiver(KeyTap::Handler handler) override
    {
        return openKeyReceiverX11(std::move(handler));
    }

    bool grab(const Shortcut& shortcut) override;
    void ungrab(const Shortcut& shortcut) override;
    bool post(const KeyStroke& stroke) override;
    bool moveForUser(int64_t keyCode, bool down) override;
    bool backspace() override;
    bool setVoiceKey(std::optional<int64_t> keyCode) override;
    void liftVoiceKey() override;

    bool type(const QString& text) override;
    void prepareTyping(const QString& text) override;
    void awaitTyping() override { m_spareKeys.awaitTyping(); }

private:
    using Keys = std::bitset<256>;

    // A key that this connection moved. The server does it within the request, whose number the event then carries.
    struct Moved {
        unsigned long request;
        int code;
        const KeyStroke* stroke;     // none for keys moved only to make way
    };

    // A shortcut is given back at the key where it was taken, whatever the layout is by then.
    struct Grab {
        Shortcut shortcut;
        int code;
        std::vector<XIGrabModifiers> states;
    };

    void start();
    bool readLayout();
    void mappingChanged(XMappingEvent& event);
    void readEvents();
    void catchUp();
    void rawEvent(const XIRawEvent& event);
    void keyMoved(int code, bool down, unsigned long request);
    void shortcutPressed(const XKeyEvent& event);
    std::optional<Moved> takeMoved(int code, unsigned long request);
    void move(int code, bool down, const KeyStroke* stroke = nullptr);
    void move(const Keys& codes, bool down);
    void tap(int code, const KeyStroke* stroke = nullptr);
    void withoutHeldKeys(const Task& press);
    void press(const std::vector<SpareKeysX11::Key>& keys);
    void keepMenusShut(int code);
    void giveBackSpareKeysSoon();
    uint64_t heldFlags() const;
    std::vector<XIGrabModifiers> grabbedStates(const Shortcut& shortcut) const;

    Display* const m_display;
    bool m_isUsable = false;
    int m_inputExtension = 0;
    Keys m_held;     // by the user, whatever the server was made to believe
    Keys m_restored;     // pressed again by us after typing, because the user still holds them
    int m_freshPress = 0;     // the last key pressed, until it fires: a held key fires once
    std::deque<Moved> m_moved;
    int m_voiceCode = 0;
    bool m_isVoiceKeyLifted = false;     // since its last press
    std::optional<Shortcut> m_voiceGrab;
    SpareKeysX11 m_spareKeys;
    std::atomic<bool> m_hasSpareKeys = false;
    x11::KeyboardLayout m_layout;
    std::vector<Grab> m_grabs;
};

void KeyEventsX11::start()
{
    own = m_display;
    othersError = XSetErrorHandler(noteError);
    othersLoss = XSetIOErrorHandler(noteLoss);
    XSetIOErrorExitHandler(
        m_display, [](Display*, void*) {}, nullptr);

    // Events come during other programs' grabs from XInput 2.1 on.
    int event = 0, error = 0, major = 2, minor = 2;
    const bool hasInput = XQueryExtension(m_display, "XInputExtension", &m_inputExtension, &event, &error)
        && XIQueryVersion(m_display, &major, &minor) == Success && std::pair(major, minor) >= std::pair(2, 1);
    const bool hasTouches = std::pair(major, minor) >= std::pair(2, 2);
    if (!hasInput || !XTestQueryExtension(m_display, &event, &error, &major, &minor))
        return;

    SpareKeysX11::cleanUp(m_display);

    unsigned char bits[XIMaskLen(XI_LASTEVENT)] = {};
    for (const int type : { XI_RawKeyPress, XI_RawKeyRelease, XI_RawButtonPress })
        XISetMask(bits, type);
    if (hasTouches)
        XISetMask(bits, XI_RawTouchBegin);
    XIEventMask mask { XIAllMasterDevices, sizeof bits, bits };
    XISelectEvents(m_display, DefaultRootWindow(m_display), &mask, 1);

    char down[32];
    XQueryKeymap(m_display, down);
    for (size_t code = 0; code < m_held.size(); ++code)
        m_held[code] = down[code / 8] >> (code % 8) & 1;

    readLayout();
    m_isUsable = true;
    thread().watch(ConnectionNumber(m_display), [this] {
        readEvents();
        return !isLost;
    });
}

// True when the layout has changed.
bool KeyEventsX11::readLayout()
{
    const x11::KeyboardLayout layout = x11::KeyboardLayout::of(m_display);
    placeLetters(layout.letters);
    m_hasLetters = !layout.letters.empty();
    return std::exchange(m_layout, layout) != layout;
}

void KeyEventsX11::mappingChanged(XMappingEvent& event)
{
    XRefreshKeyboardMapping(&event);
    if (readLayout())
        onMain([] { platform::post(kKeyboardLayoutChanged); });
}

void KeyEventsX11::readEvents()
{
    while (!isLost && XPending(m_display) > 0) {
        XEvent event;
        XNextEvent(m_display, &event);
        if (event.type == MappingNotify)
            mappingChanged(event.xmapping);
        else if (event.type == KeyPress)
            shortcutPressed(event.xkey);
        else if (event.type == KeyRelease)     // comes in place of raw events while a shortcut's key is down
            keyMoved(int(event.xkey.keycode), false, event.xkey.serial);
        else if (event.type == GenericEvent && XGetEventData(m_display, &event.xcookie)) {
            if (event.xcookie.extension == m_inputExtension)
                rawEvent(*static_cast<const XIRawEvent*>(event.xcookie.data));
            XFreeEventData(m_display, &event.xcookie);
        }
    }
}

// Afterwards every event that the server has made so far is handled.
void KeyEventsX11::catchUp()
{
    XSync(m_display, False);
    readEvents();
}

// A finger on the screen moves the caret as a click does; the wheel does not.
void KeyEventsX11::rawEvent(const XIRawEvent& event)
{
    if (event.evtype == XI_RawKeyPress || event.evtype == XI_RawKeyRelease)
        keyMoved(event.detail, event.evtype == XI_RawKeyPress, event.serial);
    else if (event.evtype == XI_RawTouchBegin || event.detail <= Button3)
        tellListeners({ .type = KeyEvent::Type::LeftMouseDown, .flags = heldFlags(), .characters = {} });
}

void KeyEventsX11::keyMoved(int code, bool down, unsigned long request)
{
    const std::optional<Moved> own = takeMoved(code, request);
    if ((own && !own->stroke) || code == x11::kFirstCode)
        return;
    if (!own)
        m_held[size_t(code)] = down;
    if (!own && !down && m_restored[size_t(code)]) {
        m_restored.reset(size_t(code));
        move(code, false);
    }
    if (down)
        m_freshPress = code;
    if (!own && down && code == m_voiceCode) {
        m_isVoiceKeyLifted = false;
        keepMenusShut(code);
    }

    KeyEvent told { .keyCode = x11::virtualKeyOf(code), .flags = heldFlags(), .characters = {} };
    if (own) {
        told.keyCode = own->stroke->shortcut.keyCode;
        told.flags = own->stroke->shortcut.flags;
        told.userData = own->stroke->userData;
    }
    told.type = eventType(told.keyCode, down);
    tellListeners(told);
}

std::optional<KeyEventsX11::Moved> KeyEventsX11::takeMoved(int code, unsigned long request)
{
    while (!m_moved.empty() && m_moved.front().request < request)
        m_moved.pop_front();
    if (m_moved.empty() || m_moved.front().request != request || m_moved.front().code != code)
        return std::nullopt;
    const Moved moved = m_moved.front();
    m_moved.pop_front();
    return moved;
}

void KeyEventsX11::shortcutPressed(const XKeyEvent& event)
{
    // For the server a grabbed voice key is up again at once. That ends its repeats, and the grab, which would keep
    // typed text from the program in front.
    if (m_voiceGrab && int(event.keycode) == m_voiceCode)
        move(m_voiceCode, false);
    if (std::exchange(m_freshPress, 0) != int(event.keycode))
        return;
    tellTaker({ .keyCode = x11::virtualKeyOf(int(event.keycode)),
        .flags = x11::flagsOf(m_display, event.state),
        .characters = {} });
}

// The states of the keyboard in which the shortcut counts: with and without Caps Lock and Num Lock. Empty when a
// modifier is on no key.
std::vector<XIGrabModifiers> KeyEventsX11::grabbedStates(const Shortcut& shortcut) const
{
    unsigned state = 0;
    for (const auto& [flag, key] : x11::kModifiers) {
        const unsigned modifier = shortcut.flags & flag ? XkbKeysymToModifiers(m_display, key) : 0;
        if (shortcut.flags & flag && !modifier)
            return {};
        state |= modifier;
    }
    const unsigned numLock = XkbKeysymToModifiers(m_display, XK_Num_Lock);
    std::vector<XIGrabModifiers> states;
    for (const unsigned locks : { 0U, unsigned(LockMask), numLock, LockMask | numLock })
        states.push_back({ int(state | locks), 0 });
    return states;
}

bool KeyEventsX11::grab(const Shortcut& shortcut)
{
    std::vector<XIGrabModifiers> states = grabbedStates(shortcut);
    const int code = x11::codeOf(shortcut.keyCode), count = int(states.size());
    if (!code || states.empty() || m_layout.switches(shortcut.flags))
        return false;
    const Window root = DefaultRootWindow(m_display);

    // A core grab also succeeds for keys that are held by an XInput grab, and some desktops hold their shortcuts so.
    // That is why an XInput grab is tried first, and given back.
    XIEventMask none {};
    const int refused = XIGrabKeycode(
        m_display, XIAllMasterDevices, code, root, GrabModeAsync, GrabModeAsync, False, &none, count, states.data());
    XIUngrabKeycode(m_display, XIAllMasterDevices, code, root, count, states.data());
    if (refused)
        return false;

    XSync(m_display, False);
    errors = 0;
    m_grabs.push_back({ shortcut, code, states });
    for (const XIGrabModifiers& state : states)
        XGrabKey(m_display, code, unsigned(state.modifiers), root, False, GrabModeAsync, GrabModeAsync);
    catchUp();
    if (errors)
        ungrab(shortcut);
    return !errors;
}

void KeyEventsX11::ungrab(const Shortcut& shortcut)
{
    const auto grab = std::ranges::find(m_grabs, shortcut, &Grab::shortcut);
    if (grab == m_grabs.end())
        return;
    for (const XIGrabModifiers& state : grab->states)
        XUngrabKey(m_display, grab->code, unsigned(state.modifiers), DefaultRootWindow(m_display));
    m_grabs.erase(grab);
    catchUp();
}

// A voice key that is no modifier is taken from the program in front.
bool KeyEventsX11::setVoiceKey(std::optional<int64_t> keyCode)
{
    if (m_voiceGrab)
        ungrab(*std::exchange(m_voiceGrab, std::nullopt));
    m_voiceCode = keyCode ? x11::codeOf(*keyCode) : 0;
    if (!m_voiceCode || modifierFlag(*keyCode))
        return true;
    if (const Shortcut bare { *keyCode, 0 }; grab(bare))
        m_voiceGrab = bare;
    return m_voiceGrab.has_value();
}

// A voice key that is the Compose key would swallow the next keys, so a key that writes nothing ends its sequence.
void KeyEventsX11::liftVoiceKey()
{
    if (!m_held[size_t(m_voiceCode)] || std::exchange(m_isVoiceKeyLifted, true))
        return;
    if (XkbKeycodeToKeysym(m_display, KeyCode(m_voiceCode), 0, 0) == XK_Multi_key)
        if (const int mute = XKeysymToKeycode(m_display, XF86XK_Launch9))
            tap(mute);
    move(m_voiceCode, false);
    XFlush(m_display);
}

// Alt that goes down and up without a key in between takes the keyboard to the menu bar, and Super opens a launcher.
// AltGr does neither, and there a key would cost a pending accent.
void KeyEventsX11::keepMenusShut(int code)
{
    constexpr KeySym kOpeners[] = { XK_Alt_L, XK_Alt_R, XK_Meta_L, XK_Meta_R, XK_Super_L, XK_Super_R };
    XkbStateRec state {};
    XkbGetState(m_display, XkbUseCoreKbd, &state);
    KeySym symbol = NoSymbol;
    unsigned used = 0;
    XkbLookupKeySym(m_display, KeyCode(code), XkbBuildCoreState(0U, state.group), &used, &symbol);
    m_voiceKeyIsAltGr = symbol == XK_ISO_Level3_Shift;
    if (std::ranges::find(kOpeners, symbol) != std::end(kOpeners))
        tap(x11::kFirstCode);
}

bool KeyEventsX11::post(const KeyStroke& stroke)
{
    const auto& [keyCode, flags] = stroke.shortcut;
    const int code = x11::codeOf(keyCode);
    if (!code)
        return false;
    Keys modifiers;
    for (const auto& [flag, key] : x11::kModifiers)
        if (flags & flag & ~modifierFlag(keyCode))
            modifiers.set(XKeysymToKeycode(m_display, key));
    withoutHeldKeys([&] {
        move(modifiers, true);
        tap(code, &stroke);
        move(modifiers, false);
    });
    return true;
}

bool KeyEventsX11::moveForUser(int64_t keyCode, bool down)
{
    const int code = x11::codeOf(keyCode);
    if (code)
        XTestFakeKeyEvent(m_display, unsigned(code), down, CurrentTime);
    catchUp();
    return code;
}

bool KeyEventsX11::backspace()
{
    const int code = XKeysymToKeycode(m_display, XK_BackSpace);
    if (code)
        press({ { code, 0 } });
    return code;
}

bool KeyEventsX11::type(const QString& text)
{
    giveBackSpareKeysSoon();
    return m_spareKeys.type(
        text.toStdU32String(), [this](const auto& keys) { thread().runAndWait([&] { press(keys); }); });
}

void KeyEventsX11::prepareTyping(const QString& text)
{
    giveBackSpareKeysSoon();
    m_spareKeys.prepare(text.toStdU32String());
}

void KeyEventsX11::giveBackSpareKeysSoon()
{
    constexpr double kUnused = 15;     // seconds
    [[maybe_unused]] static const int atExit =
        std::at_quick_exit([] { static_cast<KeyEventsX11&>(shared()).m_spareKeys.giveBack(0); });
    if (m_hasSpareKeys.exchange(true))
        return;
    thread().after(kUnused + 1, [this] {
        m_hasSpareKeys = false;
        inBackground([this] {
            if (!m_spareKeys.giveBack(kUnused))
                giveBackSpareKeysSoon();
        });
    });
}

// The levels are chosen by locks, which make no key events; Caps Lock rests meanwhile.
void KeyEventsX11::press(const std::vector<SpareKeysX11::Key>& keys)
{
    constexpr unsigned kLevels = LockMask | ShiftMask | Mod5Mask;
    XkbStateRec before {};
    XkbGetState(m_display, XkbUseCoreKbd, &before);
    withoutHeldKeys([&] {
        for (const auto& [code, modifiers] : keys) {
            XkbLockModifiers(m_display, XkbUseCoreKbd, kLevels, modifiers);
            tap(code);
        }
        XkbLockModifiers(m_display, XkbUseCoreKbd, kLevels, before.locked_mods & kLevels);
    });
}

// The user may hold keys, such as the shortcut that asked for this: they are lifted for the moment. The voice key stays
// up, and its release is heard all the same.
void KeyEventsX11::withoutHeldKeys(const Task& press)
{
    catchUp();
    liftVoiceKey();
    Keys lifted = m_held;
    lifted.reset(size_t(m_voiceCode));
    move(lifted, false);
    press();
    catchUp();

    // Only what is still held goes down again.
    for (size_t code = 0; code < lifted.size(); ++code) {
        m_restored[code] = lifted[code] && m_held[code] && modifierFlag(x11::virtualKeyOf(int(code)));
        if (m_restored[code]) {
            move(int(code), true);
            keepMenusShut(int(code));
        }
    }
    catchUp();
}

void KeyEventsX11::tap(int code, const KeyStroke* stroke)
{
    move(code, true, stroke);
    move(code, false, stroke);
}

void KeyEventsX11::move(const Keys& codes, bool down)
{
    for (size_t code = 0; code < codes.size(); ++code)
        if (codes[code])
            move(int(code), down);
}

void KeyEventsX11::move(int code, bool down, const KeyStroke* stroke)
{
    m_moved.push_back({ XNextRequest(m_display), code, stroke });
    XTestFakeKeyEvent(m_display, unsigned(code), down, CurrentTime);
}

uint64_t KeyEventsX11::heldFlags() const
{
    uint64_t flags = 0;
    for (size_t code = 0; code < m_held.size(); ++code)
        if (m_held[code])
            flags |= modifierFlag(x11::virtualKeyOf(int(code)));
    return flags;
}

}

std::unique_ptr<KeyEvents> openKeyEventsX11()
{
    Display* const display = XOpenDisplay(nullptr);
    return display ? std::make_unique<KeyEventsX11>(display) : nullptr;
}

}
