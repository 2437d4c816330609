/*
 * Checks where the hotkey router sends a press, and that a press ends in one outcome whatever the
 * clients do. It is either settled at once or handed to one client as a readRequest, which the
 * client accepts, declines, reads for or leaves unanswered. The rig's clock moves only when a
 * check advances it, so time limits are tested to the millisecond. Most cases get a rig from
 * checkEach; those that need several steps or several rigs make their own.
 */
#include <QRegularExpression>

#include "selfcheck/connect_ui/Groups.h"
#include "selfcheck/connect_ui/HotkeyRig.h"
#include "selfcheck/support/UnitTests.h"

namespace ConnectTestsC {

namespace {

void check(const QString& name, bool held)
{
    UnitTests::check("connect: router: " + name, held);
}

// A rig whose one client has just been asked.
struct Asked : Rig {
    ConnectConnection& client = conn(1);
    // Must stay below client: members are initialized in this order, and this one presses and then
    // reads the request that the client was sent. It keeps the id of that first press even when
    // later ones follow.
    const QString rid = (press(), lastRid(client));
};

}

// What is decided at the press itself.
void routerBasics()
{
    checkEach("connect: router: ",
        {
            { "self frontmost → fallback once, no readRequest",
                [](Rig& rig) {
                    const auto& client = rig.conn(1);
                    // The client belongs to process 500 and could be asked, so it is the isSelf
                    // flag alone that keeps the request back.
                    rig.press(Frontmost { .pid = 500, .isSelf = true });
                    return rig.fellBackOnce("self") && requests(client).empty();
                } },
            { "no frontmost → preempt + fallback",
                [](Rig& rig) {
                    rig.press(std::nullopt);
                    return rig.sessions.preempts == 1 && rig.fellBackOnce("noFrontmost");
                } },
            { "another app's active session is preempted before routing",
                [](Rig& rig) {
                    // A paused session still counts as active. Its owner is not the application in
                    // front, so it is stopped and not toggled, and the client of process 600 is
                    // asked.
                    rig.sessions.owner = rig.conn(1).id;
                    rig.sessions.phase = SessionPhase::Paused;
                    const auto& other = rig.conn(2, { .pid = 600 });
                    rig.press(front(600));
                    return rig.sessions.preempts == 1 && rig.sessions.toggles == 0 && requests(other).size() == 1;
                } },
            { "routeHotkey=false never asks",
                [](Rig& rig) {
                    const auto& client = rig.conn(1);
                    rig.settings.routeHotkey = false;
                    rig.press();
                    return requests(client).empty() && rig.fellBackOnce("routingOff");
                } },
            { "readRequest only to ready connections with hotkey-target that resolve",
                [](Rig& rig) {
                    // Each of the other three spoke more recently than the proper one, with 9 and
                    // 99 against 1. They would win on recency if the missing capability, the
                    // pending consent or the foreign process were overlooked.
                    rig.conn(1, { .target = false, .inbound = 9 });
                    const auto& proper = rig.conn(2, { .inbound = 1 });
                    rig.conn(3, { .inbound = 99, .phase = Phase::ConsentPending });
                    rig.conn(4, { .pid = 700, .inbound = 99 });
                    rig.press();
                    return std::ranges::all_of(rig.conns, [&](const auto& client) {
                        return requests(*client).size() == (client.get() == &proper ? 1 : 0);
                    });
                } },
            { "connected without hotkey-target and no declaration → fallback",
                [](Rig& rig) {
                    rig.conn(1, { .target = false });
                    rig.press(front(500, kNotesEntry));
                    // With nothing declared there is nothing to wake, so no URL may have been
                    // opened either.
                    return rig.fellBackOnce("noTarget") && rig.clock.opened.empty();
                } },
        });

    Rig rig;
    const auto& owner = rig.conn(1);
    // Sets owner and phase afresh before it presses, so a call does not depend on how the one
    // before ended. It gives the phase after the press.
    const auto pressed = [&](SessionPhase phase) {
        rig.sessions.owner = owner.id;
        rig.sessions.phase = phase;
        rig.press();
        return rig.sessions.phase;
    };
    check("toggle when the owner resolves (playing → paused → playing), no readRequest",
        pressed(SessionPhase::Playing) == SessionPhase::Paused && pressed(SessionPhase::Paused) == SessionPhase::Playing
            && requests(owner).empty() && rig.fallbacks == 0 && rig.sessions.preempts == 0);
    // The count of 3 includes the two toggles of the check above, so this one has to run after it.
    check("toggle while loading pauses",
        pressed(SessionPhase::Loading) == SessionPhase::Paused && rig.sessions.toggles == 3
            && rig.ended(Outcome::toggled()));
}

// Each rig starts with a request already sent and tries one way through the two limits, 300 ms for
// an answer and 1500 ms once accepted.
static void budgets()
{
    Asked silent;
    // Nothing has happened at 299 ms, and at 301 ms the press has fallen back. A read that comes
    // after that finds its request id no longer valid.
    silent.clock.advance(299);
    const bool waited = silent.fallbacks == 0;
    silent.clock.advance(2);
    check("no answer within answerMs → fallback", waited && silent.fellBackOnce("answerTimeout"));
    check("late read after answer timeout → claimsRead false", !silent.read(silent.client, "S"));

    Asked slow;
    // Accepted at 200 ms and read at 1200 ms, which is long past the first limit but within the
    // second.
    slow.clock.advance(200);
    slow.router.readAccepted(slow.client, slow.rid);
    slow.clock.advance(1000);
    check(
        "ask → readAccepted extends to acceptedMs → read in time", slow.read(slow.client, "S2") && slow.fallbacks == 0);

    Asked hung;
    // Accepted at 50 ms, still waiting at 1499 and given up at 1501. The longer limit thus runs
    // from the request; counted from the acceptance it would last until 1550.
    hung.clock.advance(50);
    hung.router.readAccepted(hung.client, hung.rid);
    hung.clock.advance(1449);
    const bool waitedLonger = hung.fallbacks == 0;
    hung.clock.advance(2);
    check("ask → readAccepted → acceptedMs timeout → fallback", waitedLonger && hung.fellBackOnce("acceptedTimeout"));
    check("later read{requestId} → claimsRead false", !hung.read(hung.client, "S"));
    // Both messages name a request that has ended. The single fallback and its reason must stay as
    // they were.
    hung.router.readAccepted(hung.client, hung.rid);
    hung.decline(hung.client, "busy");
    check("stale readAccepted/readDecline ignored", hung.fellBackOnce("acceptedTimeout"));
}

// How a press that was handed to a client ends.
void routerAsk()
{
    budgets();
    checkEach("connect: router: ",
        {
            { "readRequest fields (trigger hotkey, prefer from settings, answerMs 300, acceptedMs 1500)",
                [](Rig& rig) {
                    const auto& client = rig.conn(1);
                    rig.settings.prefer = "document";
                    rig.press();
                    // Built after the press, because the request id is new each time. Whole lists
                    // are compared below, so a second request or a further field would fail the
                    // check.
                    const ConnectMessage expected { { "type", "readRequest" }, { "requestId", lastRid(client) },
                        { "trigger", "hotkey" }, { "prefer", "document" }, { "answerMs", 300 },
                        { "acceptedMs", 1500 } };
                    return requests(client) == std::vector { expected }
                    && lastRid(client).contains(QRegularExpression("^[A-Za-z0-9_-]{22}$"));
                } },
            { "ask → read{requestId} → claimed, routed, no fallback, id dead",
                [](Rig& rig) {
                    auto& client = rig.conn(1);
                    rig.press();
                    rig.clock.advance(100);
                    const QString rid = lastRid(client);
                    // The first claim uses up the id, so the second one with the same id must
                    // fail.
                    const bool once = rig.router.claimsRead(client, rid) && !rig.router.claimsRead(client, rid);
                    rig.router.readOutcome(rid, "S1");
                    // This is beyond both time limits, so a timer left running would show up as a
                    // fallback. The same advance serves that purpose in the cases below.
                    rig.clock.advance(5000);
                    return once && rig.fallbacks == 0 && rig.ended(Outcome::routed("S1"));
                } },
            { "read{requestId} from another connection → false",
                [](Rig& rig) {
                    // With equal recency the newer connection is asked, so the first one tries to
                    // claim a request that was sent to the second. The press must still be pending
                    // afterwards.
                    auto& other = rig.conn(1);
                    const auto& asked = rig.conn(2);
                    rig.press();
                    return !lastRid(asked).isEmpty() && !rig.router.claimsRead(other, lastRid(asked))
                        && rig.router.press();
                } },
            { "unknown requestId → false",
                [](Rig& rig) {
                    auto& client = rig.conn(1);
                    rig.press();
                    return !rig.router.claimsRead(client, "bogus");
                } },
            { "readOutcome(startedSessionId: nil) → fallback (readRejected)",
                [](Rig& rig) {
                    auto& client = rig.conn(1);
                    rig.press();
                    // The claim itself succeeds, so read gives true. The fallback comes from the
                    // outcome, which names no session.
                    return rig.read(client, std::nullopt) && rig.fellBackOnce("readRejected");
                } },
            { "decline (not notFocused) → fallback once",
                [](Rig& rig) {
                    // Another client stands ready, but only the reason notFocused passes the
                    // request on. With any other the press ends here.
                    const auto& next = rig.conn(1);
                    auto& client = rig.conn(2);
                    rig.press();
                    rig.decline(client, "noContent", "Edit view");
                    rig.clock.advance(5000);
                    return rig.fellBackOnce("declined") && requests(next).empty();
                } },
            { "connection closed mid-request → fallback once",
                [](Rig& rig) {
                    auto& client = rig.conn(1);
                    rig.press();
                    rig.router.connectionClosed(client);
                    rig.clock.advance(5000);
                    return rig.fellBackOnce("disconnected");
                } },
            { "newer press supersedes the older: exactly one fallback overall",
                [](Rig& rig) {
                    auto& client = rig.conn(1);
                    rig.press();
                    const QString first = lastRid(client);
                    rig.clock.advance(100);
                    // The first press is recorded as superseded without running the fallback, and
                    // the second then times out. That makes two outcomes, the older one first, but
                    // a single fallback.
                    rig.press();
                    const bool dead = first != lastRid(client) && !rig.router.claimsRead(client, first);
                    rig.clock.advance(5000);
                    return dead && rig.fallbacks == 1
                        && rig.router.history()
                        == std::deque { Outcome::fellBack("superseded"), Outcome::fellBack("answerTimeout") };
                } },
            { "exactly one outcome — no fallback after a claimed read",
                [](Rig& rig) {
                    auto& client = rig.conn(1);
                    rig.press();
                    // Once the read is claimed, neither the closed connection nor the elapsed time
                    // may end the press. It waits for readOutcome, which here comes last.
                    rig.router.claimsRead(client, lastRid(client));
                    rig.router.connectionClosed(client);
                    rig.clock.advance(5000);
                    rig.router.readOutcome(lastRid(client), "S9");
                    return rig.fallbacks == 0 && rig.router.history() == std::deque { Outcome::routed("S9") };
                } },
        });
}

// Several clients of one application: one is asked at a time.
void routerCascade()
{
    Rig rig;
    // Two of them tie at 10, so the check also covers the second rule of the order, by which the
    // newer connection goes first.
    auto& oldest = rig.conn(1, { .inbound = 10 });
    auto& spokeLast = rig.conn(2, { .inbound = 50 });
    auto& newest = rig.conn(4, { .inbound = 10 });
    const auto asked = [&] {
        // Listed in the order in which they should be asked, so the counts fill up from left to
        // right.
        return std::array { requests(spokeLast).size(), requests(newest).size(), requests(oldest).size() };
    };
    using Counts = std::array<size_t, 3>;
    rig.press();
    check("candidate order — most recent inbound first", asked() == Counts { 1, 0, 0 });
    rig.clock.advance(20);
    rig.decline(spokeLast, "notFocused");
    check("notFocused cascades to the next (newest on a tie) with a fresh requestId",
        asked() == Counts { 1, 1, 0 } && lastRid(newest) != lastRid(spokeLast));
    // Only 40 ms have gone by since the press, so the time limit plays no part in this half.
    rig.clock.advance(20);
    rig.decline(newest, "notFocused");
    check("cascade continues", asked() == Counts { 1, 1, 1 });
    rig.decline(oldest, "notFocused");
    rig.clock.advance(5000);
    check("cascade exhausted → one fallback", rig.fellBackOnce("declined"));

    Rig late;
    auto& first = late.conn(1, { .inbound = 50 });
    auto& second = late.conn(2, { .inbound = 30 });
    const auto& third = late.conn(3, { .inbound = 10 });
    late.press();
    late.clock.advance(200);
    // At 200 ms the second client is asked and accepts. It declines 1400 ms later, within its own
    // 1500 ms, but the press is then 1600 ms old. That is too late to ask the third, so the press
    // falls back as declined and not as timed out.
    late.decline(first, "notFocused");
    late.router.readAccepted(second, lastRid(second));
    late.clock.advance(1400);
    late.decline(second, "notFocused");
    check("notFocused past the cascade budget (acceptedMs since the press) → fallback, no further ask",
        requests(second).size() == 1 && requests(third).empty() && late.fellBackOnce("declined"));
}

void routerReview()
{
    checkEach("connect: ",
        {
            { "router: Connect switched off → immediate fallback, no readRequest, no wake",
                [](Rig& rig) {
                    // The declaration would allow a wake, and the client added further down could
                    // be asked. With the setting off neither happens, and each of the two presses
                    // gives its own fallback.
                    rig.declare();
                    rig.settings.enabled = false;
                    rig.press(front(500, kNotesEntry));
                    const bool unwoken = rig.clock.opened.empty() && rig.fellBackOnce("disabled");
                    const auto& client = rig.conn(1);
                    rig.press(front(500, kNotesEntry));
                    return unwoken && requests(client).empty() && rig.fallbacks == 2;
                } },
            { "router: consentDenied a minute after the press → no fallback (superseded-late)",
                [](Rig& rig) {
                    rig.declare();
                    rig.press(front(500, kNotesEntry));
                    auto& client = rig.woken(8);
                    // Pending consent suspends the usual time limits, so the press is still open a
                    // minute later. The refusal then closes it with an entry in the history and a
                    // log line, but without running the fallback.
                    rig.router.connectionConsentPending(client);
                    rig.clock.advance(60'000);
                    rig.router.connectionConsentDenied(client);
                    return rig.fallbacks == 0 && rig.ended(Outcome::fellBack("superseded-late"))
                        && rig.logs.last().contains("outcome superseded reason=superseded-late");
                } },
            { "router: a cancelled press neither falls back nor accepts its read",
                [](Rig& rig) {
                    auto& client = rig.conn(1);
                    rig.press();
                    rig.router.cancelPress();
                    // The request did reach the client. Its read is refused because the press
                    // behind it is gone.
                    const bool refused = !lastRid(client).isEmpty() && !rig.read(client, "S");
                    rig.clock.advance(5000);
                    return refused && rig.fallbacks == 0 && rig.ended(Outcome::fellBack("cancelled"));
                } },
            { "log: a routed session id is logged as a safe token",
                [](Rig& rig) {
                    auto& client = rig.conn(1);
                    rig.press();
                    // The history keeps the id in full, while the log line has a replacement that
                    // begins with "<". Only the log must be free of the client's text.
                    return rig.read(client, "SENTINEL secret text")
                        && rig.ended(Outcome::routed("SENTINEL secret text")) && rig.logs.filter("SENTINEL").isEmpty()
                        && rig.logs.last().contains("outcome routed session=<");
                } },
        });
}

void routerLog()
{
    // The text is sent in three places that a client controls: the detail of a decline, its
    // reason, and the request id of a read.
    const QString secret = "SENTINEL secret document text that must never be logged";
    Asked rig;
    rig.decline(rig.client, "other", secret);
    // The first decline has ended the press, so the second one needs a new request to answer.
    rig.press();
    rig.decline(rig.client, secret, "Edit view");
    rig.router.claimsRead(rig.client, secret);

    const QString log = rig.logs.join('\n');
    // The reason "other" comes from the first decline and the detail "Edit view" from the second,
    // so both show that harmless values are still logged beside withheld ones. The clock has not
    // moved, hence "+0ms".
    const QStringList told { "front=com.example.notes", "pid=500", "req=" + rig.rid, "declined other",
        "detail=Edit view", "+0ms" };
    UnitTests::check("connect: log: no client-supplied text in hotkey log lines",
        !log.contains("SENTINEL") && !log.contains("secret"), [&] { return log; });
    UnitTests::check("connect: log: lines carry front, pid, request id, reasons and timings",
        std::ranges::all_of(told, [&](const QString& part) { return log.contains(part); }), [&] { return log; });
}

}
