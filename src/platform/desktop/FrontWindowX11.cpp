#include "platform/desktop/FrontWindow.h"

#include <algorithm>

#include <QAbstractNativeEventFilter>
#include <QGuiApplication>
#include <QPointer>
#include <QWidget>

#include "platform/desktop/X11.h"
#include "platform/tasks/MainLoop.h"

#include <X11/Xatom.h>
#include <xcb/xproto.h>

namespace platform {

namespace {

constexpr const char* kActive = "_NET_ACTIVE_WINDOW";
constexpr const char* kPassedOver = "passedOver";

Window activeWindow()
{
    const std::vector<unsigned long> active = x11::numbers(DefaultRootWindow(x11::display()), kActive, XA_WINDOW);
    return active.empty() ? None : active.front();
}

// Remembers the last window that had the keyboard.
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
        const Window active = activeWindow();
        QWidget* own = QWidget::find(active);
        if (active && !own) {
            m_foreign = active;
            m_own = nullptr;
        } else if (own && !own->property(kPassedOver).toBool()) {
            m_own = own;
        }
        return m_own && m_own->isVisible() ? m_own->internalWinId() : m_foreign;
    }

private:
    const Atom m_active = x11::atom(kActive);
    Window m_foreign = None;
    QPointer<QWidget> m_own;     // had the keyboard after that one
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

void passOver(QWidget& window)
{
    window.setProperty(kPassedOver, true);
}

std::optional<QString> ownSelectedText(const FrontWindow& window)
{
    const QWidget* own = QWidget::find(window.id);
    if (!own)
        return std::nullopt;
    const QWidget* field = own->focusWidget();
    return field ? field->inputMethodQuery(Qt::ImCurrentSelection).toString() : QString();
}

bool giveKeyboard(const FrontWindow& window, double seconds)
{
    if (activeWindow() == window.id)
        return true;
    x11::ask(window.id, kActive, { x11::kFromPager, CurrentTime, 0 });
    return turnUntil([&window] { return activeWindow() == window.id; }, seconds);
}

}
