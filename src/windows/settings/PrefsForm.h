#pragma once

#include <functional>
#include <utility>
#include <vector>

#include "foundation/settings/Prefs.h"
#include "panel/controls/PopUpButton.h"
#include "panel/controls/SettingsSwitch.h"
#include "panel/controls/ShortcutRecorder.h"

// Binds controls to a copy of the settings. A control writes its own field and no other, and all controls show the copy
// whenever it changes.
class PrefsForm {
public:
    std::function<void(const Prefs&)> onChange;     // by the user only

    const Prefs& prefs() const { return m_prefs; }
    void show(const Prefs& prefs);

    void edit(const std::function<void(Prefs&)>& change);
    template <typename Value> void set(Value Prefs::*field, const std::type_identity_t<Value>& value)
    {
        edit([&](Prefs& prefs) { prefs.*field = value; });
    }

    // Runs now and at every change. It must leave a control alone that shows the right value already.
    void follow(std::function<void(const Prefs&)> follower);

    SettingsSwitch* toggle(const QString& title, bool Prefs::*field, const QString& toolTip = {});
    ShortcutRecorder* recorder(ShortcutRecorder::Mode mode, KeyCombo Prefs::*field);

    // A stored value that is none of the choices shows as the first, and stays until the user chooses.
    template <typename Value>
    PopUpButton* choice(
        Value Prefs::*field, const std::type_identity_t<std::vector<std::pair<QString, Value>>>& choices)
    {
        QStringList titles;
        for (const auto& entry : choices)
            titles += entry.first;
        PopUpButton* button = popUp(titles);
        button->onSelect = [=, this](int index) { set(field, choices[size_t(index)].second); };
        follow([=](const Prefs& prefs) {
            const auto found = std::ranges::find(choices, prefs.*field, &std::pair<QString, Value>::second);
            button->select(found == choices.end() ? 0 : int(found - choices.begin()));
        });
        return button;
    }

    // A button that is not bound to a setting.
    static PopUpButton* popUp(const QStringList& titles);

private:
    Prefs m_prefs;
    std::vector<std::function<void(const Prefs&)>> m_followers;
};
