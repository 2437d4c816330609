#pragma once

#include <string>
#include <vector>

#include <sys/types.h>

#include <X11/Xlib.h>

// How the files of this folder ask the X server. An answer about a window that is gone is empty.
namespace platform::x11 {

// The connection of the program's own windows; none without an X server. Any thread may ask on it.
Display* display();

Atom atom(const char* name);

// The numbers that a property holds, at most `most`.
std::vector<unsigned long> numbers(
    Window window, const char* property, Atom type, long most = 1, Display* connection = display());
std::string text(Window window, const char* property);

// The window that has the keyboard; None for a moment between two.
Window activeWindow();

// Window managers follow a pager at once, and doubt what an application asks for itself.
inline constexpr long kFromPager = 2;

// Sends a wish about a window to the window manager.
void ask(Window window, const char* message, const std::vector<long>& data);

// The process that made the window, as the server knows it; 0 when it is gone.
pid_t processOf(Window window);

}
