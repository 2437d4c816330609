#include "platform/desktop/FrontWindow.h"

#include <algorithm>

#include <QAbstractNativeEventFilter>
#include <QGuiApplication>
#include <QWidget>

#include "platform/desktop/X11.h"
#include "platform/tasks/MainLoop.h"

#include <X11/Xatom.h>
#include <xcb/xproto.h>

namespace platform {

namespace {

constexpr const char* kActive = "_NET_ACTIVE_WINDOW";

Window activeWindow()
{
    const std::vector<unsigned long> active = x11::numbers(DefaultRootWindow(x11::display()), kActive, XA_WINDOW);
    return active.empty() ? None : active.front();
}

// Remembers the last window of another program that had the keyboard.
class Follower : public QAbstractNativeEventFilter {
public:
    Follower() { qApp->installNativeEventFilter(this); }

    bool nativeEventFilter(const QByteArray&, void* message, qintptr*) override
    {
        const auto* event = static_cast<const xcb_generic_event_t*>(message);
        if ((event->response_type & 0x7F) == XCB_PROPERTY_NOTIFY
            && reinterpret_cast<const xcb_property_notify_event_t*>(event)->atom == m_active)
            look();
        return false;
    }

    Window look()
    {
        // Between two windows there is none for a moment.
        if (const Window active = activeWindow(); active && !QWidget::find(active))
            m_last = active;
        return m_last;
    }

private:
    const Atom m_active = x11::atom(kActive);
    Window m_last = None;
};

}

std::optional<FrontWindow> frontWindow()
{
    if (!x11::display())
        return std::nullopt;
    static Follower follower;
    FrontWindow window { .id = follower.look(), .windowClass = {}, .title = {} };
    window.process = window.id ? x11::processOf(window.id) : 0;
    if (!window.process)
        return std::nullopt;
    // The property holds the name and the class, each ended by a zero byte.
    const std::string names = x11::text(window.id, "WM_CLASS");
    window.windowClass = QString::fromUtf8(names.substr(std::min(names.find('\0') + 1, names.size())).c_str());
    for (const char* name : { "_NET_WM_NAME", "WM_NAME" })
        if (window.title.isEmpty())
            window.title = QString::fromStdString(x11::text(window.id, name));
    return window;
}

bool giveKeyboard(const FrontWindow& window, double seconds)
{
    if (activeWindow() == window.id)
        return true;
    x11::ask(window.id, kActive, { x11::kFromPager, CurrentTime, 0 });
    return turnUntil([&window] { return activeWindow() == window.id; }, seconds);
}

}
