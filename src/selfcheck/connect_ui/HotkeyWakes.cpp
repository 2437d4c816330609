/*
 * Follows a press in an application that has no connection: the router opens a wake URL, and a
 * client is expected to come back with the id from it. One test walks the whole way to a routed
 * read, another covers wakes that must not open anything, and the scenarios cover clients and
 * timers that let the press down. In those that fail, the user's press must end in exactly one
 * fallback with the right reason. Time moves only through the rig's clock.
 */
#include "selfcheck/connect_ui/Groups.h"
#include "selfcheck/connect_ui/HotkeyRig.h"
#include "selfcheck/support/UnitTests.h"

namespace ConnectTestsC {

namespace {

// No connection has been added for pid 500 when this is first called, so the router has to turn to
// the declared scheme.
void wake(Rig& rig)
{
    rig.declare();
    rig.press(front(500, kNotesEntry));
}

void wholeWake()
{
    Rig rig;
    const auto check = [&](const QString& name, bool held) {
        UnitTests::check("connect: router: " + name, held, [&] { return rig.logs.join(" | "); });
    };
    wake(rig);
    // The id is taken from the opened URL, the one place a real client could learn it, and must
    // come back unchanged in the read request.
    const QString id = rig.clock.wakeId();
    check("wake URL <scheme>://quorvane-connect/read?requestId=…&v=1 opened with the frontmost bundle",
        rig.clock.opened.size() == 1 && rig.clock.opened[0].app == kNotesEntry && !id.isEmpty()
            && rig.clock.lastURL() == "notesapp://quorvane-connect/read?requestId=" + id + "&v=1"
            && rig.clock.handlerLookups == 1 && rig.fallbacks == 0);

    // This client knows the right id, but its pid is 900 while the press was in 500. The id alone
    // must not win it the request, and the press must go on waiting.
    auto& stranger = rig.woken(7, 900);
    rig.router.connectionReady(stranger);
    check("wakeRequestId from a connection that does not resolve is an ordinary hello",
        requests(stranger).empty() && rig.router.press());

    // 400 ms of the 1500 ms wake budget are spent before the client appears. The 60 seconds that
    // follow would exhaust it many times over, so no fallback shows that waiting for consent stops
    // the count.
    rig.clock.advance(400);
    auto& client = rig.woken(8);
    rig.router.connectionConsentPending(client);
    rig.clock.advance(60'000);
    rig.router.connectionReady(client);
    check("wake budget suspended during consent; readRequest right after connectionReady",
        rig.fallbacks == 0 && lastRid(client) == id);

    rig.clock.advance(299);
    // The read has to come first in this condition, since it is what ends the press.
    check("wake → hello{wakeRequestId} → readRequest → read routed",
        rig.read(client, "SW") && rig.fallbacks == 0 && rig.ended(Outcome::routed("SW")));
}

void refusedWakes()
{
    struct Case {
        const char* name;
        std::optional<QString> scheme, handler;
        const char* reason;
    };
    // The first two have a usable scheme but no handler, or another application's. The third has
    // the right handler but no scheme, so the handler must not even be asked for.
    const Case cases[] = {
        { "noHandler → no open, silent fallback", "notesapp", std::nullopt, "noHandler" },
        { "handlerMismatch → no open, silent fallback", "notesapp", "com.other.app", "handlerMismatch" },
        { "unusable declaration → no handler lookup, no open, fallback", std::nullopt, kNotes, "noTarget" },
    };
    for (const auto& [name, scheme, handler, reason] : cases) {
        Rig rig;
        // A catalog template is on offer in each case, so an empty list of opened URLs also shows
        // that it is not used as a way around the refusal.
        rig.router.catalogWakeTemplate = [](const QString&) { return "notesapp://x?requestId={id}"; };
        rig.clock.decl = HotkeyDeclaration { { 1 }, true, scheme };
        rig.clock.handlerId = handler;
        rig.press(front(500, kNotesEntry));
        UnitTests::check(QString("connect: router: ") + name,
            rig.clock.opened.empty() && rig.clock.handlerLookups == (scheme ? 1 : 0) && rig.fellBackOnce(reason));
    }
}

}

// A press in an application that is not connected yet.
void routerWake()
{
    wholeWake();
    refusedWakes();
    checkEach("connect: router: ",
        {
            { "wake budget 1500 ms → fallback",
                [](Rig& rig) {
                    wake(rig);
                    // 1499 ms is just inside the budget and must not fall back; two more make
                    // 1501, just past it.
                    rig.clock.advance(1499);
                    const bool waited = rig.fallbacks == 0;
                    rig.clock.advance(2);
                    return waited && rig.fellBackOnce("wakeTimeout");
                } },
            { "consentDenied on the woken connection → fallback",
                [](Rig& rig) {
                    wake(rig);
                    auto& client = rig.woken(8);
                    rig.router.connectionConsentPending(client);
                    rig.router.connectionConsentDenied(client);
                    return rig.fellBackOnce("consentDenied");
                } },
            { "woken connection without hotkey-target → fallback",
                [](Rig& rig) {
                    wake(rig);
                    auto& client = rig.woken(8, 500, false);
                    rig.router.connectionReady(client);
                    return rig.fellBackOnce("noTarget") && requests(client).empty();
                } },
            { "open failure → exactly one fallback",
                [](Rig& rig) {
                    // Must be set before the press, because the completion is called inside open.
                    // The 5000 ms afterwards would bring out a leftover timer as a second
                    // fallback.
                    rig.clock.openResult = false;
                    wake(rig);
                    rig.clock.advance(5000);
                    return rig.fellBackOnce("wakeFailed");
                } },
            { "synchronous wake answer is not undercut by a stale wake timer",
                [](Rig& rig) {
                    // The client says hello inside open, before the press has returned. A wake
                    // timer started or left running after that would fire in the next 5000 ms and
                    // end a press that was already answered.
                    rig.clock.onOpen = [&] { rig.woken(9); };
                    wake(rig);
                    rig.clock.advance(5000);
                    rig.router.connectionReady(*rig.conns.at(0));
                    rig.clock.advance(250);
                    const bool claimed = rig.read(*rig.conns.at(0), "SX");
                    rig.clock.advance(5000);
                    return claimed && rig.fallbacks == 0;
                } },
            { "two presses during a wake → one fallback",
                [](Rig& rig) {
                    // The second press takes the place of the first: two URLs are opened, but only
                    // one timeout may lead to a fallback.
                    wake(rig);
                    wake(rig);
                    rig.clock.advance(5000);
                    return rig.fellBackOnce("wakeTimeout") && rig.clock.opened.size() == 2;
                } },
        });
}

}
