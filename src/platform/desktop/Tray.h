#pragma once

namespace platform {

// Whether icons in the tray lie on a dark ground and want a light ink.
bool trayIsDark();

}
