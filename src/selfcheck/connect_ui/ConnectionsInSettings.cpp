/*
 * Checks the connections pane inside the settings window: moving between the list and the setup
 * page, fitting the width in each language, and scrolling a long list. Each test builds its own
 * Window, which points the pane at a temporary store and a fixed set of installed apps. Grants are
 * put straight into that store, and the pane is then reached by selecting tabs, following links or
 * clicking its buttons.
 */
#include <QScrollArea>

#include "panel/controls/Form.h"
#include "panel/window/WindowPicture.h"
#include "platform/tasks/MainLoop.h"
#include "selfcheck/connect_ui/ConnectionsRig.h"
#include "selfcheck/connect_ui/Groups.h"
#include "windows/settings/SettingsWindow.h"

namespace ConnectTestsConnections {

namespace {

// With a store of its own, and Obsidian as the one installed application.
struct Window {
    // The pane gets its store and app lookup through functions, replaced here before a test
    // touches it. The first captures this, so a Window must stay where it was built.
    Window()
    {
        pane.store = [this]() -> ConnectStore& { return store; };
        pane.appURL = [](const QString& id) { return id == kObsidian ? std::optional(kObsidianEntry) : std::nullopt; };
    }

    // No setup id means that the list itself is showing, so both parts are needed to tell the list
    // from a setup page.
    bool shows(const std::optional<QString>& setup) const
    {
        return window.currentTabID() == "Connections" && window.currentConnectionSetupID() == setup;
    }
    void follow(const QString& tab)
    {
        // Leaves the pane first, so that a page still open from an earlier step cannot pass for
        // the result of the link.
        window.select("General");
        window.open({ tab, "obsidian" });
    }
    int widthOf(const QString& tab)
    {
        window.select(tab);
        // The width is only meaningful once the newly selected tab has been laid out.
        WindowPicture::layOut(window);
        return window.fittingWidth();
    }

    // The window is declared after the store and therefore destroyed before it, so the pane never
    // outlives the store that it refers to.
    const Folder folder;
    ConnectStore store { folder.stateFile() };
    SettingsWindow window;
    ConnectionsPane& pane = window.connections;
};

}

void window()
{
    Window settings;
    SettingsWindow& window = settings.window;
    window.select("Connected Apps");
    check("one Connections pane; “Connected Apps” is another name for it",
        settings.shows({}) && window.tabIDs().filter("Connect").size() == 1);

    settings.pane.reload();
    // Without the row the click is skipped, and the next check reports the failure.
    if (const ConnectionsRow* row = settings.pane.row("obsidian"))
        row->button->click();
    check("Obsidian setup navigates inside Settings with Connections still selected", settings.shows("obsidian"));
    // The tab is already selected, yet selecting it again must still leave the setup page.
    window.select("Connections");
    check("returning to Connections restores the list", settings.shows({}));

    settings.follow("connections");
    check("a link to Obsidian, not connected, opens its setup page", settings.shows("obsidian"));
    // The grant arrives while the setup page is open and turns its button into Done, which is what
    // the click below presses.
    const QString token = allow(settings.store, kObsidianClient, "Obsidian");
    if (const PluginSetupPage* page = settings.pane.setupPage())
        page->connectButton->click();
    check("Done on the setup page returns to the list", settings.shows({}));
    settings.follow("Connections");
    check("a link to Obsidian, connected, stays on the list", settings.shows({}));
    // A grant's id is the hash of its token, so the token returned by allow is enough to revoke
    // it.
    settings.store.revoke(ConnectStore::hash(token));
    settings.follow("Connections");
    check("a link to Obsidian after Revoke opens its setup page, where Connect is", settings.shows("obsidian"));

    using Link = SettingsWindow::Link;
    // A bare settings link falls back to General. Another host or another scheme gives no link,
    // even when the rest of the address matches.
    const std::pair<QString, std::optional<Link>> links[] = {
        { "quorvane://settings/connections/obsidian", Link { "connections", "obsidian" } },
        { "quorvane://settings/languages", Link { "languages" } },
        { "quorvane://settings", Link { "General" } },
        { "quorvane://connect", std::nullopt },
        { "obsidian://settings/connections", std::nullopt },
    };
    check("deep links: settings/connections/obsidian, settings/languages, settings, connect",
        std::ranges::all_of(links, [](const auto& row) { return SettingsWindow::deepLink(row.first) == row.second; }));
}

void width()
{
    const AppLanguage before = L10n::language();
    QStringList tooWide, cutShort;
    for (const AppLanguage language : AppLanguages::kAll) {
        // The language is set before the window is built, so that its texts are created in that
        // language.
        L10n::use(language);
        Window settings;
        // The room is the wider of what the Languages tab needs and the window's present width;
        // the three Connections widths are held against it.
        const int room = std::max(settings.widthOf("Languages"), settings.window.width());
        const int plain = settings.widthOf("Connections");
        allow(settings.store, "com.brindlecotelabs.folioview", "Folioview");
        allow(settings.store, "com.example.pad", QString("A rather long application name ").repeated(2));
        settings.pane.reload();
        const int filled = settings.widthOf("Connections");
        settings.follow("Connections");
        const int setup = settings.window.fittingWidth();
        // The two last conditions confirm that the setup page and the additional rows were really
        // there. Otherwise narrow widths of the wrong content would pass.
        if (std::max({ plain, filled, setup }) > room || !settings.shows("obsidian")
            || settings.pane.otherRows().empty())
            tooWide += AppLanguages::rawValue(language)
                + QString(" %1/%2/%3 > %4").arg(plain).arg(filled).arg(setup).arg(room);

        // One button tries the titles in turn. Its parent is the slot, so a size hint wider than
        // the parent means that the text would be cut off.
        BarButton& button = *settings.pane.rows().at(0)->button;
        for (const QString& title :
            { L("Connect"), L("Connecting…"), L("Revoke"), L("Get ↗"), L("Set up"), L("Done") }) {
            button.setText(title);
            if (button.sizeHint().width() > button.parentWidget()->width())
                cutShort += AppLanguages::rawValue(language) + ' ' + title;
        }
    }
    L10n::use(before);
    check("the pane fits the width the Languages pane needs, in every language, with or without additional apps",
        tooWide.isEmpty(), tooWide.join(", "));
    check("every compact action title fits its slot, in every language", cutShort.isEmpty(), cutShort.join(", "));
}

void scrolling()
{
    Window settings;
    // The number makes each client id different, so the grants give separate rows and not one
    // folded row.
    for (int number = 0; number < 18; ++number)
        allow(settings.store, kReader + QString::number(number), "Reader " + QString::number(number));
    settings.window.refresh({});
    settings.window.select("Connections");
    // Must be set before show, so that the window gets real layouts without appearing on the
    // screen.
    settings.window.setAttribute(Qt::WA_DontShowOnScreen);
    settings.window.show();     // only now do its layouts hear of the new rows, one on each turn

    QScrollArea* page = nullptr;
    // Climbs from the pane's view to the nearest enclosing scroll area, and leaves page null if
    // there is none.
    for (QWidget* around = settings.pane.view(); around && !page; around = around->parentWidget())
        page = qobject_cast<QScrollArea*>(around);
    // The layouts settle over several turns of the event loop, so the condition is tried
    // repeatedly, up to a limit.
    check("Connections scrolls when granted apps exceed the window",
        page && platform::turnUntil([&] { return page->viewport()->height() < page->widget()->height(); }, 20));
    if (!page || settings.pane.otherRows().empty())
        return check("the long Connections list has a final action", false);

    QWidget* last = settings.pane.otherRows().back()->button;
    // Maps the centre of the button into the viewport's coordinates, so a button with only its
    // edge showing does not count.
    const auto isInSight = [&] {
        return page->viewport()->rect().contains(last->mapTo(page->viewport(), last->rect().center()));
    };
    // Recorded before scrolling: the button must start out of sight, or reaching it would prove
    // nothing.
    const bool wasInSight = isInSight();
    page->ensureWidgetVisible(last);
    check("the last app's Revoke button remains reachable", !wasInSight && isInSight());
}

}
