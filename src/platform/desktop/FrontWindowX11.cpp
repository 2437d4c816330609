/*
 * Finds the window the user works in and moves the keyboard to windows, through properties and
 * messages of the X server. Each call of `frontWindow`, and each change of the active-window
 * property, leads to `look` in the one `Follower`, which sorts the active window into foreign, own
 * or passed over. The result goes into two atomics, from which `typingTarget` answers other
 * threads without touching the follower. Until the first `frontWindow` call has built the
 * follower, both atomics are None and the typing target is simply the active window. Window ids
 * become a `FrontWindow` in `described`, which gives none for a window without a known process.
 */
#include "platform/desktop/FrontWindow.h"

#include <algorithm>
#include <atomic>
#include <thread>

#include <QAbstractNativeEventFilter>
#include <QDeadlineTimer>
#include <QGuiApplication>
#include <QPointer>
#include <QWidget>

#include "platform/desktop/X11.h"
#include "platform/tasks/MainLoop.h"
#include "platform/tasks/Notifications.h"

#include <X11/Xatom.h>
#include <xcb/xproto.h>

namespace platform {

namespace {

constexpr const char* kActive = "_NET_ACTIVE_WINDOW";
constexpr const char* kPassedOver = "passedOver";
// A list beyond this is cut at its end, which in the stacking order is where the topmost windows
// are.
constexpr long kMostWindows = 4096;

// What the follower saw last, for other threads.
std::atomic<Window> lastFront = None;
// The panel or marked window that took the keyboard last. `typingTarget` compares it with the
// active window to know when to answer with `lastFront` instead.
std::atomic<Window> lastPassedOver = None;

// Some panels take the keyboard when the program's icon in them is clicked. The user still works in the window before.
bool isDesktopPanel(Window window)
{
    const auto types = x11::numbers(window, "_NET_WM_WINDOW_TYPE", XA_ATOM, 1);
    return !types.empty() && types.front() == x11::atom("_NET_WM_WINDOW_TYPE_DOCK");
}

// Remembers the last window that had the keyboard.
class Follower : public QAbstractNativeEventFilter {
public:
    Follower() { qApp->installNativeEventFilter(this); }

    bool nativeEventFilter(const QByteArray&, void* message, qintptr*) override
    {
        const auto* event = static_cast<const xcb_generic_event_t*>(message);
        // The mask drops the top bit, which marks events that another client sent, so that those
        // match too.
        if ((event->response_type & 0x7F) == XCB_PROPERTY_NOTIFY
            && reinterpret_cast<const xcb_property_notify_event_t*>(event)->atom == m_active)
            look();
        // False lets Qt handle the event as well.
        return false;
    }

    // With no active window none of the branches applies, so the last front window stays through
    // the moment between two. A panel or a marked window of ours changes nothing but
    // `lastPassedOver`.
    Window look()
    {
        const Window active = x11::activeWindow();
        QWidget* own = QWidget::find(active);
        if (active && !own && !isDesktopPanel(active)) {
            m_foreign = active;
            m_own = nullptr;
        } else if (own && !own->property(kPassedOver).toBool()) {
            m_own = own;
        } else if (active) {
            lastPassedOver = active;
        }
        // Once our own window is hidden or destroyed, the foreign window used before it is the
        // front one again. `internalWinId` reads the id without creating a native window.
        const Window front = m_own && m_own->isVisible() ? m_own->internalWinId() : m_foreign;
        // The first window found is not announced, as there was none before it. Later calls that
        // find the same window stay silent too.
        if (const Window before = lastFront.exchange(front); before && before != front)
            onMain([] { post(kFrontWindowChanged); });
        return front;
    }

private:
    const Atom m_active = x11::atom(kActive);
    Window m_foreign = None;
    QPointer<QWidget> m_own;     // our own window that has had the keyboard since then
};

// Id 0 is not looked up, so without an X server, where the active window is None, the result is
// none before any query is made.
std::optional<FrontWindow> described(Window id)
{
    FrontWindow window { .id = id, .process = id ? x11::processOf(id) : 0, .windowClass = {}, .title = {} };
    if (!window.process)
        return std::nullopt;
    // The property holds the name and the class, each ended by a zero byte.
    const std::string names = x11::text(window.id, "WM_CLASS");
    // For "xterm\0XTerm\0" the zero is at 5, so the class starts at 6 and `c_str` ends it at the
    // next zero. Without a zero byte, `npos + 1` wraps to 0 and the whole text is taken.
    window.windowClass = QString::fromUtf8(names.substr(std::min(names.find('\0') + 1, names.size())).c_str());
    for (const char* name : { "_NET_WM_NAME", "WM_NAME" })
        if (window.title.isEmpty())
            window.title = QString::fromStdString(x11::text(window.id, name));
    for (const char* name : { "_GTK_APPLICATION_ID", "_KDE_NET_WM_DESKTOP_FILE" })
        if (window.applicationId.isEmpty())
            window.applicationId = QString::fromStdString(x11::text(window.id, name));
    return window;
}

Window typingTarget()
{
    const Window active = x11::activeWindow();
    return active && active == lastPassedOver ? lastFront.load() : active;
}

void askForKeyboard(const FrontWindow& window)
{
    // A window that has the keyboard already is not asked for again.
    if (!hasKeyboard(window))
        x11::ask(window.id, kActive, { x11::kFromPager, CurrentTime, 0 });
}

}

std::optional<FrontWindow> frontWindow()
{
    expectMainThread();
    if (!x11::display())
        return std::nullopt;
    // Built after the check for a display, since its constructor needs the connection to look up
    // the atom.
    static Follower follower;
    return described(follower.look());
}

// The server lists the lowest window first, and inserting each at the front turns that round: A,
// B, C becomes C, B, A.
std::vector<FrontWindow> allWindows()
{
    std::vector<FrontWindow> windows;
    if (x11::display())
        for (const Window id :
            x11::numbers(DefaultRootWindow(x11::display()), "_NET_CLIENT_LIST_STACKING", XA_WINDOW, kMostWindows))
            if (const auto window = described(id))
                windows.insert(windows.begin(), *window);
    return windows;
}

std::optional<FrontWindow> typingWindow()
{
    return described(typingTarget());
}

// True where a window manager runs and the typing target is not among its windows, which includes
// a target of None.
bool keysGoNowhere()
{
    if (!x11::display())
        return false;
    const Window root = DefaultRootWindow(x11::display());
    const auto managed = x11::numbers(root, "_NET_CLIENT_LIST", XA_WINDOW, kMostWindows);
    return !x11::numbers(root, "_NET_SUPPORTING_WM_CHECK", XA_WINDOW, 1).empty()
        && std::ranges::find(managed, typingTarget()) == managed.end();
}

std::optional<QString> ownSelectedText(const FrontWindow& window)
{
    const QWidget* own = QWidget::find(window.id);
    if (!own)
        return std::nullopt;
    const QWidget* field = own->focusWidget();
    // An empty string means that the window is ours but has no field or no selection, unlike none
    // above.
    return field ? field->inputMethodQuery(Qt::ImCurrentSelection).toString() : QString();
}

bool hasKeyboard(const FrontWindow& window)
{
    return x11::activeWindow() == window.id;
}

unsigned long keyboardFocus()
{
    Window focus = None;
    int revert = 0;
    if (x11::display())
        XGetInputFocus(x11::display(), &focus, &revert);
    // May also be `PointerRoot`, which is no window, and may be a child of the window that
    // `hasKeyboard` compares.
    return focus;
}

bool giveKeyboard(const FrontWindow& window, double seconds)
{
    askForKeyboard(window);
    return turnUntil([&window] { return hasKeyboard(window); }, seconds);
}

bool awaitKeyboard(const FrontWindow& window)
{
    askForKeyboard(window);
    // The keyboard is checked before the deadline, and the pause of 2 ms comes after both, so a
    // window that has it already costs no wait.
    for (const QDeadlineTimer deadline(200); !hasKeyboard(window);
         std::this_thread::sleep_for(std::chrono::milliseconds(2)))
        if (deadline.hasExpired())
            return false;
    return true;
}

void passOver(QWidget& window)
{
    // `look` reads this when the window becomes active. Mark it before it first gets the keyboard,
    // as one already remembered in `m_own` is not forgotten here.
    window.setProperty(kPassedOver, true);
}

}
