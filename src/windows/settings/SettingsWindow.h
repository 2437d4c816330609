#pragma once

#include <functional>
#include <optional>
#include <vector>

#include <QUrl>

#include "connect_ui/connections/ConnectionsPane.h"
#include "panel/window/AppWindow.h"
#include "windows/languages/LanguageListEditor.h"
#include "windows/settings/GeneralPane.h"
#include "windows/settings/HistoryGroup.h"
#include "windows/settings/PermissionsPane.h"
#include "windows/settings/PrefsForm.h"
#include "windows/settings/VocabularyPane.h"

class QStackedWidget;
class Sidebar;

// All settings, in panes. The window edits a copy and saves nothing; it speaks the language in which it was made.
class SettingsWindow final : public AppWindow {
public:
    SettingsWindow();
    ~SettingsWindow() override;

    std::function<void(const Prefs& edited)> onChange;
    std::function<void(bool on)> onLoginToggle;     // the owner then calls `syncLoginState`
    std::function<void(const QString& text)> onReplayHistory;

    ConnectionsPane connections;

    // Shows the settings, and looks at everything else anew. For when the window is opened.
    void refresh(const Prefs& prefs);

    // One part of it, for when that has changed.
    void follow(const Prefs& prefs);
    void refreshStatus();
    void syncLoginState() { m_general.syncLoginState(); }
    void setShortcutNote(const std::optional<QString>& note);

    // Panes go by their English names, in any letter case. An unknown name changes nothing.
    QStringList tabIDs() const;
    void select(const QString& tab);
    QString currentTabID() const;
    std::optional<QString> currentConnectionSetupID() const;     // the entry whose setup page is shown

    // "quorvane://settings/connections/obsidian"
    struct Link {
        QString tab = "General";
        std::optional<QString> connection = {};

        bool operator==(const Link&) const = default;
    };
    static std::optional<Link> deepLink(const QUrl& url);
    void open(const Link& link);

    // Stores what is being typed, and ends a recording or a sample. Closing does it, too.
    void endEditing();

    // The least width in which the pane that is shown has room.
    int fittingWidth() const;

    HistoryGroup& history(HistoryKind kind) const;
    void showHistory(HistoryKind kind);

protected:
    void closeEvent(QCloseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    struct Pane {
        QString id;
        QString title;
        QString symbol;
        QWidget* view;
    };

    void buildContent();
    void showPane(int index);
    void showConnectionSetup(PluginSetupPage& setup);

    PrefsForm m_form;
    GeneralPane m_general { m_form };
    LanguageListEditor m_languages { LanguageListEditor::Style::Settings };
    VocabularyPane m_vocabulary { m_form };
    PermissionsPane m_permissions;
    HistoryGroup* const m_dictations = new HistoryGroup(HistoryKind::Dictations);
    HistoryGroup* const m_readings = new HistoryGroup(HistoryKind::Readings);
    Label* const m_shortcutNote;
    std::vector<Pane> m_panes;
    Sidebar* m_sidebar = nullptr;
    QStackedWidget* m_pages = nullptr;
    QWidget* m_setupPage = nullptr;     // shown in place of the Connections pane
    int m_current = 0;
};
