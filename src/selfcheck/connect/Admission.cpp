// Who is let in, who is asked about, and who is put out again.
#include <QRegularExpression>

#include "selfcheck/connect/Groups.h"
#include "selfcheck/connect/ServerFixture.h"

namespace ConnectTestsA {

namespace {

using Mode = FakeConsentUI::Mode;

// Matches by type alone. The real message also carries requestId and timeoutSeconds, which
// allowing() looks at, so tests that use this say nothing about those.
const ConnectMessage kPending { { "type", "consentPending" } };

ConnectMessage denied(const char* reason)
{
    return { { "type", "consentDenied" }, { "reason", reason } };
}

ConnectMessage unauthorized(const char* reason)
{
    return { { "code", "unauthorized" }, { "reason", reason }, { "fatal", true } };
}

// Whether this is the last message that the client gets before it is cut off.
bool endsWith(RawTestClient& client, const ConnectMessage& members)
{
    // Reads to the end, so the client is of no further use afterwards. The right message on a
    // connection that stays open fails, and so does a closed one whose last message differs.
    const RawTestClient::Rest rest = client.readUntilClosed();
    return rest.closed && has(rest.last(), members);
}

// The first answer to each hello, as "type:reason". The clients stay.
QStringList outcomes(Fixture& fixture, const QStringList& clientIds)
{
    QStringList found;
    for (const QString& clientId : clientIds) {
        // Each pass opens a new connection and leaves it open, so unanswered prompts add up from
        // one id to the next; the tests of the limits count on this.
        const ConnectMessage answer = fixture.client(Fixture::hello(clientId)).next();
        found += answer.messageType().value_or("nil") + ':' + answer["reason"].toString();
    }
    return found;
}

// Needs a fixture that nobody has used: it expects exactly one request to the UI and one ready
// connection, so consent() runs it before its other cases.
void allowing(Fixture& fixture)
{
    fixture.ui.mode = Mode::Allow;
    RawTestClient& client = fixture.client(Fixture::hello("t.consent", {}, "Consent Test"));
    const ConnectMessage pending = client.next(), granted = client.next(), welcome = client.next();
    check("server: hello without token → consentPending{timeoutSeconds:120}",
        has(pending, kPending) && pending.integer(u"timeoutSeconds") == 120 && pending.string(u"requestId"));
    // The 47 characters are the 4 of qv1_ and 43 more. The requestId must be that of the pending
    // message, which ties the grant to its prompt.
    check("server: allow → consentGranted(qv1_, 47 chars) then welcome on the same connection",
        has(granted, { { "type", "consentGranted" }, { "requestId", pending["requestId"] } })
            && granted["token"].toString().contains(QRegularExpression("^qv1_[A-Za-z0-9_-]{43}$"))
            && welcome.messageType() == "welcome",
        [&] {
            return types({ granted, welcome }).join(' ');
        });
    const std::vector<ConsentRequest>& asked = fixture.ui.requests;
    check("server: consent UI gets the app name, client id, identity and timeout",
        asked.size() == 1 && asked[0].appName == "Consent Test" && asked[0].clientId == "t.consent"
            && asked[0].identity.string == Fixture::expectedIdentity("t.consent") && asked[0].timeoutSeconds == 120);
    check("server: router told the connection is ready", fixture.sink.ready.size() == 1);
    client.send({ { "type", "read" }, { "id", 1 }, { "sessionId", "s" }, { "text", "x" } });
    check("server: ready-phase session messages go to the router",
        waitFor([&] { return types(fixture.sink.received).contains("read"); }));
}

void timingOut()
{
    Fixture fixture;
    // No waiting time, so the second case below is over at once. In the first the UI gives the
    // answer itself.
    fixture.server.consentTimeoutSeconds = 0;
    fixture.ui.mode = Mode::TimeoutNow;
    check("server: the UI's timeout answer → consentDenied{timeout}",
        endsWith(fixture.client(Fixture::hello("t.consent.timeout")), denied("timeout")));
    // With no UI there is nobody to report a timeout, so this denial has to come from the server
    // itself.
    fixture.server.consentUI = nullptr;
    check("server: with nobody to ask a stranger waits and is denied",
        endsWith(fixture.client(Fixture::hello("t.consent.nobody")), denied("timeout")));
}

}

void consent()
{
    Fixture fixture;
    allowing(fixture);

    fixture.ui.mode = Mode::Deny;
    const RawTestClient::Rest rest = fixture.client(Fixture::hello("t.consent.deny")).readUntilClosed();
    check("server: deny → consentDenied{user} then close",
        rest.closed && rest.messages.size() == 2 && has(rest.first(), kPending) && has(rest.last(), denied("user")),
        [&] { return described(rest.messages); });
    check("server: hotkey routing told about consent pending and denied",
        fixture.hot.calls.contains("pending") && fixture.hot.calls.contains("denied"));

    // Never leaves the prompt without an answer, so that closing the connection is what ends it.
    // The counter goes back to 0 because earlier cases share the fixture.
    fixture.ui.mode = Mode::Never;
    fixture.ui.withdrawn = 0;
    RawTestClient& gone = fixture.client(Fixture::hello("t.consent.gone", {}, QString(100, 'n')));
    // Waits for consentPending, so the prompt is up before the connection closes.
    gone.next();
    gone.close();
    check("server: a connection closed while consent is pending withdraws the prompt",
        waitFor([&] { return fixture.ui.withdrawn == 1; }));
    check("server: a long name is cut to 64 characters",
        !fixture.ui.requests.empty() && fixture.ui.requests.back().appName == QString(64, 'n'));
    timingOut();
}

void tokens()
{
    Fixture fixture;
    // This handshake raises the one prompt that the count below allows; reuse of the token may not
    // add a second.
    const auto [client, token, welcome] = fixture.handshake("t.tok");
    expect("server: a peer is unverified, and named by the id it claims", welcome["grant"].toObject(),
        { { "identity", Fixture::expectedIdentity("t.tok") }, { "clientId", "t.tok" } });

    // Ten seconds ahead, so that the next accepted hello is stamped later than the grant's
    // creation even when both fall in the same instant.
    fixture.store.now = [] { return QDateTime::currentDateTimeUtc().addSecs(10); };
    const auto answerTo = [&](const QString& clientId, const QString& presented) {
        return fixture.client(Fixture::hello(clientId, { { "token", presented } })).next();
    };
    check("server: token reused on a new connection → welcome, no prompt",
        answerTo("t.tok", token).messageType() == "welcome" && fixture.ui.requests.size() == 1);
    const std::vector<GrantRecord> grants = fixture.store.grants();
    check("server: lastUsedAt bumped on an accepted hello",
        !grants.empty() && grants[0].lastUsedAt > grants[0].createdAt);
    expect("server: token under another client.id → consentPending", answerTo("t.other", token), kPending);
    // Has the right form, 4 and 43 characters, so it is refused for being unknown and not for its
    // shape.
    expect("server: unknown token → consentPending", answerTo("t.unknown", "qv1_" + QString(43, 'A')), kPending);
    // The hash serves as the id of a grant, as revocation() passes it to revoke, so it may be
    // known where the token is not and must not work in its place.
    expect("server: a token's hash is no token", answerTo("t.tok", ConnectStore::hash(token)), kPending);
}

void identities()
{
    const ConnectCodeInfo signedCode { "ABCDE12345", "com.foo", "/a.desktop", "Foo Ltd" };
    // Without a team the claimed client id becomes the identity, and the developer name is dropped
    // along with the verified mark.
    const ConnectCodeInfo withoutTeam { std::nullopt, "com.foo", std::nullopt, "Foo Ltd" };
    check("identity: Team ID → TEAM:ident verified; no Team ID / unsigned → unverified:<client.id>",
        ConnectIdentity::make(signedCode, "x")
                == ConnectIdentity { "ABCDE12345:com.foo", true, "/a.desktop", "Foo Ltd" }
            && ConnectIdentity::make(withoutTeam, "com.foo") == ConnectIdentity { "unverified:com.foo" }
            && ConnectIdentity::make(std::nullopt, "cli.tool") == ConnectIdentity { "unverified:cli.tool" });

    // The folder of the helper lies inside that of x, and the editor has no folder, so it can be
    // found by its executable alone.
    const std::vector<platform::Program> installed {
        { .id = "helper", .file = "helper.desktop", .executable = "/opt/x/lib/helper", .folder = "/opt/x/lib" },
        { .id = "x", .file = "x.desktop", .executable = "/opt/x/x", .folder = "/opt/x" },
        { .id = "editor", .file = "editor.desktop", .executable = "/usr/bin/editor" },
    };
    const auto around = [&](const char* path) {
        return ConnectIdentity::enclosingApp(path, installed).value_or("nil");
    };
    // /opt/xy/x begins with the letters of /opt/x but lies in another folder, so a match on the
    // bare prefix would be wrong.
    expectTexts("identity: the desktop entry of an executable",
        { around("/opt/x/x"), around("/usr/bin/editor"), around("/usr/bin/nc"), around("/opt/xy/x") },
        { "x.desktop", "editor.desktop", "nil", "nil" });
    check("identity: a nested helper resolves to the outermost entry", around("/opt/x/lib/helper") == "x.desktop");

    const auto name = [](const char* summary, const std::optional<QString>& team) {
        return ConnectIdentity::developerNameFromCertificate(summary, team).value_or("nil");
    };
    // The name is what stands between the colon and the team in brackets, and counts when that
    // team is the verified one. The third has another team, the fourth no colon or team, the fifth
    // an empty name, the last no verified team.
    expectTexts("identity: developer name from the signing certificate, verified only",
        { name("Developer ID Application: Foo Ltd (Z9QK2W7TPB)", "Z9QK2W7TPB"),
            name("Development: Ada Byrne (Z9QK2W7TPB)", "Z9QK2W7TPB"),
            name("Developer ID Application: Someone (OTHERTEAM1)", "Z9QK2W7TPB"),
            name("Application Signing", "Z9QK2W7TPB"), name(": (T)", "T"),
            name("Developer ID Application: X (T)", std::nullopt) },
        { "Foo Ltd", "Ada Byrne", "nil", "nil", "nil", "nil" });
}

void revocation()
{
    Fixture fixture;
    const auto [client, token, welcome] = fixture.handshake("t.rev");
    // A second session that must survive: one connection left at the end shows that just the
    // revoked one was closed.
    fixture.handshake("t.bystander");
    int changes = 0;
    // Watches from after both handshakes, so the grants they made are not counted and revoke
    // accounts for the single change.
    const auto counted = platform::observe(
        ConnectStore::kDidChange, [&] { ++changes; }, &fixture.store);
    fixture.store.revoke(ConnectStore::hash(token));
    // Checked with no waiting, so the session has to be ended before revoke returns.
    check("server: revoke(grantId) ends the identity's session (sink.endSession called)",
        fixture.sink.ended == std::vector<FakeSink::Ended> { { 1, "revoked" } });
    check("server: revoke closes its connection with unauthorized{revoked} fatal",
        endsWith(client, unauthorized("revoked")) && fixture.server.connections().size() == 1);
    check("store: revoke removes the grant and notifies the Settings pane",
        !fixture.store.grantForToken(token) && changes == 1);

    const ConnectMessage again = Fixture::hello("t.rev", { { "token", token } });
    expectFatal(fixture.client(again), "unauthorized",
        "server: revoked token within 10 min → unauthorized{revoked} fatal", unauthorized("revoked"));
    // The 2 are the prompts of the two handshakes.
    check("server: no prompt for a recently revoked token", fixture.ui.requests.size() == 2);
    // 601 seconds is one past the ten minutes. The time is taken once, when the function is made,
    // so this clock stands still.
    fixture.store.now = [later = QDateTime::currentDateTimeUtc().addSecs(601)] { return later; };
    expect("server: revoked token after the window → consentPending", fixture.client(again).next(), kPending);
}

void rateLimit()
{
    Fixture fixture;
    expectTexts("server: 4 hellos in a minute from one identity → fourth gets consentDenied{rateLimited}",
        outcomes(fixture, QStringList(4, "t.rate")),
        { "consentPending:", "consentPending:", "consentPending:", "consentDenied:rateLimited" });
    check("server: a rate-limited hello never reaches the consent UI", fixture.ui.requests.size() == 3);
}

void disabled()
{
    Fixture fixture;
    fixture.setEnabled(false);
    const auto rest = fixture.client(Fixture::hello("t.off", { { "wakeRequestId", "wake-off" } })).readUntilClosed();
    check("server: settings.enabled=false → consentDenied{disabled} + close",
        rest.closed && rest.messages.size() == 1 && has(rest.first(), denied("disabled"))
            && fixture.ui.requests.empty());
    // mid(0, 2) also fixes the order: the wake id has to be reported before the denial.
    expectTexts("server: a disabled wake hello reaches hotkey routing before the denial", fixture.hot.calls.mid(0, 2),
        { "wake:wake-off", "denied" });
    // A second store opened on the same file proves that the setting was written and not just kept
    // in memory.
    check("store: settings persist in state.json", !ConnectStore(fixture.store.fileURL).settings().enabled);
}

void disabledLive()
{
    Fixture fixture;
    RawTestClient& live = fixture.handshake("t.live").client;
    RawTestClient& waiting = fixture.client(Fixture::hello("t.waiting"));
    // Read before the switch, so that the prompt is open when Connect goes off; otherwise the
    // hello might be refused on arrival.
    const bool wasPending = has(waiting.next(), kPending);
    fixture.setEnabled(false);
    check("server: switching Connect off ends the session and closes ready connections (unauthorized{disabled})",
        fixture.sink.ended == std::vector<FakeSink::Ended> { { 1, "revoked" } }
            && endsWith(live, unauthorized("disabled")));
    check("server: switching Connect off answers a pending prompt consentDenied{disabled}",
        wasPending && endsWith(waiting, denied("disabled")) && fixture.ui.withdrawn == 1);
    // Plays a user who says yes after the prompt was withdrawn. The one grant counted below is
    // that of t.live.
    if (fixture.ui.lastCompletion)
        fixture.ui.lastCompletion(true);
    check("server: a late answer grants nothing", fixture.store.grants().size() == 1);
    fixture.setEnabled(true);
    expect("server: switched back on, hellos are answered again", fixture.client(Fixture::hello("t.back")).next(),
        kPending);
}

void consentCaps()
{
    Fixture perPeer;
    perPeer.server.maxPendingConsentPerPeer = ConnectServer::kDefaultMaxPendingConsentPerPeer;
    expectTexts("server: a second pending prompt from the same process → consentDenied{rateLimited}",
        outcomes(perPeer, { "t.cap0", "t.cap1" }), { "consentPending:", "consentDenied:rateLimited" });
    // A fresh server, so prompts left open in the first do not count towards this total of 2.
    Fixture inAll;
    inAll.server.maxPendingConsentTotal = 2;
    expectTexts("server: pending prompts are capped overall", outcomes(inAll, { "t.total0", "t.total1", "t.total2" }),
        { "consentPending:", "consentPending:", "consentDenied:rateLimited" });
    check("server: a capped hello never reaches the consent UI",
        perPeer.ui.requests.size() == 1 && inAll.ui.requests.size() == 2);
}

void quiet()
{
    Fixture fixture;
    // One message means that no consentPending came before the denial.
    const auto rest = fixture.client(Fixture::hello("t.quiet", { { "quiet", true } })).readUntilClosed();
    check("server: quiet hello without token → consentDenied{quiet}, close, consent UI never asked",
        rest.closed && rest.messages.size() == 1 && has(rest.first(), denied("quiet")) && fixture.ui.requests.empty());
    // The token needs an ordinary handshake with a prompt, so the check for an empty request list
    // comes before it.
    const QString token = fixture.handshake("t.quiet2").token;
    expect("server: quiet hello with a valid token → welcome",
        fixture.client(Fixture::hello("t.quiet2", { { "quiet", true }, { "token", token } })).next(),
        { { "type", "welcome" } });
}

void pendingPhase()
{
    Fixture fixture;
    RawTestClient& client = fixture.client(Fixture::hello("t.pend"));
    // Takes consentPending off the line, so the next message read is the pong.
    client.next();
    client.send({ { "type", "ping" }, { "id", 5 } });
    expect("server: ping answered while consent is pending", client.next(), { { "type", "pong" }, { "id", 5 } });
    client.send({ { "type", "read" }, { "id", 6 }, { "sessionId", "s" }, { "text", "x" } });
    expectFatal(client, "unauthorized", "server: anything else while pending → unauthorized{pending} fatal",
        unauthorized("pending"));
    check("server: nothing reaches the router before welcome", fixture.sink.received.empty());
}

}
