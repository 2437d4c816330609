#pragma once

#include <functional>
#include <optional>
#include <set>
#include <vector>

#include <QPointer>

#include "foundation/settings/Prefs.h"
#include "panel/controls/Label.h"
#include "panel/controls/ListTable.h"
#include "panel/voices/VoicePreview.h"
#include "platform/tasks/Lifetime.h"
#include "platform/tasks/Notifications.h"

class QPushButton;

// Shows and edits the user's languages; the first one is primary. It never touches the settings: its host gives it the
// list, and hears of each edit. It speaks the language in which it was made.
class LanguageListEditor {
public:
    enum class Style {
        Settings,     // with voices, samples and offers of better voices
        Onboarding,     // the names alone
    };
    using Languages = std::vector<LanguagePref>;

    explicit LanguageListEditor(Style style);
    ~LanguageListEditor();

    std::function<void(const Languages&)> onChange;     // by the user only

    // For the host to place. They must live as long as the editor is used; those that still exist end with the editor.
    QWidget* listView() const { return m_listView; }
    QWidget* buttons() const { return m_buttons; }
    Label* note() const { return m_note; }

    const Languages& declared() const { return m_declared; }
    void set(const Languages& languages);

    // Looks for voices anew, starting the speech engine when it did not answer. For when the list is shown.
    void refreshCapabilities(std::function<void()> done = {});

    void stopPreview() { m_preview.stop(); }

    // What the controls do.
    void add(const QString& code);
    void removeSelected();
    void move(int row, int gap);

    static std::vector<ListTable::Column> columns(Style style);
    static ListTable* makeTable(Style style = Style::Settings);

    struct MenuGroup {
        QString title;
        std::vector<LanguageCapability> languages;
    };
    static std::vector<MenuGroup> addMenuGroups(const std::vector<LanguageCapability>& languages);

private:
    QWidget* cell(int row, int column);
    QWidget* voiceCell(int row, const QString& name);
    QWidget* statusCell(int row, const QString& name);
    void reload();
    void report();
    void updateRemoveButton();
    void showPreviewState();
    void openAddMenu();
    void useVoice(const QString& code, const VoiceOption& voice);
    void askToImprove(const QString& code);
    void installBetterVoices(const QString& code);
    void takeInstalledVoice(const QString& code);

    const Style m_style;
    Languages m_declared;
    QPointer<ListTable> m_table;
    QPointer<QWidget> m_listView;
    QPushButton* m_add;
    QPushButton* m_remove;
    QPointer<QWidget> m_buttons;
    QPointer<Label> m_note;
    VoicePreview m_preview;
    std::set<QString> m_installing;     // the languages whose voices are being downloaded
    std::vector<LanguageCapability> m_shownCapabilities;     // of the declared languages, when the rows were made
    platform::Observation m_catalogue;
    platform::Lifetime m_lifetime;
};
