/*
 * Shows the catalogued apps, the other apps that hold grants and the reading settings, and carries
 * out what the user does there. An edit or a revocation goes to the store, the store's change
 * notice calls reload, and reload fills the rows, the controls and the setup page again. The
 * actions rely on m_states, which showEntry fills, so reload must have run before them. Connecting
 * wakes the app through the router or launches it, and ends in wakeEnded, which leaves a hint if
 * nothing answered.
 */
#include "connect_ui/connections/ConnectionsPane.h"

#include <utility>

#include <QDesktopServices>
#include <QLayout>
#include <QRadioButton>
#include <QScopedValueRollback>
#include <QUrl>

#include "connect/server/ConnectServer.h"
#include "connect_ui/shortcut/HotkeyRouter.h"
#include "foundation/Log.h"
#include "foundation/Tell.h"
#include "panel/controls/Form.h"
#include "platform/system/Programs.h"

namespace {

using Kind = ConnectionState::Kind;

constexpr int kLeastWidth = 528;

std::optional<QString> installedAt(const QString& bundleId)
{
    const std::optional<platform::Program> program = platform::programs::withId(bundleId);
    return program ? std::optional(program->file) : std::nullopt;
}

void openInBrowser(const QString& url)
{
    if (!QDesktopServices::openUrl(url))
        Log::connect("could not open " + url);
}

void start(const QString& app)
{
    platform::programs::launch(app, [app](const std::optional<QString>& failure) {
        if (failure)
            Log::connect("could not open " + app.section('/', -1) + ": " + *failure);
    });
}

}

ConnectionsPane::ConnectionsPane(const std::vector<ConnectCatalogEntry>& entries)
    : store(ConnectStore::shared)
    , router(HotkeyRouter::shared)
    , appURL(installedAt)
    , declaresConnect([](const QString& app) { return HotkeyDeclaration::load(app).has_value(); })
    , preapprove([](const ConnectCatalogEntry& entry) { ConnectServer::shared().preapprove(entry); })
    , openURL(openInBrowser)
    , launch(start)
    , enabledCheck(new SettingsSwitch(L("Allow app connections")))
    , routeCheck(new SettingsSwitch(L("Use read shortcut in supported apps")))
    , preferSelection(new QRadioButton(L("Selection, otherwise document")))
    , preferDocument(new QRadioButton(L("Whole document")))
    , controlsCheck(new SettingsSwitch(L("Show playback controls")))
    , disabledNote(
          new WrappingLabel(L("App access is off. Enable it above to connect."), { .size = 11 }, SystemColor::kOrange))
    , m_entries(entries)
    , m_list(Form::column({}, 0))
{
    build();
}

ConnectionsPane::~ConnectionsPane()
{
    // build does not put enabledCheck into m_view, so deleting the view does not delete it.
    delete m_setupPage;
    delete m_view;
    delete enabledCheck;
}

void ConnectionsPane::build()
{
    for (const ConnectCatalogEntry& entry : m_entries) {
        m_rows.push_back(new ConnectionsRow(entry));
        // Holds a reference into m_entries, so the elements of that list must stay in place while
        // the rows exist.
        m_rows.back()->onAct = [this, &entry] { act(entry); };
        m_list->layout()->addWidget(m_rows.back());
    }
    // Not `clicked`: a screen reader toggles a control without a click.
    for (const QAbstractButton* control : std::initializer_list<QAbstractButton*> {
             enabledCheck, routeCheck, preferSelection, preferDocument, controlsCheck })
        QObject::connect(control, &QAbstractButton::toggled, [this] { edited(); });

    QWidget* prefer = Form::column({ preferSelection, preferDocument }, 8);
    prefer->layout()->setContentsMargins(14, 12, 14, 12);
    auto* intro = new WrappingLabel(
        L("Read aloud with word highlighting in connected apps."), { .size = 12 }, SystemColor::kSecondaryLabel);
    QWidget* readAloud = Form::group(L("Read Aloud"),
        { Form::row(routeCheck->title(), routeCheck), prefer, Form::row(controlsCheck->title(), controlsCheck) });
    m_view = Form::column({ intro, disabledNote, Form::group(L("Apps"), { m_list }), readAloud }, 20);
    m_view->setMinimumWidth(kLeastWidth);
    disabledNote->hide();
}

void ConnectionsPane::reload()
{
    // The store is followed before it is read, and the setup page comes last because it uses the
    // states and hints that showEntry updates.
    follow(store());
    showSettings(store().settings());
    const std::vector<GrantRecord> grants = store().grants();
    for (ConnectionsRow* row : m_rows)
        showEntry(*row, grants);
    showOthers(grants);
    refreshSetupPage();
}

void ConnectionsPane::follow(const ConnectStore& followed)
{
    // store() may return a different store from one call to the next; the observation then moves
    // to the new one, and otherwise stays as it is.
    if (std::exchange(m_followed, &followed) != &followed)
        m_changes = platform::observe(
            ConnectStore::kDidChange, [this] { reload(); }, &followed);
}

void ConnectionsPane::showSettings(const ConnectSettings& settings)
{
    // setChecked fires toggled when the value changes. Without this flag, edited would run after
    // the first such control and store a mix of new and old values.
    const QScopedValueRollback showing(m_isShowing, true);
    enabledCheck->setChecked(settings.enabled);
    routeCheck->setChecked(settings.routeHotkey);
    (settings.prefer == "document" ? preferDocument : preferSelection)->setChecked(true);
    controlsCheck->setChecked(settings.showControls);

    routeCheck->setEnabled(settings.enabled);
    preferSelection->setEnabled(settings.enabled && settings.routeHotkey);
    preferDocument->setEnabled(preferSelection->isEnabled());
    controlsCheck->setEnabled(settings.enabled);
    disabledNote->setHidden(settings.enabled);
}

void ConnectionsPane::showEntry(ConnectionsRow& row, const std::vector<GrantRecord>& grants)
{
    const ConnectCatalogEntry& entry = *row.entry;
    const std::optional<QString> app = appURL(entry.bundleId);
    const ConnectionState state =
        ConnectionState::resolve(entry, app.has_value(), grants, app && declaresConnect(*app));
    m_states[entry.id] = state;
    // A connection settles whatever was pending, so the hint and the connecting mark go before the
    // row is filled.
    if (state.kind == Kind::Connected) {
        m_hints.remove(entry.id);
        if (m_connecting == entry.id)
            m_connecting.reset();
    }
    row.showEntry({ state, app, m_connecting == entry.id, m_hints.value(entry.id), store().settings().enabled }, now());
}

void ConnectionsPane::showOthers(const std::vector<GrantRecord>& grants)
{
    const std::vector<AllowedApp> others = AllowedApp::others(grants, m_entries);
    // Rows are reused by position and only the surplus goes, from the end: with 3 rows and 1 app,
    // 2 are removed.
    for (; m_otherRows.size() > others.size(); m_otherRows.pop_back()) {
        m_list->layout()->removeWidget(m_otherRows.back());
        m_otherRows.back()->hide();
        m_otherRows.back()->deleteLater();     // its own button may be what is running
    }
    for (size_t index = 0; index < others.size(); ++index) {
        if (index == m_otherRows.size()) {
            m_otherRows.push_back(new ConnectionsRow(std::nullopt));
            m_list->layout()->addWidget(m_otherRows.back());
            m_otherRows.back()->show();
        }
        const AllowedApp& app = others[index];
        m_otherRows[index]->showOther(app, appURL(app.lookupBundleId()), now());
        // Set each time, because a reused row may now stand for another app. The ids are copied,
        // as the list they come from ends with this method.
        m_otherRows[index]->onAct = [this, ids = app.grantIds] { revoke(ids); };
    }
}

void ConnectionsPane::refreshSetupPage()
{
    if (!m_setupPage)
        return;
    const ConnectCatalogEntry& entry = m_setupPage->entry;
    // needsApproval is false only where peers can be verified and the entry names a signer team.
    m_setupPage->apply({ .connected = is(entry, Kind::Connected),
        .connecting = m_connecting == entry.id,
        .enabled = store().settings().enabled,
        .hint = m_hints.value(entry.id),
        .needsApproval = !canVerifyPeers || !entry.signerTeamId });
}

void ConnectionsPane::edited()
{
    if (m_isShowing)
        return;
    const ConnectSettings settings { .enabled = enabledCheck->isChecked(),
        .routeHotkey = routeCheck->isChecked(),
        .prefer = preferDocument->isChecked() ? "document" : "selection",
        .showControls = controlsCheck->isChecked() };
    // Switching between the two radio buttons toggles both, so this runs twice for one choice; the
    // comparison avoids storing equal settings again.
    if (settings != store().settings())
        store().setSettings(settings);
}

// The first match wins, and the optional fields are read only under the kind that must carry them:
// app for Connected, getURL for NotInstalled. An unconnected app with a plugin gets the setup
// page, whose onConnect leads to connect. Whatever is left goes to connect directly, which refuses
// any state but NotConnected.
void ConnectionsPane::act(const ConnectCatalogEntry& entry)
{
    if (is(entry, Kind::Connected))
        revoke(m_states[entry.id].app->grantIds);
    else if (is(entry, Kind::NotInstalled))
        openURL(*m_states[entry.id].getURL);
    else if (is(entry, Kind::NotConnected) && entry.pluginName)
        openSetupPage(entry);
    else
        connect(entry);
}

// Takes a copy: each revocation reloads the pane.
void ConnectionsPane::revoke(QStringList grantIds)
{
    for (const QString& id : grantIds)
        store().revoke(id);
}

void ConnectionsPane::show(const QString& entryID)
{
    // Comes first, because the test below reads the states that this fills. An unknown id has no
    // further effect.
    reload();
    if (const ConnectionsRow* named = row(entryID); named && named->entry->pluginName)
        if (is(*named->entry, Kind::NotConnected))
            openSetupPage(*named->entry);
}

void ConnectionsPane::openSetupPage(const ConnectCatalogEntry& entry)
{
    // Not deleted at once, since a button of the old page may be what is running.
    if (m_setupPage)
        m_setupPage->deleteLater();
    m_setupPage = new PluginSetupPage(entry);
    m_setupPage->onOpenPlugin = m_lifetime.guard([this](const QString& url) { openURL(url); });
    m_setupPage->onConnect = m_lifetime.guard([this, entry] { connect(entry); });
    m_setupPage->onDone = m_lifetime.guard([this] { tell(onFinishSetup); });
    // Filled in before onSetup hands the page on, so that it already has its state when it is
    // shown.
    refreshSetupPage();
    if (onSetup)
        onSetup(*m_setupPage);
}

void ConnectionsPane::connect(const ConnectCatalogEntry& entry)
{
    const std::optional<QString> app = appURL(entry.bundleId);
    // m_connecting makes a second press for the same app do nothing while the first attempt is
    // under way.
    if (!store().settings().enabled || !is(entry, Kind::NotConnected) || m_connecting == entry.id || !app)
        return;
    // The cool-down and the approval are dealt with before the wake, as the app may try to connect
    // as soon as it is awake.
    store().liftCoolDown({ entry.clientIds.begin(), entry.clientIds.end() });
    preapprove(entry);
    m_hints.remove(entry.id);

    std::optional<ConnectWake::Instance> instance;
    if (const std::optional<QString> last = store().lastInstance(entry.clientIds); last && entry.wakeInstanceParam)
        instance = { *entry.wakeInstanceParam, *last };
    // Set before the call: an end reported from within it clears the mark, and setting it
    // afterwards would bring it back.
    m_connecting = entry.id;
    const auto onEnd = m_lifetime.guard([this, entry](ConnectWake::End end) { wakeEnded(entry, end); });
    if (router().wakeToConnect(*app, entry.bundleId, entry.connectActivates, instance, onEnd)
        == ConnectWake::Start::Woken)
        return reload();
    // An app that was not woken is launched instead, and the attempt counts as unanswered at once,
    // so the hint shows without a wait.
    launch(*app);
    wakeEnded(entry, ConnectWake::End::NoAnswer);
}

void ConnectionsPane::wakeEnded(const ConnectCatalogEntry& entry, ConnectWake::End end)
{
    m_connecting.reset();
    // Only a missing answer leaves a hint. It stays until the app is connected or a new attempt
    // begins.
    if (end == ConnectWake::End::NoAnswer)
        m_hints[entry.id] = finishHint(entry);
    reload();
}

// The entry's own hint wins. Otherwise the wording depends on whether the user has separate
// shortcuts: a press of the read shortcut, or a double tap of the voice key.
QString ConnectionsPane::finishHint(const ConnectCatalogEntry& entry) const
{
    if (entry.finishHint)
        return *entry.finishHint;
    if (prefs.separateShortcuts)
        return L("Press %@ in %@ to finish connecting.", prefs.readShortcut.displayLabel(), entry.name);
    return L("Double-tap %@ in %@ to finish connecting.", prefs.voiceKey.displayLabel(), entry.name);
}

ConnectionsRow* ConnectionsPane::row(const QString& entryID) const
{
    const auto found = std::ranges::find(m_rows, entryID, [](const ConnectionsRow* row) { return row->entry->id; });
    return found == m_rows.end() ? nullptr : *found;
}

bool ConnectionsPane::is(const ConnectCatalogEntry& entry, ConnectionState::Kind kind) const
{
    const auto found = m_states.find(entry.id);
    // An entry that reload has not resolved yet matches no kind, so actions that ask for one do
    // nothing with it.
    return found != m_states.end() && found->second.kind == kind;
}
