/*
 * Checks the instance name that a client may send in its hello, from parsing to its use in a wake
 * URL. instanceNames tests the parser alone; instanceThroughServer sends hellos through a server
 * fixture and looks at what the store remembers and what the log shows. instanceStore and
 * instanceURL cover the two parts in between, remembering by client id and encoding into a query.
 * instanceConnect joins them by pressing the pane's buttons, so its steps build on each other and
 * must keep their order. The functions share no state apart from constants, as each makes its own
 * store or fixture.
 */
#include <QUrlQuery>

#include "connect/protocol/Hello.h"
#include "panel/controls/BarButton.h"
#include "panel/controls/Label.h"
#include "panel/controls/LinkButton.h"
#include "selfcheck/connect/ServerFixture.h"
#include "selfcheck/connect_ui/ConnectionsRig.h"
#include "selfcheck/connect_ui/Groups.h"

// A client may say which of its instances it is, such as one vault of notes; Connect then wakes that very one.
namespace ConnectTestsConnections {

namespace {

const QString kVault = "My Notes & Ideas/ü";
// The item as it must appear after a URL that already has a query, hence the leading &. The space
// becomes %20, & becomes %26, / becomes %2F, and ü becomes its two UTF-8 bytes, %C3%BC.
const QString kVaultItem = "&vault=My%20Notes%20%26%20Ideas%2F%C3%BC";

// Puts the unit between two letters, because trimming would remove a line feed or tab at either
// end and the name would then be accepted.
QString around(char16_t unit)
{
    return QString('a') + QChar(unit) + 'b';
}

}

void instanceNames()
{
    // The é takes two bytes in UTF-8, so 128 of them are 256 bytes; keeping this name shows that
    // the limit counts characters and not bytes.
    const QString longest(128, u'\u00E9'), family = "\u5BB6\u65CF\U0001F468\u200D\U0001F469\u200D\U0001F467";
    const QString letters(128, 'a');
    struct Case {
        const char* name;
        // Input and expected result. The parser returns an optional, and an empty one equals no
        // string, so a name wrongly ignored fails the comparison.
        std::vector<std::pair<JSONValue, QString>> kept;
        std::vector<JSONValue> ignored {};
    };
    const Case cases[] = {
        { "a string is kept, trimmed", { { "  My Vault \n", "My Vault" }, { "Notes", "Notes" } } },
        { "128 characters kept, 129 ignored (after trimming)",
            { { longest, longest }, { ' ' + letters + ' ', letters } }, { letters + 'a' } },
        { "absent, empty or only spaces → ignored", {}, { JSONValue::Undefined, "", "   \t " } },
        { "not a string → ignored", {},
            { 3, true, JSONValue::Null, QJsonArray { "a" }, QJsonObject { { "a", "b" } } } },
        { "control or line-separator characters → ignored", {},
            { around(0), around('\n'), around('\t'), around(0x7F), around(0x1B), around(0x2028) } },
        { "non-ASCII, symbols and a ZWJ emoji are fine", { { kVault, kVault }, { family, family } } },
    };
    // A case may fill only one of its lists: all_of and none_of are both true for an empty range,
    // so the other list alone decides.
    for (const auto& [name, kept, ignored] : cases)
        check(QString("instance: ") + name,
            std::ranges::all_of(kept, [](const auto& row) { return Hello::clientInstance(row.first) == row.second; })
                && std::ranges::none_of(
                    ignored, [](const auto& value) { return Hello::clientInstance(value).has_value(); }));
}

void instanceThroughServer()
{
    using Mode = ConnectTestsA::FakeConsentUI::Mode;
    // Capture starts before the fixture exists, so the log lines of the whole exchange are there
    // for the search at the end. The names below contain SENTINEL to make a leaked one easy to
    // find.
    const ConnectChecks::LogCapture log;
    ConnectTestsA::Fixture fixture;
    const QString id = "t.instance", first = "Vault Zq9-SENTINEL A", second = "Vault Zq9-SENTINEL B/ü";
    const auto last = [&] { return fixture.store.lastInstance({ id }); };
    // Takes the extra fields by value and adds the client object to them, so a token or quiet flag
    // goes out in the same hello as the instance.
    const auto hello = [&](const JSONValue& instance, ConnectMessage more = {}) -> RawTestClient& {
        ConnectMessage client { { "id", id }, { "name", "Test App" }, { "version", "1.0" } };
        client.insert("instance", instance);
        more.insert("client", client);
        return fixture.client(fixture.hello(id, more));
    };

    fixture.ui.mode = Mode::Deny;
    // Reading until the connection closes lets the server finish with the hello before the store
    // is examined; otherwise an empty result would prove nothing.
    hello("Vault Zq9-SENTINEL denied").readUntilClosed();
    hello("Vault Zq9-SENTINEL quiet", { { "quiet", true } }).readUntilClosed();
    check("instance server: a denied or quiet (unauthenticated) hello remembers nothing", !last());

    fixture.ui.mode = Mode::Allow;
    RawTestClient& admitted = hello("  " + first + "  ");
    // A braced list is evaluated from left to right, so the messages stay in the order received.
    // The second one, admission[1], holds the token that later hellos present.
    const ConnectChecks::Messages admission { admitted.next(), admitted.next(), admitted.next() };
    check("instance server: a consented hello's instance is remembered, trimmed", last() == first);

    const auto isWelcomed = [&](const JSONValue& instance) {
        return hello(instance, { { "token", admission[1]["token"] } }).next().messageType() == "welcome";
    };
    // The hello must come first in this condition, since it is what changes the value that last()
    // then reads.
    check(
        "instance server: a token hello from another vault is the most recent", isWelcomed(second) && last() == second);
    // One character over the limit, a number, a name with a control character inside, and no
    // instance. None may replace the remembered name or cost the client its welcome.
    const std::vector<JSONValue> invalid { QString(129, 'x'), 7, around(0), JSONValue::Undefined };
    check("instance server: an invalid or absent instance is ignored (the connection is still welcomed)",
        std::ranges::all_of(invalid, isWelcomed) && last() == second);

    // The consent UI is still set to Allow here, so the hello is also marked quiet, like the one
    // above that closed without being remembered.
    hello("Vault Zq9-SENTINEL unknown",
        { { "token", ConnectStore::kTokenPrefix + QString("unknown") }, { "quiet", true } })
        .readUntilClosed();
    check("instance server: an unknown token's hello remembers nothing", last() == second);

    const std::vector<GrantRecord> grants = fixture.store.grants();
    // A single grant shows that the hellos with a token reused the first grant, although they
    // named another vault.
    check("instance server: never identity (the grant's identity is the client's, with no vault in it)",
        grants.size() == 1 && grants[0].identity == fixture.expectedIdentity(id));
    // The loop walks the copy taken above, so revoking does not disturb the iteration.
    for (const GrantRecord& grant : grants)
        fixture.store.revoke(grant.id);
    check("instance server: kept across revocation", fixture.store.grants().empty() && last() == second);
    // A second store opened on the same file sees only what was saved, so this does not rest on
    // the first store's memory.
    check("instance server: kept in state.json, apart from grants",
        ConnectStore(fixture.store.fileURL).lastInstance({ id }) == second
            && savedState(fixture.store).contains("\"lastInstances\""));

    const QString lines = log.lines.join('\n');
    // The first name has 20 characters once trimmed and 24 as sent, so len20 also shows that the
    // trimmed length is what gets logged.
    check("instance server: logs never carry the instance, only its length",
        !lines.contains("SENTINEL") && lines.contains("instance=len20") && lines.contains("instance=ignored"), lines);
}

void instanceStore()
{
    const Folder folder;
    // The file turns Connect off, which differs from the default. Finding it off below proves that
    // the file was read and not replaced by default settings.
    platform::writeAtomically(folder.stateFile(), R"({"enabled":false,"grants":[],"revoked":[],"routeHotkey":true})");
    ConnectStore store(folder.stateFile());
    check("instance store: a state.json without lastInstances loads",
        !store.settings().enabled && !store.lastInstance({ "a" }));

    qint64 seconds = 1'800'000'000;
    // Each reading of the clock moves it ten seconds on, starting at 1'800'000'010, so two events
    // never share a time and the most recent one is well defined.
    store.now = [&] { return QDateTime::fromSecsSinceEpoch(seconds += 10); };
    // Declarators are initialised in order, so a.two is seen after a.one and its instance must win
    // when both ids are asked for.
    const QString one = allow(store, "a.one", "A", "First"), two = allow(store, "a.two", "A", "Second");
    check("instance store: across an entry's client ids the most recently seen wins",
        store.lastInstance({ "a.one", "a.two" }) == "Second" && store.lastInstance({ "a.one" }) == "First");
    // The store finds a grant by the hash of its token, so the plain token has to be hashed first.
    store.touch(ConnectStore::hash(one), "A", "Third");
    check("instance store: a later hello on the other id wins", store.lastInstance({ "a.one", "a.two" }) == "Third");
    store.touch(ConnectStore::hash(two), "A");
    // Asking for no client ids gives no instance, even though the store remembers some.
    check("instance store: a hello without an instance keeps the last one",
        store.lastInstance({ "a.two" }) == "Second" && !store.lastInstance({}));
}

void instanceURL()
{
    const QString base = "obsidian://quorvane-connect?requestId=r1&v=1";
    const auto addressed = [&](const QString& value, const QString& name = "vault") {
        return HotkeyDeclaration::addressing(base, name, value);
    };
    const QList<std::pair<QString, QString>> items { { "requestId", "r1" }, { "v", "1" }, { "vault", kVault } };
    // The base already has a query, so the new item is joined with & and the existing items stay
    // untouched.
    check("instance URL: exact strict encoding (space & / non-ASCII as UTF-8)", addressed(kVault) == base + kVaultItem);
    // Here = becomes %3D, + becomes %2B, # becomes %23, ? becomes %3F and % becomes %25. A bare #
    // would end the query, and a bare + is read as a space by some receivers.
    check("instance URL: = + # ? % encoded; unreserved left alone",
        addressed("a=b+c#d?e%f") == base + "&vault=a%3Db%2Bc%23d%3Fe%25f"
            && addressed("Az09-._~") == base + "&vault=Az09-._~");
    // If addressing refused the value, the base would stand in with its two items, and the
    // comparison would fail instead of reading an empty optional.
    check("instance URL: decodes back to exactly three items, the vault intact",
        QUrlQuery(QUrl(addressed(kVault).value_or(base))).queryItems(QUrl::FullyDecoded) == items);
    check("instance URL: a bad parameter name is refused", !addressed("x", "a&b") && !addressed("x", ""));
    check("instance URL: Obsidian's catalogue entry addresses by vault=, Folioview's by nothing",
        builtIn("obsidian").wakeInstanceParam == "vault" && !builtIn("folioview").wakeInstanceParam);
}

void instanceConnect()
{
    const Folder folder;
    ConnectStore store(folder.stateFile());
    const ConnectCatalogEntry entry = builtIn("obsidian");
    Rig rig;
    installObsidian(rig);
    Pane pane({ entry }, store, rig.router);
    int setups = 0;
    pane.onSetup = [&](PluginSetupPage&) { ++setups; };
    pane.reload();
    const ConnectionsRow& row = *pane.rows().at(0);

    row.button->click();
    const PluginSetupPage* page = pane.setupPage();
    check("Obsidian Set up opens a dedicated page without waking or opening another app",
        setups == 1 && page && page->entry == entry && row.button->text() == L("Set up") && rig.clock.opened.empty()
            && pane.launched.isEmpty() && pane.pages.isEmpty());
    // The remaining steps all press buttons on this page, so without it they cannot run.
    if (!page)
        return;
    page->installButton->click();
    check("Obsidian Get plugin opens the published installation URL",
        pane.pages.size() == 1 && pane.pages[0] == entry.pluginInstallURL);

    store.setSettings({ .enabled = false });
    check("Obsidian setup disables Connect when app access is off", !page->connectButton->isEnabled());
    store.setSettings({});
    page->connectButton->click();
    // The whole URL is compared, so an added parameter of whatever name would fail this.
    check("instance connect: none known → the plain URL, no vault=",
        rig.clock.lastURL() == obsidianURL(rig) && pane.launched.isEmpty(), rig.clock.lastURL());

    // One millisecond past the limit, so the wait for an answer has certainly run out.
    rig.clock.advance(HotkeyRouter::connectWakeMs + 1);
    check("instance connect: no answer shows recovery on the setup page",
        page->note->text() == entry.finishHint && row.helpButton->isHidden() && page->connectButton->isEnabled());

    // This grant also records the vault as the client's last instance. No reload follows, so the
    // page and the row have to change by following the store.
    const QString token = allow(store, kObsidianClient, "Obsidian", kVault);
    check("Obsidian authorization completes the setup page and offers Revoke in the list",
        page->status->text() == L("Connected") && page->connectButton->text() == L("Done")
            && row.button->text() == L("Revoke"));
    row.button->click();
    check("instance connect: Revoke took the grant", store.grants().empty() && store.isRecentlyRevoked(token));

    // The same button that just revoked now leads to setup again, and the page is fetched anew
    // after the click.
    row.button->click();
    pane.setupPage()->connectButton->click();
    // The first opened URL was the plain one and this is the second. The vault survives although
    // its grant is gone.
    check("instance connect: after Revoke, Connect names the remembered vault, exactly encoded",
        rig.clock.opened.size() == 2 && rig.clock.lastURL() == obsidianURL(rig) + kVaultItem
            && std::ranges::none_of(rig.clock.opened, &ConnectTestsC::Clock::Opened::activates),
        rig.clock.lastURL());

    // The plugin answers the wake whose URL had the extra item; the request id alone must be
    // enough to end the connecting state, and no read may be requested.
    auto& plugin = rig.woken(8);
    rig.router.connectionReady(plugin);
    check("instance connect: the addressed wake is still claimed by its request id",
        !pane.connecting() && ConnectTestsC::requests(plugin).empty());

    // With the plugin's connection dropped, the hotkey has to open a URL again, which makes the
    // third.
    rig.conns.clear();
    rig.press(ConnectTestsC::front(500, kObsidianEntry, kObsidian));
    check("instance connect: a hotkey wake never carries vault=, even with an instance known",
        rig.clock.opened.size() == 3 && store.lastInstance(entry.clientIds) && rig.clock.lastURL() == obsidianURL(rig),
        rig.clock.lastURL());
}

}
