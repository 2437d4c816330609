#include "platform/desktop/Desktop.h"

#include <QAbstractNativeEventFilter>
#include <QGuiApplication>
#include <QWidget>
#include <QWindow>

#include "platform/desktop/X11.h"
#include "platform/tasks/Notifications.h"

#include <X11/Xatom.h>
#include <X11/extensions/XTest.h>
#include <xcb/xproto.h>

namespace platform::desktop {

using x11::ask;
using x11::atom;
using x11::display;

namespace {

constexpr unsigned long kAllDesktops = 0xFFFFFFFF;

unsigned long number(Window window, const char* property, unsigned long otherwise)
{
    const std::vector<unsigned long> numbers = x11::numbers(window, property, XA_CARDINAL);
    return numbers.empty() ? otherwise : numbers.front();
}

unsigned long currentDesktop()
{
    return number(DefaultRootWindow(display()), "_NET_CURRENT_DESKTOP", 0);
}

void putOnDesktop(const QWidget& window, unsigned long desktop)
{
    ask(window.internalWinId(), "_NET_WM_DESKTOP", { long(desktop), x11::kFromPager });
}

class DesktopFilter : public QAbstractNativeEventFilter {
public:
    bool nativeEventFilter(const QByteArray&, void* message, qintptr*) override
    {
        const auto* event = static_cast<const xcb_generic_event_t*>(message);
        if ((event->response_type & 0x7F) != XCB_PROPERTY_NOTIFY)
            return false;
        const auto* change = reinterpret_cast<const xcb_property_notify_event_t*>(event);
        if (change->atom == m_current && change->window == DefaultRootWindow(display()))
            post(kCurrentDesktopChanged);
        return false;
    }

private:
    const Atom m_current = atom("_NET_CURRENT_DESKTOP");
};

}

bool isPresent()
{
    // Kept open: a server whose last client leaves may start anew.
    static const Display* const answering = qEnvironmentVariableIsEmpty("DISPLAY") ? nullptr : XOpenDisplay(nullptr);
    return answering != nullptr;
}

void keepAbove(QWidget& window, bool above)
{
    // QWidget's own setter would hide a shown window.
    window.overrideWindowFlags(window.windowFlags().setFlag(Qt::WindowStaysOnTopHint, above));
    if (QWindow* shown = window.windowHandle())
        shown->setFlag(Qt::WindowStaysOnTopHint, above);
}

void showOnAllDesktops(QWidget& window, bool all)
{
    if (!display() || !window.internalWinId())
        return;
    if (window.isVisible())
        return putOnDesktop(window, all ? kAllDesktops : currentDesktop());
    if (all)
        XChangeProperty(display(), window.internalWinId(), atom("_NET_WM_DESKTOP"), XA_CARDINAL, 32, PropModeReplace,
            reinterpret_cast<const unsigned char*>(&kAllDesktops), 1);
    else
        XDeleteProperty(display(), window.internalWinId(), atom("_NET_WM_DESKTOP"));
}

void showInTaskBar(QWidget& window, bool shown)
{
    if (!display() || !window.internalWinId())
        return;
    constexpr long kRemove = 0, kAdd = 1;
    const Atom skip = atom("_NET_WM_STATE_SKIP_TASKBAR");
    ask(window.internalWinId(), "_NET_WM_STATE", { shown ? kRemove : kAdd, long(skip), 0 });
    if (!shown)     // a window that is not on the screen yet
        XChangeProperty(display(), window.internalWinId(), atom("_NET_WM_STATE"), XA_ATOM, 32, PropModeAppend,
            reinterpret_cast<const unsigned char*>(&skip), 1);
}

void bringForward(QWidget& window, bool takeKeyboard)
{
    const bool elsewhere = window.isVisible() && !isOnCurrentDesktop(window);
    window.setAttribute(Qt::WA_ShowWithoutActivating, !takeKeyboard);
    if (QWindow* made = window.windowHandle())     // Qt passes the attribute on only when it makes the window
        made->setProperty("_q_showWithoutActivating", !takeKeyboard);
    window.show();
    if (elsewhere)
        putOnDesktop(window, currentDesktop());
    window.raise();
    if (!takeKeyboard)
        return;
    if (display())
        ask(window.internalWinId(), "_NET_ACTIVE_WINDOW", { x11::kFromPager, CurrentTime, 0 });
    else
        window.activateWindow();
}

void click(const QWidget& view)
{
    if (!display())
        return;
    const QPoint middle = view.mapTo(view.window(), view.rect().center()) * view.devicePixelRatio();
    XWarpPointer(display(), None, view.window()->internalWinId(), 0, 0, 0, 0, middle.x(), middle.y());
    constexpr unsigned long kPause = 30;     // milliseconds that the server waits before each
    for (const bool down : { true, false })
        XTestFakeButtonEvent(display(), Button1, down, kPause);
    XFlush(display());
}

bool isOnCurrentDesktop(const QWidget& window)
{
    if (!display() || !window.internalWinId())
        return true;
    const unsigned long own = number(window.internalWinId(), "_NET_WM_DESKTOP", kAllDesktops);
    return own == kAllDesktops || own == currentDesktop();
}

bool hasCompositor()
{
    if (!display())
        return false;
    const QByteArray selection = "_NET_WM_CM_S" + QByteArray::number(DefaultScreen(display()));
    return XGetSelectionOwner(display(), atom(selection.constData())) != None;
}

void watchCurrentDesktop()
{
    if (!display())
        return;
    static DesktopFilter filter;
    qApp->installNativeEventFilter(&filter);
}

}
