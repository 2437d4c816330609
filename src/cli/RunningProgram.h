#pragma once

#include <optional>

#include "platform/desktop/FrontWindow.h"

// The other programs that modes look into and drive.
namespace RunningProgram {

// Its topmost window. It is named by its process id, its desktop entry or the class of its windows.
std::optional<platform::FrontWindow> find(const QString& name);

// Turns the main loop while it waits; false when the window does not come.
bool bringForward(const platform::FrontWindow& window);

}
