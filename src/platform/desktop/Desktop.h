#pragma once

#include <QString>

class QWidget;

// The desktop around the program's windows. Main thread only.
namespace platform::desktop {

// Whether there is one that answers. May be asked before the application is made.
bool isPresent();

// Wishes to the window manager. They hold for a window not yet shown, too.
void keepAbove(QWidget& window, bool above);
void showOnAllDesktops(QWidget& window, bool all);

// Lists the window in the task bar or not. To be said again each time it is shown, when that event comes.
void showInTaskBar(QWidget& window, bool shown);

// Shows the window on the current desktop, above the others, with or without the keyboard.
void bringForward(QWidget& window, bool takeKeyboard);

// Moves the pointer to the middle of a view that is shown, and clicks there as the user would.
void click(const QWidget& view);

bool isOnCurrentDesktop(const QWidget& window);

// Whether transparent parts of a window show what is below. Without it they are black.
bool hasCompositor();

// The user's wishes for all programs.
bool prefersDark();
bool prefersStillness();     // no animation

// Posted (platform/tasks/Notifications.h) on the main thread; the first one once somebody has asked for it.
void watchCurrentDesktop();
inline const QString kCurrentDesktopChanged = QStringLiteral("desktop.currentChanged");
inline const QString kWishesChanged = QStringLiteral("desktop.wishesChanged");

}
