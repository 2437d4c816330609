#pragma once

#include <functional>

#include "panel/controls/Label.h"
#include "platform/tasks/Lifetime.h"
#include "platform/tasks/Notifications.h"
#include "windows/settings/PrefsForm.h"

// How the program starts, looks and stays up to date.
class GeneralPane {
public:
    explicit GeneralPane(PrefsForm& form);

    std::function<void(bool on)> onLoginToggle;

    QWidget* view() const { return m_view; }

    // Shows what is not in the settings.
    void refresh();
    void syncLoginState();

private:
    QWidget* updatesGroup();
    void refreshUpdateRow();
    void checkNow();

    SettingsSwitch* m_login;
    SettingsSwitch* m_updates;
    BarButton* m_checkNow;
    Label* m_checkStatus;
    QWidget* m_view;
    platform::Observation m_indicator;
    platform::Lifetime m_lifetime;
};
