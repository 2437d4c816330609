#include "platform/desktop/Tray.h"

#include <utility>

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QDBusServiceWatcher>
#include <QDBusVariant>
#include <QString>
#include <QStringList>

#include "platform/desktop/Desktop.h"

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
        look();
    }

private slots:
    void look()
    {
        if (desktop::hasDockingTray())
            return found();
        QDBusMessage question =
            QDBusMessage::createMethodCall(kWatcher, kPath, "org.freedesktop.DBus.Properties", "Get");
        question << kWatcher << "IsStatusNotifierHostRegistered";
        question.setAutoStartService(false);
        auto* answer = new QDBusPendingCallWatcher(QDBusConnection::sessionBus().asyncCall(question), this);
        connect(answer, &QDBusPendingCallWatcher::finished, this, [this, answer] {
            answer->deleteLater();
            if (const QDBusPendingReply<QDBusVariant> reply = *answer;
                reply.isValid() && reply.value().variant().toBool())
                found();
        });
    }

private:
    void found()
    {
        if (const std::function<void()> task = std::exchange(m_task, {}))
            task();
    }

    std::function<void()> m_task;
    QDBusServiceWatcher m_services;
    Observation m_docking;
};

}

Observation whenThereIsATray(std::function<void()> task)
{
    return std::make_shared<TrayLookout>(std::move(task));
}

bool trayIsDark()
{
    // These paint their panel like their windows; the others paint it dark whatever the windows look like.
    static const QStringList followers { "KDE", "LXQt", "LXDE", "MATE" };
    const QStringList desktops = qEnvironmentVariable("XDG_CURRENT_DESKTOP").split(':');
    for (const QString& name : desktops)
        if (followers.contains(name))
            return desktop::prefersDark();
    return true;
}

}

#include "Tray.moc"
