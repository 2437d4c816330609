#pragma once

#include <functional>

#include "platform/tasks/Notifications.h"

namespace platform {

// Whether there is one now. The toolkit must not be asked, nor an icon be made, before this is true: it looks only once
// which kind of tray there is.
bool hasTray();

// Calls once there is a tray, which may start long after the program.
[[nodiscard]] Observation whenThereIsATray(std::function<void()> task);

// Whether icons in the tray lie on a dark ground and want a light ink.
bool trayIsDark();

}
