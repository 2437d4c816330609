#include "selfcheck/connect_ui/ConnectionsRig.h"

#include <QFile>

#include "selfcheck/support/UnitTests.h"

namespace ConnectTestsConnections {

void check(const QString& name, bool held, const QString& detail)
{
    UnitTests::check("connections: " + name, held, [&] { return detail; });
}

ConnectCatalogEntry reader()
{
    return { .id = "reader",
        .name = "Reader",
        .bundleId = "com.example.reader.app",
        .clientIds = { kReader },
        .getURL = kPage,
        .category = "Reader",
        .developer = "Example",
        .connectActivates = true };
}

ConnectCatalogEntry builtIn(const QString& id)
{
    for (const ConnectCatalogEntry& entry : ConnectCatalogEntry::withPluginsAt("example.com"))
        if (entry.id == id)
            return entry;
    return {};
}

void installObsidian(Rig& rig)
{
    rig.clock.handlerId = kObsidian;
    rig.clock.resolve = [](pid_t peer, const Frontmost& front) { return peer == 500 && front.bundleId == kObsidian; };
}

QString obsidianURL(const Rig& rig)
{
    // The id is read at the time of the call, so call this after the wake whose URL it is compared
    // with.
    return "obsidian://quorvane-connect?requestId=" + rig.clock.wakeId() + "&v=1";
}

QString allow(ConnectStore& store, const QString& clientId, const QString& name, const std::optional<QString>& instance)
{
    return store.mintGrant(clientId, "unverified:" + clientId, name, instance);
}

QByteArray savedState(const ConnectStore& store)
{
    QFile file(store.fileURL);
    // A file that cannot be opened gives the same empty bytes as an empty one.
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

Pane::Pane(const std::vector<ConnectCatalogEntry>& entries, ConnectStore& itsStore, HotkeyRouter& itsRouter)
    : ConnectionsPane(entries)
{
    // These callbacks refer to the caller's own objects and copy nothing, so the store and the
    // router must outlive the pane.
    store = [&]() -> ConnectStore& { return itsStore; };
    router = [&]() -> HotkeyRouter& { return itsRouter; };
    appURL = [](const QString& bundleId) { return bundleId + ".desktop"; };
    declaresConnect = [](const QString&) { return true; };
    preapprove = [](const ConnectCatalogEntry&) {};
    openURL = [this](const QString& url) { pages += url; };
    launch = [this](const QString& app) { launched += app; };
}

bool Pane::is(const QString& entryID, Kind kind) const
{
    // The test for the id comes first, so an entry without a state gives false and at() is not
    // reached.
    return states().contains(entryID) && states().at(entryID).kind == kind;
}

}
