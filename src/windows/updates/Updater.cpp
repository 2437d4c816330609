#include "windows/updates/Updater.h"

#include "foundation/AppPaths.h"
#include "foundation/L10n.h"
#include "foundation/Tell.h"

namespace {

const QString kAutomaticKey = QStringLiteral("Updater.automaticallyChecks");

}

Updater& Updater::shared()
{
    static Updater& updater = *new Updater;
    return updater;
}

bool Updater::isAvailable() const
{
    return false;
}

bool Updater::automaticallyChecks() const
{
    return defaults().value(kAutomaticKey).toBool(true);
}

void Updater::setAutomaticallyChecks(bool checks)
{
    defaults().set(kAutomaticKey, checks);
}

void Updater::checkForUpdatesQuietly()
{
    tell(onCheckResult, L("Could not check for updates."));
}

void Updater::showPendingUpdate()
{
    checkForUpdatesQuietly();
}
