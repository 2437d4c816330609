#pragma once

namespace platform {

// Whether the desktop's tray takes icons now; it may appear later.
bool hasTray();

// Whether icons in the tray lie on a dark ground and want a light ink.
bool trayIsDark();

}
