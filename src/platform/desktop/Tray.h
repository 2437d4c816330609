#pragma once

#include <functional>

#include "platform/tasks/Notifications.h"

namespace platform {

// Calls once there is a tray, which may start long after the program. No icon must be made before: the toolkit looks
// only once which kind of tray there is.
[[nodiscard]] Observation whenThereIsATray(std::function<void()> task);

// Whether icons in the tray lie on a dark ground and want a light ink.
bool trayIsDark();

}
