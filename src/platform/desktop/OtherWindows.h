#pragma once

#include <vector>

#include <sys/types.h>

class QScreen;

// What the program's own windows need to know of the others to find their place. Main thread only.
namespace platform {

// The main screen: the one that shows the front window, else the first. None without any.
QScreen* mainScreen();

// The screen with the topmost window of the first of these processes that shows one; none when none does.
QScreen* screenShowing(const std::vector<pid_t>& processes);

// Whether the window that has the keyboard covers even those that are to stay above: one that fills the screen does, and
// under i3 one that floats.
bool coversAll();

}
