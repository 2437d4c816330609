/*
 * Starts and ends key taps, types keys and tests shortcuts, all by way of the shared KeyEvents.
 * start(), post() and canGrabShortcut() ask isTrusted() first and then wait while the tap thread
 * does the work. The caller owns a tap, and KeyEvents holds a plain pointer to it, so the
 * destructor has to take it off the list.
 */
#include "platform/KeyTap.h"

#include "platform/KeyEvents.h"
#include "platform/KeyPosting.h"
#include "platform/ShortcutGrab.h"
#include "platform/Trust.h"
#include "platform/UserText.h"

namespace platform {

KeyTap::KeyTap(Handler handler, std::optional<Shortcut> shortcut)
    : m_handler(std::move(handler))
    , m_shortcut(shortcut)
{
}

KeyTap::~KeyTap()
{
    invalidate();
}

std::shared_ptr<KeyTap> KeyTap::start(Handler handler, std::optional<Shortcut> shortcut)
{
    if (!isTrusted())
        return nullptr;
    std::shared_ptr<KeyTap> tap(new KeyTap(std::move(handler), shortcut));
    // The task may use locals by reference, as the call returns only after it ran.
    KeyEvents::shared().thread().runAndWait([&] { KeyEvents::shared().add(tap.get()); });
    return tap->isValid() ? tap : nullptr;
}

std::shared_ptr<KeyTap> KeyTap::listen(Handler handler)
{
    return start(std::move(handler), std::nullopt);
}

std::shared_ptr<KeyTap> KeyTap::take(const Shortcut& shortcut, Handler handler)
{
    return start(std::move(handler), shortcut);
}

void KeyTap::invalidate()
{
    // Waits for the removal, because the destructor frees the tap right afterwards.
    if (isValid())
        KeyEvents::shared().thread().runAndWait([this] { KeyEvents::shared().remove(this); });
}

void onTapThreadAfter(double seconds, Task task)
{
    KeyEvents::shared().thread().after(seconds, std::move(task));
}

std::optional<QString> trustProblem()
{
    // Either sign of Wayland is enough: an X display may exist there too, but it does not see the
    // keys typed into native Wayland programs.
    if (qEnvironmentVariable("XDG_SESSION_TYPE") == "wayland" || !qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY"))
        return forL("Quorvane needs an X11 session for its shortcuts.");
    return KeyEvents::shared().problem();
}

bool isTrusted()
{
    return !trustProblem();
}

namespace {

bool post(const KeyStroke& stroke)
{
    if (!isTrusted())
        return false;
    bool posted = false;
    KeyEvents::shared().thread().runAndWait([&] { posted = KeyEvents::shared().post(stroke); });
    return posted;
}

}

bool pressKey(int64_t keyCode, uint64_t flags, int64_t userData)
{
    return post({ { keyCode, flags }, userData });
}

bool moveKey(int64_t keyCode, bool down, uint64_t flags, int64_t userData)
{
    // Exactly one half is set: down gives a press without a release, and its opposite a release
    // alone.
    return post({ { keyCode, flags }, userData, down, !down });
}

std::unique_ptr<KeyReceiver> KeyReceiver::open(KeyTap::Handler handler)
{
    return KeyEvents::shared().openReceiver(std::move(handler));
}

bool canGrabShortcut(int64_t keyCode, uint64_t flags)
{
    const Shortcut shortcut { keyCode, flags };
    if (!isTrusted())
        return true;
    bool isFree = false;
    KeyEvents& events = KeyEvents::shared();
    events.thread().runAndWait([&] {
        // An installed shortcut of the program is ruled out first, since the ungrab after the test
        // would take it from its tap. One task does both steps, so no other task of the thread
        // comes between.
        isFree = !events.isTaken(shortcut) && events.grab(shortcut);
        if (isFree)
            events.ungrab(shortcut);
    });
    return isFree;
}

}
