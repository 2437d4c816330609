/*
 * Follows Connect from the button to a welcomed client, through a real server and the hotkey
 * router. A wake opens a URL, the test client then says hello with the id of that wake, and the
 * server either uses up a recorded pre-approval or puts the question to the consent UI. Door joins
 * both sides, so the order is fixed: wake first, then the hello. The rule for pre-approvals is
 * also checked by itself, without a server.
 */
#include "panel/controls/BarButton.h"
#include "panel/controls/Label.h"
#include "selfcheck/connect/ServerFixture.h"
#include "selfcheck/connect_ui/ConnectionsRig.h"
#include "selfcheck/connect_ui/Groups.h"

namespace ConnectTestsConnections {

namespace {

using ConnectChecks::types;
using ConnectTestsA::FakeConsentUI;
using ConnectTestsA::waitFor;

const QString kOtherTeam = "ZYXWV98765";
// Its signing id is the bundle id with further dotted parts, as a helper process of the
// application has.
const ConnectCodeInfo kRenderer { kObsidianTeam, "md.obsidian.helper.Renderer", kObsidianEntry };
// The token travels in the second of these, which is why sent[1] is looked at below.
const QStringList kAdmission { "consentPending", "consentGranted", "welcome" };

// A real server whose hotkey router opens nothing, and takes every client for the application that it woke.
struct Door : Rig, ConnectTestsA::Fixture {
    explicit Door(const QString& application)
    {
        clock.handlerId = application;
        clock.resolve = [](pid_t, const Frontmost&) { return true; };
        // The router reads the server's connections through this object, and the server points
        // back at the router. A Door must therefore stay where it was made.
        router.connections = [this] { return server.connections(); };
        server.hotkey = &router;
    }

    // The hello carries the id of the last wake, so there must have been one before this is
    // called.
    RawTestClient& wokenClient(const QString& clientId, const std::optional<QString>& token = std::nullopt)
    {
        const ConnectMessage more { { "wakeRequestId", clock.wakeId() },
            { "capabilities", QJsonArray { "word-events", "hotkey-target" } } };
        return client(hello(clientId, more.with(u"token", token)));
    }

    void revokeAll()
    {
        for (const GrantRecord& grant : store.grants())
            store.revoke(grant.id);
    }

    // A new hello of the plug-in is put to the user, and gets no further.
    bool asksUser()
    {
        // The UI and the store keep what earlier calls left in them, so growth is measured from
        // here and not from zero.
        const size_t questions = ui.requests.size(), grants = store.grants().size();
        RawTestClient& plugin = client(hello(kObsidianClient));
        const bool asked = plugin.next().messageType() == "consentPending"
            && waitFor([&] { return ui.requests.size() == questions + 1; });
        // If the pong is the very next message, no grant or welcome was sent in between. The count
        // of grants shows the same from the store's side.
        plugin.send({ { "type", "ping" } });
        const bool waits = plugin.next().messageType() == "pong" && store.grants().size() == grants;
        plugin.close();
        return asked && waits;
    }
};

// What it is sent up to its welcome; then whether a ping's answer is the very next thing.
bool isAdmittedAndLeftAlone(RawTestClient& client)
{
    // A braced list is evaluated from left to right, so the three messages are stored in the order
    // in which they came.
    const ConnectChecks::Messages sent { client.next(), client.next(), client.next() };
    client.send({ { "type", "ping" } });
    return types(sent) == kAdmission && client.next().messageType() == "pong"
        && sent[1].string(u"token").value_or(QString()).startsWith(ConnectStore::kTokenPrefix);
}

// Takes the door from the unconnected page to a granted client. On return the pre-approval is used
// up, and the caller's next check builds on that.
void throughSetupPage(Door& door)
{
    Pane pane({ builtIn("obsidian") }, door.store, door.router);
    // The pane's own callback does nothing. This one passes the entry on to the server, so that
    // the click below records a pre-approval there.
    pane.preapprove = [&](const ConnectCatalogEntry& entry) { door.server.preapprove(entry); };
    pane.show("obsidian");
    const PluginSetupPage* page = pane.setupPage();
    if (!page)
        return check("pre-approval: the setup page opens", false);
    check("setup page where no peer can be verified: the approval is announced",
        page->note->text() == L("Approve in Quorvane. Connecting won’t start reading."), page->note->text());

    // The pane takes up the new value on reload, and the page fetched above is expected to show
    // the changed texts.
    pane.canVerifyPeers = true;
    pane.reload();
    check("setup page before Connect: no approval step to promise",
        page->note->text() == L("Connecting won’t start reading.") && page->status->text() == L("Not connected"));

    // The click must come before the hello: it gives both the wake id that the client sends and
    // the pre-approval that admits it.
    page->connectButton->click();
    check("setup page after Connect: the wake URL opened, “Connecting to Obsidian…”",
        door.clock.lastURL() == obsidianURL(door) && pane.connecting() == "obsidian"
            && page->note->text() == L("Connecting to %@…", QString("Obsidian"))
            && page->status->text() == L("Connecting…") && door.server.preapproval);

    // The left side runs first, so the requests are looked at only after the welcome has arrived.
    check("pre-approved: the woken hello is granted and welcomed with no consent card",
        isAdmittedAndLeftAlone(door.wokenClient(kObsidianClient)) && door.ui.requests.empty());
    // The identity is the team, a colon and the signing id of the helper that connected, not the
    // bundle id of the entry. Both the wake and the pre-approval are gone by now.
    check("pre-approved: the setup page and the row say Connected; nothing read",
        page->status->text() == L("Connected") && pane.is("obsidian", Kind::Connected)
            && pane.states().at("obsidian").app->identity == kObsidianTeam + ":md.obsidian.helper.Renderer"
            && door.sink.received.empty() && !door.router.connectWake() && !door.server.preapproval);
}

}

// Connect lets an application ask again that was revoked a moment ago.
void connectThroughServer()
{
    const ConnectChecks::LogCapture quiet;
    Door door(reader().bundleId);
    door.router.catalogWakeTemplate = [](const QString&) { return "readerapp://quorvane-connect?requestId={id}&v=1"; };
    // A complete handshake gives a token that the store knew. Revoking it at once starts the
    // cool-down which the next hello runs into.
    const QString token = door.handshake(kReader).token;
    door.revokeAll();

    // This wake goes straight to the router and past the pane, so the revocation still counts
    // against the client. The click further down goes through the pane.
    std::vector<ConnectWake::End> ends;
    door.router.wakeToConnect(
        "reader.desktop", reader().bundleId, true, std::nullopt, [&](ConnectWake::End end) { ends.push_back(end); });
    const RawTestClient::Rest refused = door.wokenClient(kReader, token).readUntilClosed();
    check("server: within the cool-down a woken hello with the old token is refused",
        refused.last().string(u"reason") == "revoked" && ends == std::vector { ConnectWake::End::Declined },
        ConnectChecks::described(refused.messages));

    // From here on the consent UI has to answer by itself, or the welcome awaited below would not
    // come.
    door.ui.mode = FakeConsentUI::Mode::Allow;
    Pane pane({ reader() }, door.store, door.router);
    pane.reload();
    pane.rows().at(0)->button->click();
    // Two URLs were opened, by the direct wake and by the click. The two requests are those of the
    // first handshake and of this hello, as the refused one asked nothing.
    check("server: after Connect the woken hello is asked (consent), welcomed, and gets no readRequest",
        door.clock.opened.size() == 2 && isAdmittedAndLeftAlone(door.wokenClient(kReader, token))
            && door.ui.requests.size() == 2);
    // A wake that only connects is no press: none is pending and the history of outcomes stays
    // empty.
    check("server: the row is Connected, and no session was started",
        pane.is("reader", Kind::Connected) && door.sink.received.empty() && !door.router.press()
            && door.router.history().empty() && !door.router.connectWake());
}

void preapprovalRule()
{
    const QDateTime now = QDateTime::currentDateTimeUtc();
    const ConnectPreapproval approval { { kObsidianClient }, kObsidianTeam, kObsidian, now.addSecs(120) };
    // The default of 0 seconds lets this serve as a predicate of one argument. The strangers are
    // thus tried inside the window, where only their signature can keep them out.
    const auto admits = [&](const std::optional<ConnectCodeInfo>& code, int secondsLater = 0) {
        return approval.admits(kObsidianClient, code, now.addSecs(secondsLater));
    };
    // The id "md.obsidianx" begins like the real one but has no dot after it, so comparing the
    // beginning alone would let it in. The last one has the right team and a foreign id.
    const std::vector<std::optional<ConnectCodeInfo>> strangers { ConnectCodeInfo { kOtherTeam, kRenderer.signingId },
        ConnectCodeInfo { std::nullopt, kObsidian }, ConnectCodeInfo { "", kObsidian }, std::nullopt,
        ConnectCodeInfo { kObsidianTeam, "md.obsidianx" }, ConnectCodeInfo { kObsidianTeam, "com.other" } };

    // The window is 120 seconds and its end is outside it: second 119 is admitted, second 120 is
    // not.
    check("pre-approval: Obsidian's renderer helper and Obsidian itself, within the window, are admitted",
        admits(kRenderer) && admits(ConnectCodeInfo { kObsidianTeam, kObsidian }) && admits(kRenderer, 119));
    check("pre-approval: expires at the end of the window", !admits(kRenderer, 120) && !admits(kRenderer, 600));
    check("pre-approval: another team, an unsigned peer, no signature, or a look-alike signing id is not admitted",
        std::ranges::none_of(strangers, admits));
    check("pre-approval: only the entry's own client ids", !approval.admits("com.example.other", kRenderer, now));
    check("catalogue: Obsidian is pre-approved by its signing team; Folioview is not (its prompt still shows)",
        builtIn("obsidian").signerTeamId == kObsidianTeam && builtIn("obsidian").bundleId == kObsidian
            && !builtIn("folioview").signerTeamId);
}

// These checks share one server and depend on their order, since each starts from the pre-approval
// that the one before used up, let expire or left in place.
void preapprovalThroughServer()
{
    const ConnectChecks::LogCapture quiet;
    // The server reads both variables anew at each call, so assigning to them changes the peer or
    // the time. They are declared before the door and so outlive it.
    std::optional<ConnectCodeInfo> code = kRenderer;
    QDateTime now = QDateTime::currentDateTimeUtc();
    Door door(kObsidian);
    ConnectServer& server = door.server;
    server.resolveCode = [&](int, std::optional<pid_t>) { return code; };
    server.now = [&] { return now; };
    throughSetupPage(door);
    check("pre-approval is one hello: the next new hello shows the consent card", door.asksUser());
    door.revokeAll();

    server.preapprove(builtIn("obsidian"));
    // One second past the consent timeout is enough to end the pre-approval. The hello that comes
    // too late also clears it.
    now = now.addSecs(ConnectLimits::kConsentTimeoutSeconds + 1);
    check("pre-approval expired: the hello shows the consent card", door.asksUser() && !server.preapproval);

    server.preapprove(builtIn("obsidian"));
    code->teamId = kOtherTeam;
    check("pre-approval, signature mismatch: the hello shows the consent card, and is not granted", door.asksUser());
    code.reset();
    check("pre-approval, unsigned peer: the hello shows the consent card", door.asksUser());

    // This is still the one recorded before the two refused hellos, from the other team and from
    // the unsigned peer.
    const std::optional<ConnectPreapproval> kept = server.preapproval;
    check("a refused signature does not use up the pre-approval", kept && kept->teamId == kObsidianTeam);
    // The reader has no signing team. Its call must neither replace nor clear what was recorded
    // for Obsidian.
    server.preapprove(reader());
    check("an entry with no signing team records no pre-approval", server.preapproval == kept);
}

}
