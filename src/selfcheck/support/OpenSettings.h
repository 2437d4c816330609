#pragma once

#include <optional>

#include <QApplication>

#include "panel/window/WindowPicture.h"
#include "windows/settings/SettingsWindow.h"

class FakeEngine;

// A Settings window that has the keyboard but is on no screen, and what it has reported.
struct OpenSettings {
    explicit OpenSettings(const QString& pane, const Prefs& prefs = {})
    {
        window.onChange = [this](const Prefs& edited) { saved = edited; };
        window.follow(prefs);
        window.select(pane);
        window.setAttribute(Qt::WA_DontShowOnScreen);
        window.show();
        QT_IGNORE_DEPRECATIONS(QApplication::setActiveWindow(&window);)     // nothing else does it without a screen
        WindowPicture::layOut(window);
    }

    // The first one shown that has this name for screen readers, or this text; any without a name asked for.
    template <typename View> View* find(const QString& name = {}) const
    {
        for (QWidget* candidate : window.findChildren<QWidget*>()) {
            auto* view = dynamic_cast<View*>(candidate);
            const bool isNamed =
                name.isEmpty() || candidate->accessibleName() == name || candidate->property("text") == name;
            if (view && isNamed && candidate->isVisibleTo(&window))
                return view;
        }
        return nullptr;
    }

    std::optional<Prefs> saved;
    SettingsWindow window;
};

// The groups of other suites that need the window.
namespace SettingsChecks {

void historiesFollowTheirStores();
void dictationPane();
void betterVoicesArrive(FakeEngine& engine);

}
