/*
 * Takes a connections pane through its states by clicking its buttons, and checks the texts, the
 * launched apps, the opened URLs and the store after each step. Walk holds one pane with two
 * catalog entries, and its methods run in a fixed order because each starts from the grants,
 * launches and settings left by the one before. followsStore, lastUse and coolDown stand alone and
 * need nothing from that walk. The rig stands in for the clock and for opening URLs, so timeouts
 * are reached by advancing it and not by waiting.
 */
#include <QLayout>
#include <QRadioButton>

#include "connect_ui/ProgramIconView.h"
#include "panel/controls/BarButton.h"
#include "panel/controls/Label.h"
#include "panel/controls/LinkButton.h"
#include "platform/tasks/Notifications.h"
#include "selfcheck/connect_ui/ConnectionsRig.h"
#include "selfcheck/connect_ui/Groups.h"

namespace ConnectTestsConnections {

namespace {

using ConnectTestsC::kNotes;

const QString kNotesClient = "com.example.notes.plugin";
const QString kNotesHint = "Run the command in Notes.";

// An entry that can be woken by URL, where {id} marks the place of the request id. It sets no page
// to get the app from, and its row says Coming soon while the app is missing.
ConnectCatalogEntry notesEntry()
{
    return { .id = "notes",
        .name = "Notes",
        .bundleId = kNotes,
        .clientIds = { kNotesClient },
        .pluginBased = true,
        .category = "Notes",
        .developer = "Example",
        .wakeURLTemplate = "notesapp://quorvane-connect?requestId={id}&v=1",
        .finishHint = kNotesHint };
}

// An empty action means that the button must be hidden, and a given one that it must not be.
// isHidden tells whether a widget was itself hidden, so it works for a pane that is not on screen,
// where isVisible would be false throughout.
bool says(const ConnectionsRow& row, const QString& status, const QString& action, bool enabled = true)
{
    return row.status->text() == status && row.button->text() == action && row.button->isHidden() == action.isEmpty()
        && row.button->isEnabled() == enabled;
}

// Help is on offer while the hint is still collapsed, so the text must already be set although it
// is hidden.
bool offersHelp(const ConnectionsRow& row, const QString& hint)
{
    return row.hint->isHidden() && !row.helpButton->isHidden() && row.hint->text() == hint;
}

// One pane, taken by its buttons through all that its two entries can be.
struct Walk {
    // Members are built in this order and destroyed in reverse: the pane needs the store and the
    // router, and the store needs the folder. Keep new members in line with that.
    const Folder folder;
    ConnectStore store { folder.stateFile() };
    Rig rig;
    Pane pane { { reader(), notesEntry() }, store, rig.router };
    // Both references are taken once, before the first reload, and used to the end of the walk, so
    // the pane must keep the same row objects for its catalog entries.
    ConnectionsRow& app = *pane.rows().at(0);
    ConnectionsRow& notes = *pane.rows().at(1);

    // Compares the widgets in layout order, exactly. A spacer or nested layout in the list yields
    // a null widget and so counts as a difference.
    bool lists(const std::vector<QWidget*>& rows) const
    {
        const QLayout* list = app.parentWidget()->layout();
        std::vector<QWidget*> found;
        for (int index = 0; index < list->count(); ++index)
            found.push_back(list->itemAt(index)->widget());
        return found == rows;
    }

    void notInstalled();
    void connectWithoutWake();
    void connectWithWake();
    void revoke();
    void otherApps();
    void switches();
};

void Walk::notInstalled()
{
    // Makes every app look missing and keeps the real lookup, which is put back at the end of this
    // method.
    const auto installed = std::exchange(pane.appURL, [](const QString&) { return std::nullopt; });
    check("before the first reload nothing is resolved (the window measures it unread)", pane.states().empty());
    pane.reload();
    check("rows: app type, category and developer stay on hover",
        app.name->text() == "Reader" && app.name->toolTip() == L("App") + " · Reader · Example"
            && notes.name->toolTip().startsWith(L("Plugin")));
    check("not installed: Not installed, Get ↗",
        pane.is("reader", Kind::NotInstalled) && says(app, L("Not installed"), L("Get ↗")));
    // For a missing app the button leads to its web page; the launch list has to stay empty.
    app.button->click();
    check("…which opens the page in the browser, launching nothing",
        pane.pages == QStringList { kPage } && pane.launched.isEmpty());
    check("coming soon: a muted status and no button",
        pane.is("notes", Kind::ComingSoon) && says(notes, L("Coming soon"), {}, false) && notes.icon->opacity() < 1);
    check("the app list starts with only catalog rows", lists({ &app, &notes }));
    pane.appURL = installed;
    // The pane looks up installed apps on reload, so restoring the lookup alone would leave the
    // rows as not installed for the next step.
    pane.reload();
}

void Walk::connectWithoutWake()
{
    check("installed: Not connected, Connect",
        pane.is("reader", Kind::NotConnected) && says(app, L("Not connected"), L("Connect")) && app.hint->isHidden());
    app.button->click();
    // Reader has no wake URL, so starting the app is all the button can do, and the user finishes
    // with the shortcut that the hint names.
    check("Connect without a wake: opens the app, no URL, offers collapsed help",
        pane.launched == QStringList { "com.example.reader.app.desktop" } && rig.clock.opened.empty()
            && offersHelp(app, L("Press %@ in %@ to finish connecting.", QString("Alt+Shift+R"), QString("Reader"))),
        app.hint->text());
    app.helpButton->click();
    check("connection help expands the stored instruction", !app.hint->isHidden());
    app.helpButton->click();
    check("connection help collapses again", app.hint->isHidden());
}

void Walk::connectWithWake()
{
    // The router asks by bundle id, so only Notes gets a template and Reader stays without a wake.
    rig.router.catalogWakeTemplate = [](const QString& id) {
        return id == kNotes ? notesEntry().wakeURLTemplate : std::nullopt;
    };
    rig.clock.resolve = [](pid_t peer, const Frontmost&) { return peer == 500; };
    // Another app is registered for the URL scheme, so opening the URL would reach the wrong one.
    // The button then falls back to launching Notes itself.
    rig.clock.handlerId = "com.other.app";
    notes.button->click();
    // Two launches in total: Reader from the previous step and Notes now.
    check("Connect with a handler mismatch: opens the app without the URL, shows the app's hint",
        pane.launched.size() == 2 && rig.clock.opened.empty() && offersHelp(notes, kNotesHint)
            && notes.button->isEnabled());

    rig.clock.handlerId = kNotes;
    notes.button->click();
    // The launch count stays at two, since the URL alone wakes the app. The button is disabled
    // while it waits for an answer.
    check("Connect with a wake: the URL opened, not activated; Connecting… until the app answers",
        rig.clock.opened.size() == 1 && rig.clock.lastURL().startsWith("notesapp:") && !rig.clock.opened[0].activates
            && pane.launched.size() == 2 && pane.connecting() == "notes"
            && says(notes, L("Connecting…"), L("Connecting…"), false) && notes.helpButton->isHidden());

    // One millisecond beyond the wait, after which the row must return to its idle state by
    // itself.
    rig.clock.advance(HotkeyRouter::connectWakeMs + 1);
    check("no answer: only the finish-connecting hint (the plugin exists; no coming-soon line)",
        !pane.connecting() && says(notes, L("Not connected"), L("Connect")) && offersHelp(notes, kNotesHint));

    // Notes is connecting again when Reader is clicked. Only one entry can be connecting at a
    // time, so the first row must go back without its timeout passing.
    notes.button->click();
    app.button->click();
    check("connecting another app ends Connecting… of the first", says(notes, L("Not connected"), L("Connect")));

    notes.button->click();
    auto& plugin = rig.woken(8);
    // The grant is stored before the router hears that the connection is ready, in the order of a
    // real consent.
    allow(store, kNotesClient, "Notes");
    rig.router.connectionReady(plugin);
    // A wake made by Connect ends with the connection alone; an outstanding request here would
    // mean that it was taken for a hotkey press.
    check("the woken plugin is allowed: Connected, used just now, Revoke, no readRequest",
        pane.is("notes", Kind::Connected) && says(notes, L("Connected"), L("Revoke")) && !notes.statusIcon->isHidden()
            && notes.name->toolTip().contains(L("Used just now")) && notes.helpButton->isHidden() && !pane.connecting()
            && ConnectTestsC::requests(plugin).empty());
    // The grant's identity is the client id behind the prefix "unverified:", and the row shows it
    // only in the tooltip.
    check("an unverified app keeps a plain warning and its identity on hover",
        !notes.verification->isHidden() && notes.verification->text() == L("Unverified")
            && notes.verification->ink() == SystemColor::kOrange
            && notes.name->toolTip().contains("unverified:" + kNotesClient));
}

void Walk::revoke()
{
    int revocations = 0;
    const platform::Observation counting = platform::observe(
        ConnectStore::kDidRevoke, [&] { ++revocations; }, &store);
    // Notes still has its grant from the previous step, so this second one makes two for the same
    // client.
    allow(store, kNotesClient, "Notes");
    const QString otherToken = allow(store, "com.other.app", "Other");
    const std::optional<AllowedApp> folded = pane.states().at("notes").app;
    check("two grants for one app are one row", pane.rows().size() == 2 && folded && folded->grantIds.size() == 2);
    notes.button->click();
    // Of the three grants, the two for Notes go, with one notification each, and the one for the
    // other app stays.
    check("Revoke removes all of the entry's grants (each posted for the server), and the row offers Connect",
        revocations == 2 && store.grants().size() == 1 && says(notes, L("Not connected"), L("Connect")));

    const QString readerToken = store.mintGrant(kReader, "ABCDE12345:r", "Reader");
    // Revokes what is left, the grants of Reader and of the other app, so that two tokens are
    // cooling down and the store is empty for the next step.
    for (const GrantRecord& grant : store.grants())
        store.revoke(grant.id);
    check("both revoked tokens are in their cool-down",
        store.isRecentlyRevoked(readerToken) && store.isRecentlyRevoked(otherToken));
    // Pressing Connect shows that the user wants this app back, so its revoked token is accepted
    // again while the other one stays refused.
    app.button->click();
    check("Connect lifts the cool-down for that entry only",
        !store.isRecentlyRevoked(readerToken) && store.isRecentlyRevoked(otherToken));
}

void Walk::otherApps()
{
    // The name contains markup and a line feed. The row must show the tags as plain text and drop
    // the line feed.
    allow(store, "com.example.pad", "<b>Pad</b>\n");
    allow(store, "com.example.pad", "<b>Pad</b>\n");
    // Indexing an empty list below would be undefined, so the step ends here with a failed check.
    if (pane.otherRows().size() != 1)
        return check("other apps: one row per app", false);
    ConnectionsRow& pad = *pane.otherRows()[0];
    check("other apps: one row per app, warning, Connected and Revoke, last-used time on hover",
        pad.name->text() == "<b>Pad</b>" && !pad.verification->isHidden() && says(pad, L("Connected"), L("Revoke"))
            && pad.name->toolTip().contains(L("Unverified")) && pad.name->toolTip().contains(L("Used just now")));
    check("all apps share one list, with catalog rows first and other apps last", lists({ &app, &notes, &pad }));
    // This click removes the row, so pad must not be used after it.
    pad.button->click();
    check("other apps: Revoke removes every grant and its row, leaving catalog apps",
        store.grants().empty() && pane.otherRows().empty() && lists({ &app, &notes }));
}

void Walk::switches()
{
    check("switches: defaults shown (enabled, controls, routing on, prefer selection)",
        pane.enabledCheck->isChecked() && pane.controlsCheck->isChecked() && pane.routeCheck->isChecked()
            && pane.preferSelection->isChecked() && !pane.preferDocument->isChecked() && pane.disabledNote->isHidden());
    pane.preferDocument->click();
    pane.routeCheck->click();
    pane.controlsCheck->click();
    // The clicks leave access on, the document preferred and the two other switches off. With
    // routing off there is nothing to prefer, so the preference buttons are disabled too.
    check("switches: edits write ConnectStore.settings",
        store.settings() == ConnectSettings { true, false, "document", false } && !pane.preferSelection->isChecked()
            && !pane.preferSelection->isEnabled());

    // Routing goes back on first. Otherwise the preference buttons would already be disabled, and
    // they could not become enabled again at the end.
    pane.routeCheck->click();
    pane.enabledCheck->click();
    const std::vector<QWidget*> dependent { app.button, pane.routeCheck, pane.controlsCheck, pane.preferSelection,
        pane.preferDocument };
    check("access off: the orange note shows, and Connect is unavailable",
        !store.settings().enabled && !pane.disabledNote->isHidden() && pane.is("reader", Kind::NotConnected)
            && std::ranges::none_of(dependent, &QWidget::isEnabled));
    pane.enabledCheck->click();
    // Enabled is not the same as checked: the controls switch is still off from before, but it can
    // be used again.
    check("access on again: the note goes",
        store.settings().enabled && pane.disabledNote->isHidden()
            && std::ranges::all_of(dependent, &QWidget::isEnabled));
}

void followsStore()
{
    const Folder folder;
    ConnectStore store(folder.stateFile());
    int changes = 0;
    // This observer is registered before the pane's, so a pane that displaced the others would
    // leave the count at zero.
    const auto counted = platform::observe(
        ConnectStore::kDidChange, [&] { ++changes; }, &store);
    Rig rig;
    Pane({ reader() }, store, rig.router).reload();     // one that is gone by the time of the change
    Pane pane({ reader() }, store, rig.router);
    pane.reload();
    allow(store, kReader);
    // One grant must give exactly one notification, and the pane must have updated without a
    // further reload.
    check("the pane follows the store beside its other observers", changes == 1 && pane.is("reader", Kind::Connected));
}

void lastUse()
{
    const AppLanguage before = L10n::language();
    const QDateTime now = QDateTime::currentDateTimeUtc();
    QStringList texts;
    for (const AppLanguage language : AppLanguages::kAll) {
        // The language is global, so it is switched for each text and restored below before the
        // other checks run.
        L10n::use(language);
        // 7200 seconds are two hours, so each language's text must contain a 2.
        texts += ConnectionsRow::used(now.addSecs(-7200), now);
    }
    L10n::use(before);
    // The first language gives the exact English text. Finding "hours" in only one text shows that
    // the others are translated and did not fall back to English.
    check("Used <relative time>, localised",
        texts[0] == "Used 2 hours ago" && texts.filter("2") == texts && texts.filter("hours").size() == 1,
        texts.join("; "));
}

}

// A revoked token is refused for a while, unless the user connects its application again.
void coolDown()
{
    const Folder folder;
    ConnectStore store(folder.stateFile());
    const QString own = store.mintGrant(kReader, "ABCDE12345:r", "Reader");
    const QString other = store.mintGrant("com.other.app", "ABCDE12345:o", "Other");
    for (const GrantRecord& grant : store.grants())
        store.revoke(grant.id);
    check("cool-down: both revoked tokens are refused", store.isRecentlyRevoked(own) && store.isRecentlyRevoked(other));

    store.liftCoolDown({ kReader });
    check("cool-down: lifted for that app's client id only",
        !store.isRecentlyRevoked(own) && store.isRecentlyRevoked(other)
            && store.recentlyRevokedClientIds() == std::set<QString> { "com.other.app" });
    // Reads the file again, so a lift kept only in memory would be noticed.
    ConnectStore reopened(folder.stateFile());
    check("cool-down: the lift is saved", !reopened.isRecentlyRevoked(own) && reopened.isRecentlyRevoked(other));

    // These records have an identity but no client id, so the lift has to match them by the id
    // behind "unverified:".
    platform::writeAtomically(folder.stateFile(),
        R"({"enabled":true,"grants":[],"revoked":[)"
        R"({"id":"aa","identity":"unverified:com.example.reader","revokedAt":"2099-01-01T00:00:00Z"},)"
        R"({"id":"bb","identity":"unverified:com.other.app","revokedAt":"2099-01-01T00:00:00Z"}]})");
    ConnectStore older(folder.stateFile());
    // The clock stands 100 seconds after the revocations, 4'070'908'800 being the start of 2099,
    // so both are recent and are not dropped for their age.
    older.now = [] { return QDateTime::fromSecsSinceEpoch(4'070'908'900); };
    older.liftCoolDown({ kReader });
    const QByteArray saved = savedState(older);
    check("cool-down: a revocation without a client id is lifted by its unverified identity",
        !saved.contains("\"aa\"") && saved.contains("\"bb\""), saved);
}

void pane()
{
    // One Walk serves all six steps. Their order is part of the test: the launch counts add up,
    // revoke needs the grant from connectWithWake, and otherApps expects a store without grants.
    Walk walk;
    walk.notInstalled();
    walk.connectWithoutWake();
    walk.connectWithWake();
    walk.revoke();
    walk.otherApps();
    walk.switches();
    followsStore();
    lastUse();
}

}
