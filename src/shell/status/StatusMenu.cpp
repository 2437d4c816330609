/*
 * Turns MenuItem values into a QMenu, and makes those rows of the status menu that depend on
 * permission, keys and languages. Only fill() touches Qt's menu; the other functions work on
 * values and keep no state, so their results are as current as their arguments.
 */
#include "shell/status/StatusMenu.h"

#include <QMenu>

#include "panel/look/Appearances.h"
#include "panel/look/MenuBarIcon.h"

namespace StatusMenu {

void fill(QMenu& menu, const std::vector<MenuItem>& items)
{
    menu.clear();
    // clear() removes the submenus' entries but not the submenus, which are child widgets of the
    // menu and would pile up with each filling. Direct children are enough, as each deletes its
    // own.
    qDeleteAll(menu.findChildren<QMenu*>(Qt::FindDirectChildrenOnly));
    for (const MenuItem& item : items) {
        if (item.hidden)
            continue;
        if (item.isSeparator) {
            menu.addSeparator();
            continue;
        }
        // Only title and submenu count here. redoItem() without languages has an empty submenu, so
        // it goes on below and becomes a disabled entry.
        if (!item.submenu.empty()) {
            fill(*menu.addMenu(item.title), item.submenu);
            continue;
        }
        QAction* entry = menu.addAction(QPixmap::fromImage(item.image), item.title);
        entry->setEnabled(item.enabled);
        // Only a ticked entry is checkable, so the others show no empty box.
        entry->setCheckable(item.checked);
        entry->setChecked(item.checked);
        if (item.action)
            QObject::connect(entry, &QAction::triggered, entry, item.action->call);
    }
}

MenuItem accessibilityItem(const MenuItem::Action& action)
{
    constexpr double kSide = 14;
    return { .title = L("Accessibility permission missing"),
        .action = action,
        .image = MenuBarIcon::alertDisc(kSide, 2, Appearances::program()) };
}

// Both go together, or a separator would be left without its row.
void showAccessibilityRow(MenuItem& item, MenuItem& separator, bool trusted)
{
    item.hidden = trusted;
    separator.hidden = trusted;
}

StatusRows statusRows(const StatusRows& words, bool armed, bool dictationEnabled, const Prefs& prefs)
{
    if (!armed && dictationEnabled)
        return words;
    // With toggleDictation and separateShortcuts both off, "Reading idle" becomes "Reading idle ·
    // 2× " and the voice key's label.
    const QString voiceKey = prefs.voiceKey.displayLabel();
    const QString dictation = prefs.toggleDictation ? L("Press %@", voiceKey) : L("Hold %@", voiceKey);
    const QString reading = prefs.separateShortcuts ? prefs.readShortcut.displayLabel() : L("2× %@", voiceKey);
    return { words.dictation + " · " + dictation, words.reading + " · " + reading };
}

std::optional<QString> redoHint(const Prefs& prefs)
{
    if (prefs.separateShortcuts && prefs.toggleDictation)
        return std::nullopt;
    return L("3× %@", prefs.voiceKey.displayLabel());
}

AttributedText redoTitle(const std::optional<QString>& hint, bool enabled)
{
    const TextAttributes disabled { .foreground = SystemColor::kTertiaryLabel };
    AttributedText title(L("Redo Last Dictation In"), enabled ? TextAttributes() : disabled);
    if (hint)
        title.append("   " + *hint, enabled ? TextAttributes { .foreground = SystemColor::kSecondaryLabel } : disabled);
    return title;
}

MenuItem redoItem(const QStringList& languages, const std::optional<QString>& hint,
    const std::function<void(const QString& language)>& redo)
{
    const AttributedText title = redoTitle(hint, !languages.isEmpty());
    MenuItem item { .title = title.text(), .enabled = !languages.isEmpty(), .attributedTitle = title };
    // Each action copies the code and `redo`, since both are references that may not last until
    // the click. fill() reads the plain title, not the attributed one.
    for (const QString& code : languages)
        item.submenu.push_back(
            { .title = ProviderRegistry::shortName(code), .action { { "redo", [=] { redo(code); } } } });
    return item;
}

}
