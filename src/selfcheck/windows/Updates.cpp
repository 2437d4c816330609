/*
 * Replays sequences of update events on a small value type and checks what the menu item, badge
 * and home row then show. A sequence is folded into a starting indicator, and the named starting
 * points are built afresh on each use, so the checks share no state but the app's language. The
 * check of the titles switches that language through all its values and leaves English for the
 * checks after it.
 */
#include <QTemporaryDir>

#include "foundation/text/L10n.h"
#include "foundation/text/Numbers.h"
#include "panel/home/HomeState.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/UnitTests.h"
#include "windows/updates/UpdateIndicator.h"

using UnitTests::check;

namespace {

using Indicator = UpdateIndicator;
using Events = std::vector<Indicator::Event>;

const Indicator::Pending kSaved { "0.3.22", "0.3.22" };

// Takes the indicator by value and returns the result, so a starting point can serve many
// sequences. Without a second argument the events meet a fresh indicator.
Indicator after(const Events& events, Indicator indicator = {})
{
    for (const Indicator::Event& event : events)
        indicator.apply(event);
    return indicator;
}

// Gives no separate display version, so the indicator has to show `version` itself.
Indicator::Event offer(const QString& version, bool userInitiated = false)
{
    return Indicator::WillShow { version, std::nullopt, userInitiated };
}

// `pending` and `skipped` play the part of what an earlier run saved; they are handed in directly,
// with no store involved.
Indicator::Event launch(
    const QString& running, std::optional<Indicator::Pending> pending, std::optional<QString> skipped = {})
{
    return Indicator::Launched { running, std::move(pending), std::move(skipped) };
}

Indicator waiting()
{
    return after({ offer("9.9.9") });
}
// Starts from the waiting 9.9.9 and ends with the session finished, so what is left is what
// outlasts the session.
Indicator skipped()
{
    return after(
        { Indicator::UserAttention(), Indicator::Skipped { "9.9.9" }, Indicator::SessionFinished() }, waiting());
}
// The running 0.3.21 is below the saved 0.3.22, so the update still waits.
Indicator relaunched()
{
    return after({ launch("0.3.21", kSaved) });
}

void alertTiming()
{
    using Timing = Indicator::AlertTiming;
    struct Case {
        const char* name;
        bool user, dictating, settling, reading;
        Timing expected;
    };
    // A check the user asked for overrides the three busy flags, shown here with all of them off
    // and all on. Otherwise a single busy flag is enough to make the alert wait.
    const Case cases[] = {
        { "a background update opens the alert at once when idle", false, false, false, false, Timing::Now },
        { "a background update's alert waits while recording a take", false, true, false, false, Timing::WhenIdle },
        { "a background update's alert waits while transcribing or correcting a take", false, false, true, false,
            Timing::WhenIdle },
        { "a background update's alert waits while reading aloud", false, false, false, true, Timing::WhenIdle },
        { "a background update's alert waits while all at once", false, true, true, true, Timing::WhenIdle },
        { "a check that the user asked for shows its alert itself (busy false)", true, false, false, false,
            Timing::AlreadyShown },
        { "a check that the user asked for shows its alert itself (busy true)", true, true, true, true,
            Timing::AlreadyShown },
    };
    for (const auto& [name, user, dictating, settling, reading, expected] : cases)
        check(name, Indicator::alertTiming(user, dictating, settling, reading) == expected);
}

void offers()
{
    check("a background update badges the icon", waiting().badge());
    check("a background update shows its menu item with the version",
        waiting().version() == "9.9.9" && waiting().menuTitle()->contains("9.9.9"));
    // Here the two versions differ: 100 stays in `pending` as the version, while 9.9.9 is what
    // gets shown.
    const Indicator build = after({ Indicator::WillShow { "100", "9.9.9", false } });
    check("the menu names the display version, not the build number",
        build.version() == "9.9.9" && build.pending->version == "100");

    // No Skipped event comes in between, and that alone sets this apart from skipping.
    const Indicator later = after({ Indicator::UserAttention(), Indicator::SessionFinished() }, waiting());
    check("Remind Me Later keeps badge, menu item and home row",
        later.badge() && later.version() == "9.9.9" && later.homeTitle());
    // Comparing whole indicators shows that the event changes no compared field, not just none of
    // the visible results.
    check("attention keeps the badge and the menu item", after({ Indicator::UserAttention() }, waiting()) == waiting());
    check("dismissing (or an error ending the session) keeps everything",
        after({ Indicator::SessionFinished() }, waiting()) == waiting());
    for (const bool user : { false, true }) {
        const Indicator found = after({ offer("9.9.9", user) });
        check(QString("an update found by any check is waiting (userInitiated %1)").arg(truth(user)),
            found.badge() && found.version() == "9.9.9");
    }
    // The user's offer names the version already waiting, so the three events together must lead
    // back to the same state.
    check("Install… after the session ended (a user check) keeps the indicator",
        after({ offer("9.9.9", true), Indicator::UserAttention(), Indicator::SessionFinished() }, waiting())
            == waiting());
}

void skipping()
{
    check("skipping clears badge, menu item and home row",
        !skipped().badge() && !skipped().version() && !skipped().homeTitle());
    check("skipping records the version", skipped().skipped == "9.9.9");
    // The offer of 9.9.9 is tried both ways: unasked it stays hidden, asked for by the user it
    // returns and wipes the skip. In between, 9.9.10 gets past the skip because 10 is above 9 as a
    // number; as text it would sort before 9.9.9.
    check("a scheduled check does not bring a skipped version back", !after({ offer("9.9.9") }, skipped()).version());
    const Indicator newer = after({ offer("9.9.10") }, skipped());
    check("a newer version after a skip shows again", newer.badge() && newer.version() == "9.9.10");
    const Indicator asked = after({ offer("9.9.9", true) }, skipped());
    check("a user check offering the skipped version un-skips it", asked.version() == "9.9.9" && !asked.skipped);
    check("a newer version replaces the waiting one", after({ offer("9.9.10") }, waiting()).version() == "9.9.10");
}

void relaunches()
{
    // Equal to the saved version, above it in the last part, and above it with fewer parts: 0.4
    // beats 0.3.22 because the second part already decides.
    for (const char* running : { "0.3.22", "0.3.23", "0.4" }) {
        const Indicator installed = after({ launch(running, kSaved) });
        check(QString("relaunch running %1 clears a saved 0.3.22 (installed)").arg(running),
            !installed.version() && !installed.badge());
    }
    check("relaunch running 0.3.21 shows a saved 0.3.22 at once",
        relaunched().badge() && relaunched().version() == "0.3.22" && relaunched().homeTitle());
    check("versions compare as numbers: 0.3.22 is newer than 0.3.9",
        after({ launch("0.3.9", kSaved) }).version() == "0.3.22");
    // The saved state names 0.3.22 both as waiting and as skipped. The skip wins and is kept.
    const Indicator declined = after({ launch("0.3.21", kSaved, "0.3.22") });
    check(
        "relaunch does not bring back a version saved as skipped", !declined.version() && declined.skipped == "0.3.22");
    // Once the running version reaches the skipped one, the skip has nothing left to hold back, so
    // the result equals a fresh indicator.
    check("a skip the running build has caught up with is forgotten",
        after({ launch("0.3.22", std::nullopt, "0.3.22") }) == Indicator());

    // Begins with 0.3.22 waiting and 0.3.21 running. `latest` is the newest version in the feed,
    // or nullopt if it has no item. The waiting version goes when `latest` is 0.3.21 or absent and
    // stays when it is 0.3.22.
    const auto found = [](std::optional<QString> latest) {
        return after({ Indicator::NoUpdateFound { "0.3.21", std::move(latest) } }, relaunched()).version();
    };
    check("no update and the feed's newest is running: stale indicator clears", !found("0.3.21"));
    check("no update and no item in the feed: stale indicator clears", !found(std::nullopt));
    check("no update but a newer item exists (system too old): indicator stays", found("0.3.22") == "0.3.22");
}

void savedVersions()
{
    const QTemporaryDir folder;
    // A file in the temporary folder keeps the user's own settings out of the test.
    platform::Defaults defaults(folder.filePath("defaults"), {});
    relaunched().save(defaults);
    const Indicator back = Indicator::saved(defaults);
    check("the waiting version survives a save and load", back.pending == kSaved && !back.skipped);
    // Goes into the store that still holds 0.3.22 from the first save, so save() must delete that
    // entry; merely not writing one would let the old version come back.
    skipped().save(defaults);
    const Indicator declined = Indicator::saved(defaults);
    check("a skip removes the saved version and keeps the skip", !declined.pending && declined.skipped == "9.9.9");
}

void titles()
{
    for (const AppLanguage language : AppLanguages::kAll) {
        // Must come before the titles are fetched, as their text depends on the current language.
        // A missing title becomes an empty string, which then fails its check.
        L10n::use(language);
        const QString menu = waiting().menuTitle().value_or(QString());
        const QString home = waiting().homeTitle().value_or(QString());
        const QString code = AppLanguages::rawValue(language);
        check(QString("update item in %1 names Quorvane 9.9.9").arg(code),
            menu.contains("9.9.9") && menu.contains("Quorvane"), [&] { return menu; });
        check(QString("home update row in %1 names Quorvane 9.9.9").arg(code),
            home.contains("9.9.9") && home.contains("Quorvane") && !home.endsWith(u'…'), [&] { return home; });
    }
    // Sets English outright, whatever language was current before the loop.
    L10n::use(AppLanguage::English);
}

void everythingAgrees()
{
    struct Scenario {
        const char* name;
        Events events;
    };
    // Each sequence starts from a fresh indicator. Some end with a waiting version and some
    // without, so the agreement is tested both ways.
    const Scenario scenarios[] = {
        { "no update", {} },
        { "background check found one", { offer("9.9.9") } },
        { "attended to", { offer("9.9.9"), Indicator::UserAttention() } },
        { "dismissed", { offer("9.9.9"), Indicator::SessionFinished() } },
        { "skipped",
            { offer("9.9.9"), Indicator::UserAttention(), Indicator::Skipped { "9.9.9" },
                Indicator::SessionFinished() } },
        { "user-initiated check", { offer("9.9.9", true) } },
        { "found again after a skip", { offer("9.9.9"), Indicator::Skipped { "9.9.9" }, offer("9.9.10") } },
        { "relaunched, not yet installed", { launch("0.3.21", kSaved) } },
        { "relaunched, installed", { launch("0.3.22", kSaved) } },
    };
    for (const auto& [name, events] : scenarios) {
        const Indicator indicator = after(events);
        const std::optional<QString> home = indicator.homeTitle();
        const bool waits = indicator.version().has_value();
        // A title or badge with no waiting version is as wrong as a missing one, hence the
        // comparison with `waits` instead of a plain test for presence.
        check(QString("home update row and badge follow the menu item: ") + name,
            home.has_value() == waits && indicator.menuTitle().has_value() == waits && indicator.badge() == waits);
        // The version is dereferenced below, which needs one to be there.
        if (waits)
            check(QString("home update row names the waiting version: ") + name,
                home && home->contains(*indicator.version()), [&] { return home.value_or("nil"); });
    }
}

void fakedUpdate()
{
    // Builds an environment of its own, so a variable set for the real process plays no part.
    const auto fake = [](const QString& value, bool isRelease) {
        QProcessEnvironment environment;
        environment.insert("QUORVANE_FAKE_UPDATE", value);
        return Indicator::fakeVersion(environment, isRelease);
    };
    check("dev build fakes an update from the environment", fake("9.9.9", false) == "9.9.9");
    check("release build ignores QUORVANE_FAKE_UPDATE", !fake("9.9.9", true));
    // The value given is a single space: blank text counts as empty.
    check("an empty QUORVANE_FAKE_UPDATE fakes nothing", !fake(" ", false));
}

}

void Suites::updateIndicator()
{
    check("no update: no badge, no menu item", !Indicator().badge() && !Indicator().menuTitle());
    alertTiming();
    offers();
    skipping();
    relaunches();
    savedVersions();
    titles();
    everythingAgrees();
    check("a fresh indicator puts no update row on the card", !HomeState().updateTitle);
    fakedUpdate();
}
