#include "platform/desktop/Desktop.h"

#include <QAbstractNativeEventFilter>
#include <QGuiApplication>
#include <QScreen>
#include <QWidget>
#include <QWindow>

#include "platform/desktop/X11.h"
#include "platform/tasks/Notifications.h"

#include <X11/Xatom.h>
#include <X11/extensions/XTest.h>
#include <X11/extensions/Xfixes.h>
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

// Whether the window manager has taken the window over. From then on wishes go to it as messages; before that it reads
// them from the window's properties.
bool isManaged(const QWidget& window)
{
    return window.windowHandle() && window.windowHandle()->isVisible();
}

void set(const QWidget& window, const char* property, Atom type, const std::vector<unsigned long>& numbers)
{
    XChangeProperty(display(), window.internalWinId(), atom(property), type, 32, PropModeReplace,
        reinterpret_cast<const unsigned char*>(numbers.data()), int(numbers.size()));
}

// Adds one to the atoms of a property, or takes it away.
void setAmong(const QWidget& window, const char* property, Atom wanted, bool isHeld)
{
    constexpr long kMost = 32;
    std::vector<unsigned long> atoms = x11::numbers(window.internalWinId(), property, XA_ATOM, kMost);
    std::erase(atoms, wanted);
    if (isHeld)
        atoms.push_back(wanted);
    set(window, property, XA_ATOM, atoms);
}

void setState(const QWidget& window, const char* state, bool isHeld)
{
    if (!display() || !window.internalWinId())
        return;
    if (isManaged(window))
        ask(window.internalWinId(), "_NET_WM_STATE", { isHeld, long(atom(state)), 0 });
    else
        setAmong(window, "_NET_WM_STATE", atom(state), isHeld);
}

void putOnDesktop(const QWidget& window, unsigned long desktop)
{
    ask(window.internalWinId(), "_NET_WM_DESKTOP", { long(desktop), x11::kFromPager });
}

// Puts a window that has just been shown at its place again: some window managers leave room for a frame.
void moveTo(const QWidget& window, const QPoint& place)
{
    // Qt scales what lies on a screen, but not the screen's corner.
    const QPoint corner = window.screen()->geometry().topLeft();
    const QPoint pixel = corner + (place - corner) * window.devicePixelRatio();
    XMoveWindow(display(), window.internalWinId(), pixel.x(), pixel.y());
}

// Each service that a screen has only once owns a selection of that name.
Atom serviceOf(const char* name)
{
    return atom((name + ("_S" + std::to_string(DefaultScreen(display())))).c_str());
}

constexpr const char* kCompositor = "_NET_WM_CM";
constexpr const char* kTray = "_NET_SYSTEM_TRAY";

bool isThere(const char* service)
{
    return display() && XGetSelectionOwner(display(), serviceOf(service)) != None;
}

class DesktopFilter : public QAbstractNativeEventFilter {
public:
    DesktopFilter()
    {
        int error = 0;
        XFixesQueryExtension(display(), &m_ownerChanged, &error);
        m_ownerChanged += XFixesSelectionNotify;
        for (const Service& service : m_services)
            XFixesSelectSelectionInput(display(), DefaultRootWindow(display()), serviceOf(service.name),
                XFixesSetSelectionOwnerNotifyMask | XFixesSelectionWindowDestroyNotifyMask
                    | XFixesSelectionClientCloseNotifyMask);
        qApp->installNativeEventFilter(this);
    }

    bool nativeEventFilter(const QByteArray&, void* message, qintptr*) override
    {
        const auto* event = static_cast<const xcb_generic_event_t*>(message);
        const int type = event->response_type & 0x7F;
        if (type == XCB_PROPERTY_NOTIFY) {
            const auto* change = reinterpret_cast<const xcb_property_notify_event_t*>(event);
            if (change->atom == m_current && change->window == DefaultRootWindow(display()))
                post(kCurrentDesktopChanged);
        } else if (type == m_ownerChanged) {     // also sent for selections that only Qt follows
            for (Service& service : m_services)
                if (const bool now = isThere(service.name); std::exchange(service.isThere, now) != now)
                    post(service.changed);
        }
        return false;
    }

private:
    const Atom m_current = atom("_NET_CURRENT_DESKTOP");
    struct Service {
        const char* name;
        QString changed;
        bool isThere;
    } m_services[2] = {
        { kCompositor, kCompositorChanged, isThere(kCompositor) },
        { kTray, kDockingTrayChanged, isThere(kTray) },
    };
    int m_ownerChanged = 0;
};

}

bool isPresent()
{
    // Kept open: a server whose last client leaves may start anew.
    static const Display* const answering = qEnvironmentVariableIsEmpty("DISPLAY") ? nullptr : XOpenDisplay(nullptr);
    return answering != nullptr;
}

// Not by Qt's flag for it: when that changes, the next show makes another X window behind the widget's back.
void keepAbove(QWidget& window, bool above)
{
    setState(window, "_NET_WM_STATE_ABOVE", above);
}

void showOnAllDesktops(QWidget& window, bool all)
{
    if (!display() || !window.internalWinId())
        return;
    if (isManaged(window))
        putOnDesktop(window, all ? kAllDesktops : currentDesktop());
    else if (all)
        set(window, "_NET_WM_DESKTOP", XA_CARDINAL, { kAllDesktops });
    else
        XDeleteProperty(display(), window.internalWinId(), atom("_NET_WM_DESKTOP"));
    if (!all)     // some window managers set this state, too, for a window on all desktops
        setState(window, "_NET_WM_STATE_STICKY", false);
}

void showInTaskBar(QWidget& window, bool shown)
{
    setState(window, "_NET_WM_STATE_SKIP_TASKBAR", !shown);
}

void letUserResize(QWidget& window, bool may)
{
    if (!display() || !window.internalWinId())
        return;
    // Flags that tell which of the next fields count, then functions, decorations, mode and state.
    constexpr const char* kHints = "_MOTIF_WM_HINTS";
    constexpr unsigned long kFunctions = 1;
    constexpr unsigned long kMove = 4, kMinimize = 8, kClose = 32;
    std::vector<unsigned long> hints = x11::numbers(window.internalWinId(), kHints, atom(kHints), 5);
    hints.resize(5);
    hints[0] = may ? hints[0] & ~kFunctions : hints[0] | kFunctions;
    hints[1] = kMove | kMinimize | kClose;
    set(window, kHints, atom(kHints), hints);
}

// Most go by the first type that they know. Those that lay out tiles look for this one among all.
void keepOutOfTiles(QWidget& window)
{
    if (display() && window.internalWinId())
        setAmong(window, "_NET_WM_WINDOW_TYPE", atom("_NET_WM_WINDOW_TYPE_DIALOG"), true);
}

void bringForward(QWidget& window, bool takeKeyboard)
{
    const bool elsewhere = window.isVisible() && !isOnCurrentDesktop(window);
    window.setAttribute(Qt::WA_ShowWithoutActivating, !takeKeyboard);
    if (QWindow* made = window.windowHandle())     // Qt passes the attribute on only when it makes the window
        made->setProperty("_q_showWithoutActivating", !takeKeyboard);
    const bool isNew = !window.isVisible();
    const QPoint place = window.pos();
    window.show();
    if (isNew && display() && window.windowFlags().testFlag(Qt::FramelessWindowHint))
        moveTo(window, place);
    if (elsewhere)
        putOnDesktop(window, currentDesktop());
    // A new window is on top already, and some window managers give the keyboard to a window that is raised.
    if (takeKeyboard || !isNew)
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
    return isThere(kCompositor);
}

bool hasDockingTray()
{
    return isThere(kTray);
}

void watch()
{
    if (display())
        static DesktopFilter filter;
}

}
