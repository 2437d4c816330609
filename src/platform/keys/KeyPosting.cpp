#include "platform/keys/KeyPosting.h"

#include "platform/keys/KeyEvents.h"
#include "platform/keys/Trust.h"

namespace platform {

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
    return post({ { keyCode, flags }, userData, down, !down });
}

}
