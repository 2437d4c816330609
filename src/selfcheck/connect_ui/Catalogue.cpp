/*
 * Checks the data behind the list of connectable apps without any window. Hand-made grants and
 * altered copies of a catalogue entry go through State::resolve, which picks the one state a row
 * shows, and through AllowedApp::others, which folds the remaining grants into rows. The built-in
 * catalogue itself is then checked for unique ids, well-formed links and translated texts. The
 * cases rely on the ages of the grants, given in seconds before now, to tell which grant is the
 * latest.
 */
#include <QRegularExpression>
#include <QUrl>

#include "selfcheck/connect_ui/ConnectionsRig.h"
#include "selfcheck/connect_ui/Groups.h"

namespace ConnectTestsConnections {

namespace {

using State = ConnectionState;

// The identity is the team, a colon and the client id, as in "ABCDE12345:a.one"; passing
// "unverified" as the team makes a grant that must not count as verified. Each call reads the
// clock anew, so ages that are to be compared should lie well apart.
GrantRecord grant(const QString& id, const QString& clientId, int secondsAgo = 0, const QString& team = "ABCDE12345",
    const QString& name = "Reader")
{
    const QDateTime now = QDateTime::currentDateTimeUtc();
    return { id, clientId, team + ':' + clientId, name, now, now.addSecs(-secondsAgo) };
}

// Builds the expected state: everything shown comes from the latest grant, while the ids name all
// the grants folded into the row, as revoking it has to reach each of them.
State connectedBy(const GrantRecord& latest, const QStringList& grantIds)
{
    return State::connected({ latest.clientId, latest.name, latest.identity, latest.lastUsedAt, grantIds });
}

bool isWellFormed(const ConnectCatalogEntry& entry)
{
    static const QRegularExpression reverseDNS(R"(^[A-Za-z0-9-]+(\.[A-Za-z0-9-]+)+$)");
    // The filter keeps the matching ids in their order, so the list equals itself only when every
    // client id and the bundle id match.
    const QStringList ids = entry.clientIds + QStringList { entry.bundleId };
    // An entry may lack a page; kPage then takes its place so that the https and host tests pass.
    // A page that is present is tested itself.
    const QUrl page(entry.getURL.value_or(kPage));
    return !entry.name.isEmpty() && !entry.category.isEmpty() && !entry.developer.isEmpty()
        && !entry.clientIds.isEmpty() && ids.filter(reverseDNS) == ids && page.scheme() == "https"
        && !page.host().isEmpty()
        && (!entry.wakeURLTemplate || HotkeyDeclaration::wakeURLFromTemplate(*entry.wakeURLTemplate, "x"));
}

// The language is global state, so it is switched before the entries are built, as their texts
// depend on it, and put back before returning. Entries without a hint add an empty string, which
// is removed at the end.
QStringList textsIn(AppLanguage language)
{
    const AppLanguage before = L10n::language();
    L10n::use(language);
    QStringList texts;
    for (const ConnectCatalogEntry& entry : ConnectCatalogEntry::all())
        texts << entry.category << entry.finishHint.value_or(QString());
    L10n::use(before);
    texts.removeAll(QString());
    return texts;
}

}

// The state of a catalogue's row.
void resolver()
{
    const ConnectCatalogEntry app = reader(), obsidian = builtIn("obsidian");
    // The variants build on each other: the host is the unpublished entry made plugin-based, so it
    // has no page either, and the wakeable host differs from it by the template alone.
    ConnectCatalogEntry unpublished = app, twoClients = app;
    unpublished.getURL.reset();
    twoClients.clientIds = QStringList { "a.one", "a.two" };
    ConnectCatalogEntry host = unpublished;
    host.pluginBased = true;
    ConnectCatalogEntry wakeableHost = host;
    wakeableHost.wakeURLTemplate = kObsidianTemplate;

    // The ages are two minutes, three days, five minutes and two hours. Of the three grants for
    // a.one and a.two, g2 is thus the latest, and its different name shows whether the fold takes
    // the name from the right grant.
    const GrantRecord own = grant("g", kReader, 120), old = grant("g1", "a.one", 259'200),
                      latest = grant("g2", "a.one", 300, "ABCDE12345", "Reader 2"), second = grant("g3", "a.two", 7200);
    const State connected = connectedBy(own, { "g" });

    // Stands for the two flags given to resolve: Missing clears the installed flag, Undeclared
    // clears the declaration flag, and Declared leaves both set.
    enum Found { Missing, Undeclared, Declared };
    struct Case {
        const char* name;
        ConnectCatalogEntry entry;
        Found found;
        std::vector<GrantRecord> grants;
        State expected;
    };
    // The rows pin an order of precedence. A grant decides first, whatever else is true, since the
    // row is where it can be revoked. Without one, an app that is not installed needs a page, and
    // an installed one needs its declaration. A plugin host is excused from the declaration but
    // needs another way to connect, such as a wake template. In the duplicates row the latest
    // grant comes last in the input, so taking the first one fails.
    const Case cases[] = {
        { "not installed, with a page → Not installed (Get)", app, Missing, {}, State::notInstalled(kPage) },
        { "not installed, no page → Coming soon", unpublished, Missing, {}, State::comingSoon() },
        { "installed, no grant → Not connected (Connect)", app, Declared, {}, State::notConnected() },
        { "installed without QuorvaneConnect in its desktop entry → Coming soon", app, Undeclared, {},
            State::comingSoon() },
        { "installed without QuorvaneConnect, with a grant → still Connected (the only place to revoke it)", app,
            Undeclared, { own }, connected },
        { "a plugin host needs no QuorvaneConnect of its own", wakeableHost, Undeclared, {}, State::notConnected() },
        { "plugin host installed, no page and no wake → Coming soon", host, Declared, {}, State::comingSoon() },
        { "plugin host installed with a wake template → Not connected", wakeableHost, Declared, {},
            State::notConnected() },
        { "plugin host not installed, unpublished → Coming soon", wakeableHost, Missing, {}, State::comingSoon() },
        { "a grant for its client → Connected, with its last use", app, Declared, { own }, connected },
        { "a grant for any of its client ids counts", twoClients, Declared, { second }, connectedBy(second, { "g3" }) },
        { "a grant for another client id does not count", app, Declared, { second }, State::notConnected() },
        { "a grant wins even when the app is gone (the only place to revoke it)", app, Missing, { own }, connected },
        { "a grant wins over Coming soon", unpublished, Missing, { own }, connected },
        { "duplicate grants fold into one: the latest use, every grant id", twoClients, Declared,
            { old, second, latest }, connectedBy(latest, { "g1", "g2", "g3" }) },
        { "Obsidian installed, plugin never connected → Not connected (it has a wake)", obsidian, Declared, {},
            State::notConnected() },
        { "Obsidian not installed → Not installed, Get opens the plugin's Community page", obsidian, Missing, {},
            State::notInstalled(obsidian.pluginInstallURL.value_or(QString())) },
    };
    for (const auto& [name, entry, found, grants, expected] : cases)
        check(name, State::resolve(entry, found != Missing, grants, found != Undeclared) == expected);

    // The app part is optional in a state, so it is tested before it is read.
    const State unverified = State::resolve(app, true, { grant("u", kReader, 0, "unverified") }, true);
    check("the grant's identity says Verified or not",
        unverified.app && !unverified.app->verified() && connected.app->verified());
}

void othersFolded()
{
    // The pad has two grants, three days and five hours old, and the newer one is passed last. The
    // draft, used a minute ago, must still come first, and the reader's grant must vanish because
    // the catalogue lists that client.
    const GrantRecord known = grant("r1", kReader), pad = grant("p2", "com.example.pad", 18'000, "unverified", "Pad");
    const std::vector<AllowedApp> others =
        AllowedApp::others({ grant("p1", pad.clientId, 259'200, "unverified", "Pad"), known,
                               grant("d1", "com.example.draft", 60, "ZYXWV98765", "Draft"), pad },
            { reader() });
    // Also guards the checks below: they index the rows only after this has shown that there are
    // exactly two.
    const bool inOrder =
        others.size() == 2 && others[0].clientId == "com.example.draft" && others[1].clientId == pad.clientId;
    check("other apps: not the catalogue's, one row per client id, most recently used first", inOrder);
    check("other apps: duplicates collapsed with the latest lastUsed and every grant id",
        inOrder && others[1].lastUsed == pad.lastUsedAt && others[1].grantIds == QStringList { "p1", "p2" });
    check("other apps: Unverified, or Verified with the Team ID; icon looked up by signing id",
        inOrder && !others[1].verified() && others[0].teamId() == "ZYXWV98765"
            && others[0].lookupBundleId() == "com.example.draft" && others[1].lookupBundleId() == pad.clientId);
    check("other apps: none when every grant is the catalogue's", AllowedApp::others({ known }, { reader() }).empty());
}

void catalog()
{
    const std::vector<ConnectCatalogEntry> all = ConnectCatalogEntry::all();
    QStringList ids, bundleIds, clientIds;
    for (const ConnectCatalogEntry& entry : all) {
        ids += entry.id;
        bundleIds += entry.bundleId;
        clientIds += entry.clientIds;
    }
    check("has Folioview and Obsidian", ids == QStringList { "folioview", "obsidian" }, ids.join(", "));
    // removeDuplicates returns how many items it removed, so a sum of zero means no repeats. The
    // three lists stay separate because Folioview uses one string as both bundle id and client id.
    check("ids, bundle ids and client ids are unique",
        ids.removeDuplicates() + bundleIds.removeDuplicates() + clientIds.removeDuplicates() == 0);
    check("every entry is well formed (names, reverse-DNS ids, https pages, templates)",
        std::ranges::all_of(all, isWellFormed));

    const ConnectCatalogEntry viewer = builtIn("folioview"), notes = builtIn("obsidian");
    check("Folioview: own bundle id and client id, no Get until a release connects, not a plugin, wakes by its desktop "
          "entry, activates",
        viewer.bundleId == "com.brindlecotelabs.folioview" && viewer.clientIds == QStringList { viewer.bundleId }
            && !viewer.getURL && !viewer.pluginBased && !viewer.wakeURLTemplate && viewer.connectActivates);
    check("Obsidian: the host's bundle id, the plugin's client id, plugin-based, Get = the plugin page, the wake "
          "template, not activated",
        notes.bundleId == kObsidian && notes.clientIds == QStringList { kObsidianClient } && notes.pluginBased
            && notes.getURL == notes.pluginInstallURL && notes.pluginName == "Quorvane Read Aloud"
            && QUrl(notes.getURL.value_or(QString())).path() == "/plugins/quorvane-read-aloud"
            && notes.wakeURLTemplate == kObsidianTemplate && !notes.connectActivates && notes.finishHint);
    // Takes the last entry, which is Obsidian in the order checked above; its page depends on the
    // plug-in directory, so an empty one must leave both links unset.
    const ConnectCatalogEntry unlisted = ConnectCatalogEntry::withPluginsAt({}).back();
    check("without a directory of plug-ins no page is offered", !unlisted.getURL && !unlisted.pluginInstallURL);
    check("the template is looked up by the host's bundle id",
        ConnectCatalogEntry::wakeTemplate(kObsidian) == kObsidianTemplate
            && !ConnectCatalogEntry::wakeTemplate(viewer.bundleId)
            && !ConnectCatalogEntry::wakeTemplate("com.example.notes"));

    const QStringList english = textsIn(AppLanguage::English);
    QStringList untranslated;
    // A text counts as untranslated when it equals any English one, not just its own counterpart.
    // A translation that is rightly spelled as in English would therefore be reported too.
    for (const AppLanguage language : AppLanguages::kAll)
        for (const QString& text : textsIn(language))
            if (language != AppLanguage::English && english.contains(text))
                untranslated += AppLanguages::rawValue(language) + ": " + text;
    check("every category and hint is translated", untranslated.isEmpty(), untranslated.join("; "));
}

}
