/*
 * Checks how an app is woken through a URL when its client is a plug-in that the app cannot
 * declare. Two paths share the router: a connect-only wake, which ends once with a result and
 * never reads, and a hotkey press, which goes on to a read or a fallback. The rig's clock records
 * what was opened and moves time by hand, so deadlines are tested without waiting. A wake is
 * started first, then a client with the woken request id appears, and consent or readiness is
 * reported to the router.
 */
#include "selfcheck/connect_ui/ConnectionsRig.h"
#include "selfcheck/connect_ui/Groups.h"

namespace ConnectTestsConnections {

namespace {

using namespace ConnectTestsC;
using End = ConnectWake::End;
using Start = ConnectWake::Start;

// A rig with Obsidian installed that also collects the results of connect-only wakes. The callback
// keeps a pointer to this object, so it must stay in place while a wake is pending.
struct Obsidian : Rig {
    Obsidian() { installObsidian(*this); }

    Start wake(bool activates = false)
    {
        return router.wakeToConnect(
            kObsidianEntry, kObsidian, activates, std::nullopt, [this](End end) { ends.push_back(end); });
    }
    // Exactly one URL was opened, for the right app and without activating it; a second open fails
    // this as well.
    bool openedPlainURL() const
    {
        return clock.opened.size() == 1 && clock.lastURL() == obsidianURL(*this)
            && clock.opened[0].app == kObsidianEntry && !clock.opened[0].activates;
    }
    // Comparing with a list of one catches both a missing result and a repeated one. The router
    // must also have let go of the wake.
    bool endedOnce(End end) const { return ends == std::vector { end } && !router.connectWake(); }

    std::vector<End> ends;
};

void wakeThatConnects()
{
    Obsidian rig;
    check("connect-only: the template URL opened with the app, not activated",
        rig.wake() == Start::Woken && rig.openedPlainURL(), rig.clock.lastURL());

    // The right request id from a different process must leave the wake pending and unclaimed, so
    // that the real client can still take it.
    rig.woken(7, 900);
    check("connect-only: an echo from another process does not claim it",
        rig.router.connectWake() && !rig.router.connectWake()->connId);

    auto& client = rig.woken(8);
    rig.router.connectionConsentPending(client);
    // A minute is far beyond the 15 seconds allowed for an answer, so this passes only if a
    // pending consent stops that deadline: the user may take their time.
    rig.clock.advance(60'000);
    rig.router.connectionReady(client);
    // Gives anything scheduled by the welcome time to run before the check that nothing was sent.
    rig.clock.advance(5000);
    check("connect-only: consent → welcome sends no readRequest and starts no session",
        client.sentForTests.empty() && rig.fallbacks == 0 && rig.router.history().empty() && !rig.router.press()
            && rig.sessions.toggles + rig.sessions.preempts == 0 && rig.ends == std::vector { End::Connected });
    check("connect-only: done, nothing left pending", !rig.router.connectWake());
}

}

void templateURL()
{
    const auto url = [](const QString& id, const QString& from = kObsidianTemplate) {
        return HotkeyDeclaration::wakeURLFromTemplate(from, id);
    };
    const QString id = HotkeyRouter::newRequestId();
    // The id uses every kind of character that is allowed, and all must appear in the URL
    // unescaped.
    check("template: {id} filled, exactly obsidian://quorvane-connect?requestId=<id>&v=1",
        url("Ab9_-.:z") == "obsidian://quorvane-connect?requestId=Ab9_-.:z&v=1");
    check(
        "template: a router request id is accepted", url(id) == "obsidian://quorvane-connect?requestId=" + id + "&v=1");
    // The id goes into the query as it is, so "a&b=c" would add a parameter of its own. The third
    // one is a single character over the limit of 64.
    check("template: an id outside [A-Za-z0-9._:-]{1,64} is refused",
        !url("") && !url("a&b=c") && !url(QString(65, 'a')));
    // Without {id} the URL would carry no request id, and a connecting client could not be matched
    // to its wake.
    check("template: one without {id} or with a bad scheme is refused",
        !url("a", "obsidian://quorvane-connect?v=1") && !url("a", "Bad Scheme://x?requestId={id}"));
}

// The wake of the pane's Connect button.
void connectOnlyWake()
{
    wakeThatConnects();
    // Each case gets a new rig and returns whether its rule held. The lambdas capture nothing, as
    // they must convert to plain function pointers.
    const std::pair<QString, bool (*)(Obsidian&)> cases[] = {
        { "a desktop entry's declaration is used first, and activates when asked",
            [](Obsidian& rig) {
                // The template for this app is still there, so the folioview URL shows that the
                // declaration wins over it.
                rig.clock.decl = HotkeyDeclaration { { 1 }, true, "folioview" };
                return rig.wake(true) == Start::Woken && rig.clock.opened.at(0).activates
                    && rig.clock.lastURL().startsWith("folioview://quorvane-connect/read?requestId=");
            } },
        { "handler mismatch, no handler, no wake URL → nothing opened",
            [](Obsidian& rig) {
                // Three attempts on one rig, so a refused start must leave no wake behind. In the
                // last one the handler is missing as well, yet the answer is NoWakeURL: the URL is
                // settled before its handler is looked at.
                rig.clock.handlerId = "com.other.app";
                const Start mismatched = rig.wake();
                rig.clock.handlerId.reset();
                const Start unhandled = rig.wake();
                rig.router.catalogWakeTemplate = [](const QString&) { return std::nullopt; };
                return mismatched == Start::HandlerMismatch && unhandled == Start::NoHandler
                    && rig.wake() == Start::NoWakeURL && rig.clock.opened.empty() && !rig.router.connectWake();
            } },
        { "no hello in time → noAnswer, once",
            [](Obsidian& rig) {
                rig.wake();
                // Steps to 14,999 ms and then to 15,001 ms, so the deadline must fall between the
                // two.
                rig.clock.advance(14'999);
                const bool waited = rig.ends.empty();
                rig.clock.advance(2);
                return waited && rig.endedOnce(End::NoAnswer) && rig.fallbacks == 0;
            } },
        { "consent denied → declined, no fallback, no read",
            [](Obsidian& rig) {
                rig.wake();
                auto& client = rig.woken(8);
                rig.router.connectionConsentPending(client);
                rig.router.connectionConsentDenied(client);
                // Runs past the deadline to show that a denied wake does not report NoAnswer as
                // well.
                rig.clock.advance(60'000);
                return rig.endedOnce(End::Declined) && rig.fallbacks == 0 && requests(client).empty();
            } },
        { "the open failing → noAnswer",
            [](Obsidian& rig) {
                // The result must come at once, without the clock being moved.
                rig.clock.openResult = false;
                rig.wake();
                return rig.endedOnce(End::NoAnswer);
            } },
        { "independent of a hotkey press",
            [](Obsidian& rig) {
                rig.wake();
                // The press is in another app that has no way to be woken, so it falls back by
                // itself. That fallback must neither end nor claim the pending wake, which
                // connects afterwards.
                rig.press(front(700, kNotesEntry));
                auto& client = rig.woken(8);
                rig.router.connectionReady(client);
                return rig.endedOnce(End::Connected) && rig.fellBackOnce("noTarget") && requests(client).empty();
            } },
    };
    for (const auto& [name, holds] : cases) {
        Obsidian rig;
        // Run before the call to check, because the order in which arguments are evaluated is not
        // fixed and the logs must be read after the case has filled them.
        const bool held = holds(rig);
        check("connect-only: " + name, held, rig.logs.join(" | "));
    }
}

// A press in an application that cannot declare itself, because its client is a plug-in.
void templateHotkeyWake()
{
    // Unlike the connect-only wake, this one starts from a press, so the same template URL must
    // lead on to a read.
    const Frontmost obsidian = front(500, kObsidianEntry, kObsidian);
    Obsidian rig;
    rig.press(obsidian);
    check("hotkey: no declaration → the catalogue template, handler checked, not activated",
        rig.openedPlainURL() && rig.clock.handlerLookups == 1 && rig.fallbacks == 0, rig.clock.lastURL());

    auto& plugin = rig.woken(8);
    rig.router.connectionConsentPending(plugin);
    rig.router.connectionReady(plugin);
    // The request carries the id that went out in the URL, which ties the plugin's connection to
    // this press. Exactly one is sent, although consent came in between.
    check("hotkey: the woken plugin then gets the normal readRequest",
        requests(plugin).size() == 1 && lastRid(plugin) == rig.clock.wakeId());
    check(
        "hotkey: and reads in place", rig.read(plugin, "SO") && rig.fallbacks == 0 && rig.ended(Outcome::routed("SO")));

    Obsidian taken;
    taken.clock.handlerId = "com.other.app";
    taken.press(obsidian);
    check("hotkey: template wake with another handler → nothing opened, fallback",
        taken.clock.opened.empty() && taken.fellBackOnce("handlerMismatch"));

    // With no template for this app there is no URL, so the press must fall back before any
    // handler is looked up.
    Obsidian unknown;
    unknown.press(front(500, kNotesEntry));
    check("hotkey: an app with neither a declaration nor a template → noTarget",
        unknown.clock.opened.empty() && unknown.clock.handlerLookups == 0 && unknown.fellBackOnce("noTarget"));
}

}
