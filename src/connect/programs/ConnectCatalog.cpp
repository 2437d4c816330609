/*
 * Joins a built-in catalogue of applications with the consents that the user gave. Grants are
 * folded into one row per client; rows of clients that a catalogue entry names are merged under
 * that entry, and the others are listed apart. The state of an entry then follows from its row,
 * from whether it is installed and from what it offers for connecting.
 */
#include "connect/programs/ConnectCatalog.h"

#include <algorithm>
#include <set>

#include "BuildConfig.h"
#include "foundation/text/L10n.h"

std::vector<ConnectCatalogEntry> ConnectCatalogEntry::all()
{
    return withPluginsAt(build::kPluginHost);
}

std::vector<ConnectCatalogEntry> ConnectCatalogEntry::withPluginsAt(const QString& host)
{
    // Without a host the plug-in entry has no page. If it isn't installed it then resolves to
    // "coming soon" instead of "not installed"; if it is installed, its wake template still lets
    // it connect.
    const std::optional<QString> pluginPage =
        host.isEmpty() ? std::nullopt : std::optional<QString>("https://" + host + "/plugins/quorvane-read-aloud");
    return {
        { .id = "folioview",
            .name = "Folioview",
            .bundleId = "com.brindlecotelabs.folioview",
            .clientIds = { "com.brindlecotelabs.folioview" },
            .category = L("Markdown viewer"),
            .developer = "Brindlecote Labs",
            .connectActivates = true },
        { .id = "obsidian",
            .name = "Obsidian",
            .bundleId = "md.obsidian",
            .clientIds = { "md.obsidian.plugin.quorvane" },
            .getURL = pluginPage,
            .pluginBased = true,
            .category = L("Notes"),
            .developer = "Brindlecote Labs",
            .wakeURLTemplate = "obsidian://quorvane-connect?requestId={id}&v=1",
            .finishHint = L("Run “Quorvane Read Aloud: Read aloud” in Obsidian to finish connecting."),
            .wakeInstanceParam = "vault",
            .pluginName = "Quorvane Read Aloud",
            .pluginInstallURL = pluginPage,
            .signerTeamId = "6JSW4SJWN9" },
    };
}

std::optional<QString> ConnectCatalogEntry::wakeTemplate(const QString& bundleId)
{
    // The list needs a name here, because the iterator points into it until the template has been
    // copied out.
    const std::vector<ConnectCatalogEntry> entries = all();
    const auto entry = std::ranges::find(entries, bundleId, &ConnectCatalogEntry::bundleId);
    return entry == entries.end() ? std::nullopt : entry->wakeURLTemplate;
}

namespace {

// One row for both, which shows the one that was used later, or the first when neither was used.
AllowedApp merged(const std::optional<AllowedApp>& first, const AllowedApp& second)
{
    if (!first)
        return second;
    // An invalid time sorts before every valid one, so a grant that was never used gives way to
    // one that was. On a tie the first stays.
    AllowedApp app = first->lastUsed < second.lastUsed ? second : *first;
    // The ids of both are kept whichever is shown, so the row still stands for each grant behind
    // it.
    app.grantIds = first->grantIds + second.grantIds;
    return app;
}

}

std::optional<AllowedApp> AllowedApp::fold(const std::vector<GrantRecord>& grants, const QString& clientId)
{
    std::optional<AllowedApp> app;
    for (const GrantRecord& grant : grants)
        if (grant.clientId == clientId)
            app = merged(app, { clientId, grant.name, grant.identity, grant.lastUsedAt, { grant.id } });
    return app;
}

std::vector<AllowedApp> AllowedApp::others(
    const std::vector<GrantRecord>& grants, const std::vector<ConnectCatalogEntry>& catalog)
{
    // The set gives a client with three grants one row, and puts the clients in the order of their
    // ids.
    std::set<QString> clientIds;
    for (const GrantRecord& grant : grants)
        if (std::ranges::none_of(catalog, [&](const auto& entry) { return entry.clientIds.contains(grant.clientId); }))
            clientIds.insert(grant.clientId);
    std::vector<AllowedApp> apps;
    // Each id was taken from a grant, so the fold always finds at least one.
    for (const QString& clientId : clientIds)
        apps.push_back(*fold(grants, clientId));
    // Being stable, the sort leaves clients with equal times in the order of their ids, so the
    // list doesn't jump about.
    std::ranges::stable_sort(apps, std::greater(), &AllowedApp::lastUsed);
    return apps;
}

bool AllowedApp::verified() const
{
    return !identity.startsWith(ConnectIdentity::kUnverified);
}

std::optional<QString> AllowedApp::teamId() const
{
    // A verified "TEAM:app.id" gives "TEAM" here, while `lookupBundleId` takes "app.id". With
    // "TEAM" alone, both give "TEAM".
    const QStringList pieces = identity.split(':', Qt::SkipEmptyParts);
    return verified() && !pieces.isEmpty() ? std::optional(pieces.first()) : std::nullopt;
}

QString AllowedApp::lookupBundleId() const
{
    if (!verified())
        return clientId;
    const QString signingId = identity.section(':', 1);
    return signingId.isEmpty() ? identity.section(':', 0, 0) : signingId;
}

ConnectionState ConnectionState::resolve(
    const ConnectCatalogEntry& entry, bool installed, const std::vector<GrantRecord>& grants, bool declaresConnect)
{
    // A grant counts even when its application is gone: the row is the only place to revoke it.
    std::optional<AllowedApp> app;
    // An entry may have several client ids. Their rows merge into one, which shows the client used
    // last.
    for (const QString& clientId : entry.clientIds)
        if (const auto folded = AllowedApp::fold(grants, clientId))
            app = merged(app, *folded);
    if (app)
        return connected(*app);
    if (!installed)
        return entry.getURL ? notInstalled(*entry.getURL) : comingSoon();
    // A plug-in can't be judged by its host application's declaration, so a wake template or a
    // page is enough for it. Another application must declare Connect itself.
    const bool canConnect = entry.pluginBased ? entry.wakeURLTemplate || entry.getURL : declaresConnect;
    return canConnect ? notConnected() : comingSoon();
}
