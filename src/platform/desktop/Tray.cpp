#include "platform/desktop/Tray.h"

#include <QString>
#include <QStringList>

#include "platform/desktop/Desktop.h"

namespace platform {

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
