/*
 * Stands between the program's state and the tray item. The owner sets the callbacks, calls
 * start(), and only then checkMenuBarIcon(). Settings and state are held by reference and must
 * outlive this object.
 */
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "shell/state/LiveSettings.h"
#include "shell/state/LiveState.h"
#include "shell/status/MenuBarCheck.h"
#include "shell/status/StatusItem.h"

// Shows the program's state in the status item, and offers its commands in the item's menu.
class StatusWiring {
public:
    StatusWiring(LiveSettings& settings, const LiveState& state);

    std::function<void()> onGrantAccessibility;
    std::function<void()> onReadSelection;
    std::function<void()> onReadClipboard;
    // Called for its value at each filling of the menu, as is textBeingRead; an empty
    // std::function would throw there.
    std::function<QStringList()> redoLanguages;
    std::function<void(const QString& language)> onRedo;
    std::function<void()> onShowUpdate;
    std::function<void()> onOpen;
    std::function<void()> onSettings;
    std::function<void()> onQuit;
    std::function<void()> onMenu;     // it is about to open
    std::function<QString()> textBeingRead;

    void start();
    void checkMenuBarIcon() { m_check.emplace(*m_item, m_state); }     // once started

private:
    void refresh();
    std::optional<QString> toolTip() const;
    QString dictationWords() const;
    std::vector<MenuItem> menuItems();

    LiveSettings& m_settings;
    const LiveState& m_state;
    std::unique_ptr<StatusItem> m_item;
    std::optional<MenuBarCheck> m_check;
    // Declared last and so destroyed first: no observation can reach an item that is already gone.
    platform::Observations m_observations;
};
