#pragma once

#include <functional>
#include <map>
#include <optional>
#include <vector>

#include <QPointer>

#include "connect/programs/ConnectCatalog.h"
#include "connect_ui/connections/ConnectionsRow.h"
#include "connect_ui/connections/PluginSetupPage.h"
#include "connect_ui/shortcut/ConnectWake.h"
#include "foundation/settings/Prefs.h"
#include "panel/controls/SettingsSwitch.h"
#include "platform/tasks/Lifetime.h"
#include "platform/tasks/Notifications.h"

class ConnectStore;
class HotkeyRouter;
class QRadioButton;

// The page of the settings where the user connects applications and revokes their access. It keeps nothing but what it
// shows: grants and settings are the store's, which it follows from its first reload on.
// The host takes `view()`, `enabledCheck` and the setup pages into its window; what is left of them ends with the pane.
class ConnectionsPane {
public:
    explicit ConnectionsPane(const std::vector<ConnectCatalogEntry>& entries = ConnectCatalogEntry::all());
    ~ConnectionsPane();

    // An application is named by the file of its desktop entry.
    std::function<ConnectStore&()> store;
    std::function<HotkeyRouter&()> router;
    std::function<std::optional<QString>(const QString& bundleId)> appURL;
    std::function<bool(const QString& app)> declaresConnect;
    std::function<void(const ConnectCatalogEntry&)> preapprove;
    std::function<void(const QString& url)> openURL;
    std::function<void(const QString& app)> launch;
    std::function<QDateTime()> now = [] { return QDateTime::currentDateTimeUtc(); };
    bool canVerifyPeers = false;     // without that, pre-approval admits nobody
    Prefs prefs;     // for the names of the shortcuts

    std::function<void(PluginSetupPage&)> onSetup;     // it is to be shown in place of the list
    std::function<void()> onFinishSetup;

    QWidget* view() const { return m_view; }
    void reload();

    // For a link to an entry: opens its setup page if it needs one.
    void show(const QString& entryID);

    // Never starts a reading.
    void connect(const ConnectCatalogEntry& entry);

    const QPointer<SettingsSwitch> enabledCheck;     // belongs beside the page's title
    SettingsSwitch* const routeCheck;
    QRadioButton* const preferSelection;
    QRadioButton* const preferDocument;
    SettingsSwitch* const controlsCheck;
    Label* const disabledNote;

    const std::vector<ConnectionsRow*>& rows() const { return m_rows; }
    const std::vector<ConnectionsRow*>& otherRows() const { return m_otherRows; }
    ConnectionsRow* row(const QString& entryID) const;
    const std::map<QString, ConnectionState>& states() const { return m_states; }     // by entry
    const std::optional<QString>& connecting() const { return m_connecting; }     // the router wakes one at a time
    PluginSetupPage* setupPage() const { return m_setupPage; }

private:
    void build();
    void follow(const ConnectStore& followed);
    void showSettings(const ConnectSettings& settings);
    void showEntry(ConnectionsRow& row, const std::vector<GrantRecord>& grants);
    void showOthers(const std::vector<GrantRecord>& grants);
    void refreshSetupPage();

    void edited();
    void act(const ConnectCatalogEntry& entry);
    void revoke(QStringList grantIds);
    void openSetupPage(const ConnectCatalogEntry& entry);
    void wakeEnded(const ConnectCatalogEntry& entry, ConnectWake::End end);
    QString finishHint(const ConnectCatalogEntry& entry) const;
    bool is(const ConnectCatalogEntry& entry, ConnectionState::Kind kind) const;

    const std::vector<ConnectCatalogEntry> m_entries;
    QWidget* const m_list;
    QPointer<QWidget> m_view;
    QPointer<PluginSetupPage> m_setupPage;
    std::vector<ConnectionsRow*> m_rows;
    std::vector<ConnectionsRow*> m_otherRows;
    std::map<QString, ConnectionState> m_states;
    std::optional<QString> m_connecting;
    QHash<QString, QString> m_hints;     // by entry
    bool m_isShowing = false;     // the pane sets the switches itself, which is no edit
    const ConnectStore* m_followed = nullptr;
    platform::Observation m_changes;     // of that store
    platform::Lifetime m_lifetime;
};
