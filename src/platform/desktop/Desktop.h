#pragma once

#include <QString>

class QWidget;

// The desktop around the program's windows. Main thread only.
namespace platform::desktop {

// Whether there is one that answers. May be asked before the application is made.
bool isPresent();

// Wishes to the window manager, which forgets them when the window is hidden. To be said again each time it is shown,
// when that event comes, and when they change.
void keepAbove(QWidget& window, bool above);
void showOnAllDesktops(QWidget& window, bool all);
void showInTaskBar(QWidget& window, bool shown);
void letUserResize(QWidget& window, bool may);     // maximising is resizing, too
void keepOutOfTiles(QWidget& window);     // where the others are laid side by side, it has its own place and size

// Shows the window on the current desktop, above the others, with or without the keyboard.
void bringForward(QWidget& window, bool takeKeyboard);

// Moves the pointer to the middle of a view that is shown, and clicks there as the user would.
void click(const QWidget& view);

bool isOnCurrentDesktop(const QWidget& window);

// Whether transparent parts of a window show what is below. Without it they are black.
bool hasCompositor();

// Whether there is a tray of the old kind, which takes an icon's window into its own.
bool hasDockingTray();

// The user's wishes for all programs.
bool prefersDark();
bool prefersStillness();     // no animation

// Posted (platform/tasks/Notifications.h) on the main thread; the first three once somebody has asked for them.
void watch();
inline const QString kCurrentDesktopChanged = QStringLiteral("desktop.currentChanged");
inline const QString kCompositorChanged = QStringLiteral("desktop.compositorChanged");
inline const QString kDockingTrayChanged = QStringLiteral("desktop.dockingTrayChanged");
inline const QString kWishesChanged = QStringLiteral("desktop.wishesChanged");

}
