#pragma once

#include <functional>

class AppWindow;

// Brings a window up on the desktop the user is looking at, wherever it was before, and lets it settle there.
// While it is being placed it belongs to every desktop; then it gets its own behaviour back.
namespace SpacePlacement {

// How long an activating show waits for the desktop to switch.
inline constexpr double kActivationGrace = 1.0;

// `present` brings the window forward. `settled` is asked for the behaviour when the placement is over; without it
// the window returns to the one it had.
void show(AppWindow& window, bool activating, std::function<int()> settled, const std::function<void()>& present);

bool mayRelease(bool activating, bool spaceChanged, bool graceOver);
int pinnedCount();

}
