/*
 * Places the program's own windows by those of others: it takes the middle of a window in the
 * server's pixels and looks for the screen that contains it. `middle` rejects hidden and tiny
 * windows, so both screen searches skip them. `coversAll` works apart from this, on the state of
 * the active window alone.
 */
#include "platform/desktop/OtherWindows.h"

#include <algorithm>
#include <map>

#include <QGuiApplication>
#include <QScreen>

#include "platform/desktop/FrontWindow.h"
#include "platform/desktop/X11.h"

#include <X11/Xatom.h>

namespace platform {

namespace {

constexpr int kLeastSide = 40;     // anything smaller is no window to work in

// In the server's pixels; none for a window that is not to be seen.
std::optional<QPoint> middle(Window window)
{
    XWindowAttributes facts {};
    if (!XGetWindowAttributes(x11::display(), window, &facts) || facts.map_state != IsViewable
        || std::min(facts.width, facts.height) <= kLeastSide)
        return std::nullopt;
    QPoint point;
    Window child = None;
    // Turns the middle from the window's own coordinates into those of the root: a window of 800 x
    // 600 with its corner at (100, 50) gives (400, 300), then (500, 350).
    XTranslateCoordinates(
        x11::display(), window, facts.root, facts.width / 2, facts.height / 2, &point.rx(), &point.ry(), &child);
    return point;
}

// Qt scales the size of a screen, but not its corner.
QScreen* screenAt(const QPoint& pixel)
{
    // A screen at (1920, 0) of 1280 x 720 with a ratio of 1.5 covers 1920 x 1080 pixels, so x from
    // 1920 to 3839 lies on it.
    for (QScreen* screen : QGuiApplication::screens())
        if (QRect(screen->geometry().topLeft(), screen->size() * screen->devicePixelRatio()).contains(pixel))
            return screen;
    return nullptr;
}

}

QScreen* mainScreen()
{
    const std::optional<FrontWindow> front = frontWindow();
    const std::optional<QPoint> point = front ? middle(front->id) : std::nullopt;
    QScreen* screen = point ? screenAt(*point) : nullptr;
    // Falls back when there is no front window, when it is hidden or too small, or when its middle
    // lies off every screen.
    return screen ? screen : QGuiApplication::primaryScreen();
}

QScreen* screenShowing(const std::vector<pid_t>& processes)
{
    if (!x11::display())
        return nullptr;
    std::map<pid_t, QPoint> topmost;
    for (const Window window :
        x11::numbers(DefaultRootWindow(x11::display()), "_NET_CLIENT_LIST_STACKING", XA_WINDOW, 1024)) {
        const pid_t process = x11::processOf(window);
        if (std::ranges::find(processes, process) == processes.end())
            continue;
        if (const std::optional<QPoint> point = middle(window))
            topmost[process] = *point;     // the topmost window comes last
    }
    // The order of `processes` decides, not the stacking: the first one whose window lies on a
    // screen wins, even if a later one has a window above it.
    for (const pid_t process : processes)
        if (QScreen* screen = topmost.contains(process) ? screenAt(topmost[process]) : nullptr)
            return screen;
    return nullptr;
}

bool coversAll()
{
    const Window active = x11::activeWindow();
    // For i3 the mere presence of the property counts, not its number.
    return active
        && (std::ranges::count(
                x11::numbers(active, "_NET_WM_STATE", XA_ATOM, 32), x11::atom("_NET_WM_STATE_FULLSCREEN"))
            || !x11::numbers(active, "I3_FLOATING_WINDOW", XA_CARDINAL).empty());
}

}
