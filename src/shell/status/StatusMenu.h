#pragma once

#include <functional>
#include <optional>
#include <vector>

#include <QImage>
#include <QString>

#include "foundation/settings/Prefs.h"
#include "foundation/text/AttributedText.h"

class QMenu;

// One entry of the status menu, as a value: the desktop draws the menu.
struct MenuItem {
    struct Action {
        QString name;     // "grantAccessibility"
        std::function<void()> call;
    };

    QString title;
    std::optional<Action> action {};
    QImage image {};
    bool enabled = true;
    bool hidden = false;
    bool isSeparator = false;
    bool checked = false;
    std::vector<MenuItem> submenu {};
    AttributedText attributedTitle {};     // the title with its colours, which a desktop is free to ignore

    static MenuItem separator() { return { .title = {}, .isSeparator = true }; }
    static MenuItem label(const QString& text) { return { .title = text, .enabled = false }; }
};

namespace StatusMenu {

// Fills the menu anew; hidden entries are left out.
void fill(QMenu& menu, const std::vector<MenuItem>& items);

MenuItem accessibilityItem(const MenuItem::Action& action);
void showAccessibilityRow(MenuItem& item, MenuItem& separator, bool trusted);

struct StatusRows {
    QString dictation;
    QString reading;
};

// The state words with the keys that start each, as long as those keys work.
StatusRows statusRows(const StatusRows& words, bool armed, bool dictationEnabled, const Prefs& prefs);

// None where the voice key has no triple tap.
std::optional<QString> redoHint(const Prefs& prefs);
AttributedText redoTitle(const std::optional<QString>& hint, bool enabled);

// Offers the languages in which the last take can be redone; without any it is there, but disabled.
MenuItem redoItem(const QStringList& languages, const std::optional<QString>& hint,
    const std::function<void(const QString& language)>& redo);

}
