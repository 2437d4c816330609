#pragma once

#include <optional>
#include <vector>

#include <QString>

#include <sys/types.h>

class QWidget;

namespace platform {

// A window of any program, this one included.
struct FrontWindow {
    unsigned long id = 0;
    pid_t process = 0;
    QString windowClass;
    QString title;
    QString applicationId {};     // of its desktop entry, where its toolkit says so
};

// The window that the user works in: the one that has the keyboard, or had it before one took it that is passed over.
// Looked after from the first call on, so call it once when the program starts. Main thread only.
std::optional<FrontWindow> frontWindow();

// Posted on the main thread when another window has become the front one.
inline const QString kFrontWindowChanged = QStringLiteral("quorvane.frontWindowChanged");

// Those of all programs, the topmost first.
std::vector<FrontWindow> allWindows();

// A window of ours that serves the work in other windows, and never counts as the front one.
void passOver(QWidget& window);

// What is selected in the field of our own that has or last had the keyboard; none for another program's window.
std::optional<QString> ownSelectedText(const FrontWindow& window);

// Gives the window the keyboard unless it has it; false when it does not get it within the seconds. Turns the main loop.
bool giveKeyboard(const FrontWindow& window, double seconds);

// The window that dictated text goes to: `frontWindow`, but none while no window at all has the keyboard. Any thread,
// like those that follow.
std::optional<FrontWindow> typingWindow();
bool hasKeyboard(const FrontWindow& window);
unsigned long keyboardFocus();     // stands for the very part of a window that gets the keys

// Whether it is certain that keys would reach no window. Without a window manager nothing is.
bool keysGoNowhere();

// `giveKeyboard` that blocks instead, 0.2 s at most.
bool awaitKeyboard(const FrontWindow& window);

}
