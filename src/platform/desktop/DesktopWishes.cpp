#include "platform/desktop/Desktop.h"

#include <algorithm>

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusMetaType>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QDBusVariant>
#include <QObject>

#include "platform/tasks/MainLoop.h"
#include "platform/tasks/Notifications.h"

// What the user wishes of all programs, as the desktop's settings portal tells it.

namespace platform::desktop {

namespace {

using Group = QVariantMap;
using Groups = QMap<QString, Group>;

struct Wish {
    const char* group;
    const char* key;
    const char* value;     // the one that means yes
};
constexpr Wish kDark[] = { { "org.freedesktop.appearance", "color-scheme", "1" } };
constexpr Wish kStill[] = {
    { "org.freedesktop.appearance", "reduced-motion", "1" },
    { "org.gnome.desktop.interface", "enable-animations", "false" },
    { "org.kde.kdeglobals.KDE", "AnimationDurationFactor", "0" },
};

class Wishes : public QObject {
    Q_OBJECT

public:
    static Wishes& shared()
    {
        static Wishes wishes;
        return wishes;
    }

    template <size_t count> bool hold(const Wish (&wishes)[count]) const
    {
        return std::any_of(std::begin(wishes), std::end(wishes), [this](const Wish& wish) {
            return m_groups.value(QLatin1String(wish.group)).value(QLatin1String(wish.key)).toString()
                == QLatin1String(wish.value);
        });
    }

private slots:
    void changed(const QString& group, const QString& key, const QDBusVariant& value)
    {
        expectMainThread();
        m_groups[group][key] = value.variant();
        post(kWishesChanged);
    }

private:
    Wishes()
    {
        qDBusRegisterMetaType<Groups>();
        QDBusConnection bus = QDBusConnection::sessionBus();
        bus.connect(kService, kPath, kInterface, "SettingChanged", this, SLOT(changed(QString, QString, QDBusVariant)));

        // The first window should come in the right colours: wait a moment. A portal that only starts now answers later.
        const QDBusPendingReply<Groups> now = bus.call(question(), QDBus::Block, 200);
        if (now.isValid())
            m_groups = now.value();
        else if (now.error().type() == QDBusError::NoReply || now.error().type() == QDBusError::Timeout)
            askLater(bus);
    }

    void askLater(QDBusConnection& bus)
    {
        auto* later = new QDBusPendingCallWatcher(bus.asyncCall(question()), this);
        connect(later, &QDBusPendingCallWatcher::finished, this, [this, later] {
            later->deleteLater();
            const QDBusPendingReply<Groups> reply = *later;
            if (!reply.isValid())
                return;
            m_groups = reply.value();
            post(kWishesChanged);
        });
    }

    static QDBusMessage question()
    {
        QStringList groups;
        for (const Wish& wish : kStill)
            groups.append(wish.group);
        return QDBusMessage::createMethodCall(kService, kPath, kInterface, "ReadAll") << groups;
    }

    inline static const QString kService = "org.freedesktop.portal.Desktop";
    inline static const QString kPath = "/org/freedesktop/portal/desktop";
    inline static const QString kInterface = "org.freedesktop.portal.Settings";

    Groups m_groups;
};

}

bool prefersDark()
{
    return Wishes::shared().hold(kDark);
}

bool prefersStillness()
{
    return Wishes::shared().hold(kStill);
}

}

#include "DesktopWishes.moc"
