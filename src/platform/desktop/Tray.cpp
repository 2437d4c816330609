/*
 * Finds out whether the desktop has a tray, waits for one, and tells whether it is dark. `hasTray`
 * asks for a docking tray first and then the watcher service on the session bus. A `TrayLookout`
 * repeats that question at each sign of a new tray and runs its task at most once.
 */
#include "platform/desktop/Tray.h"

#include <utility>

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusReply>
#include <QDBusServiceWatcher>
#include <QDBusVariant>
#include <QString>
#include <QStringList>

#include "platform/desktop/Desktop.h"
#include "platform/tasks/MainLoop.h"

namespace platform {

namespace {

const QString kWatcher = QStringLiteral("org.kde.StatusNotifierWatcher");
const QString kPath = QStringLiteral("/StatusNotifierWatcher");

// Looks for a tray of either kind: one on the session bus, or one that takes windows.
class TrayLookout : public QObject {
    Q_OBJECT

public:
    explicit TrayLookout(std::function<void()> task)
        : m_task(std::move(task))
        , m_services(kWatcher, QDBusConnection::sessionBus(), QDBusServiceWatcher::WatchForRegistration)
        , m_docking(observe(desktop::kDockingTrayChanged, [this] { look(); }))
    {
        desktop::watch();
        connect(&m_services, &QDBusServiceWatcher::serviceRegistered, this, &TrayLookout::look);
        QDBusConnection::sessionBus().connect(
            kWatcher, kPath, kWatcher, "StatusNotifierHostRegistered", this, SLOT(look()));
        // Asked after the subscriptions are in place, so a tray that appears in between is not
        // missed. If there is one already, the task runs here, before `whenThereIsATray` has
        // returned its Observation.
        look();
    }

private slots:
    void look()
    {
        expectMainThread();
        if (!m_task || !hasTray())
            return;
        // Emptying `m_task` first keeps later signals from running the task again. Nothing of the
        // object is used after the call.
        const std::function<void()> task = std::exchange(m_task, {});
        task();
    }

private:
    std::function<void()> m_task;
    QDBusServiceWatcher m_services;
    Observation m_docking;
};

}

bool hasTray()
{
    if (desktop::hasDockingTray())
        return true;
    constexpr int kPatience = 200;     // milliseconds
    QDBusMessage question = QDBusMessage::createMethodCall(kWatcher, kPath, "org.freedesktop.DBus.Properties", "Get");
    question << kWatcher << "IsStatusNotifierHostRegistered";
    // The question must not itself start a watcher service.
    question.setAutoStartService(false);
    // Blocks the caller for up to 200 ms. An error or a timeout counts as no tray.
    const QDBusReply<QDBusVariant> answer = QDBusConnection::sessionBus().call(question, QDBus::Block, kPatience);
    return answer.isValid() && answer.value().variant().toBool();
}

// The lookout lives as long as the returned Observation is held, and dropping that ends the wait.
Observation whenThereIsATray(std::function<void()> task)
{
    return std::make_shared<TrayLookout>(std::move(task));
}

bool trayIsDark()
{
    // Desktops whose panel is light or dark as their windows are. On all others it is dark.
    static const QStringList followers { "KDE", "LXQt", "LXDE", "MATE" };
    // The variable may hold several names: "ubuntu:GNOME" gives two, neither is a follower, and
    // the answer is dark. An unset variable gives the same.
    const QStringList desktops = qEnvironmentVariable("XDG_CURRENT_DESKTOP").split(':');
    for (const QString& name : desktops)
        if (followers.contains(name))
            return desktop::prefersDark();
    return true;
}

}

#include "Tray.moc"
