#include "platform/keys/Trust.h"

#include "platform/keys/KeyEvents.h"
#include "platform/text/UserText.h"

namespace platform {

std::optional<QString> trustProblem()
{
    if (qEnvironmentVariable("XDG_SESSION_TYPE") == "wayland" || !qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY"))
        return forL("Quorvane needs an X11 session for its shortcuts.");
    return KeyEvents::shared().problem();
}

bool isTrusted()
{
    return !trustProblem();
}

}
