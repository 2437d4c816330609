#pragma once

#include <functional>
#include <optional>
#include <vector>

#include <QImage>
#include <QString>

#include "foundation/Prefs.h"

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

}
