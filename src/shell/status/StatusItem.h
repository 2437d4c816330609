#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include <QString>

#include "panel/look/MenuBarIcon.h"
#include "platform/tasks/Notifications.h"
#include "shell/status/StatusMenu.h"

class QMenu;
class QSystemTrayIcon;

// The program's place in the desktop's tray: its icon, and its menu, which is made anew each time it opens.
class StatusItem {
public:
    explicit StatusItem(std::function<std::vector<MenuItem>()> items);
    ~StatusItem();

    void show(const MenuBarIcon& icon, const std::optional<QString>& toolTip);

    bool looksHidden() const;     // there is no tray, or the icon lies off the screens

private:
    void makeIcon();

    std::unique_ptr<QMenu> m_menu;
    std::optional<MenuBarIcon> m_shown;
    QString m_toolTip;
    std::unique_ptr<QSystemTrayIcon> m_icon;     // once there is a tray
    platform::Observation m_tray;
};
