#pragma once

#include <optional>

#include <QString>

#include <sys/types.h>

namespace platform {

// A window of another program.
struct FrontWindow {
    unsigned long id = 0;
    pid_t process = 0;
    QString windowClass;
    QString title;
};

// The window that the user works in: the one that has the keyboard, or had it before a window of this program took it.
// Looked after from the first call on, so call it once when the program starts. Main thread only.
std::optional<FrontWindow> frontWindow();

// Gives the window the keyboard unless it has it; false when it does not get it within the seconds. Turns the main loop.
bool giveKeyboard(const FrontWindow& window, double seconds);

}
