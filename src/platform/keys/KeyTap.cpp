#include "platform/keys/KeyTap.h"

#include "platform/keys/KeyEvents.h"
#include "platform/keys/Trust.h"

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

bool KeyTap::canTake(const Shortcut& shortcut)
{
    if (!isTrusted())
        return true;
    bool isFree = false;
    KeyEvents& events = KeyEvents::shared();
    events.thread().runAndWait([&] {
        isFree = !events.isTaken(shortcut) && events.grab(shortcut);
        if (isFree)
            events.ungrab(shortcut);
    });
    return isFree;
}

void KeyTap::invalidate()
{
    if (isValid())
        KeyEvents::shared().thread().runAndWait([this] { KeyEvents::shared().remove(this); });
}

void onTapThreadAfter(double seconds, Task task)
{
    KeyEvents::shared().thread().after(seconds, std::move(task));
}

std::unique_ptr<KeyReceiver> KeyReceiver::open(KeyTap::Handler handler)
{
    return KeyEvents::shared().openReceiver(std::move(handler));
}

}
