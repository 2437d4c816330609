#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include <QString>

#include "panel/look/MenuBarIcon.h"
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
    std::unique_ptr<QMenu> m_menu;
    std::unique_ptr<QSystemTrayIcon> m_icon;
    std::optional<MenuBarIcon> m_shown;
};
