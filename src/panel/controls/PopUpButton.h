#pragma once

#include <functional>
#include <optional>
#include <vector>

#include <QVariant>

#include "panel/controls/BarButton.h"

// Shows one of several titles and lets the user choose another from a menu.
class PopUpButton : public BarButton {
public:
    struct Item {
        QString title = {};
        QVariant value = {};
        bool enabled = true;
        QString toolTip = {};
        bool isSeparator = false;

        static Item separator() { return { .isSeparator = true }; }
    };

    explicit PopUpButton(QWidget* parent = nullptr);

    // Selects the first item that can be chosen.
    void setItems(std::vector<Item> items);
    const std::vector<Item>& items() const { return m_items; }

    void select(int index);     // out of range: none
    bool selectValue(const QVariant& value);     // false, and nothing changes, when no item has it
    int selectedIndex() const { return m_selected; }
    QVariant selectedValue() const;

    // The user chose an item; it is selected already.
    std::function<void(int index)> onSelect;

    // As if the user chose the item from the menu.
    void choose(int index);

private:
    void openMenu();

    std::vector<Item> m_items;
    int m_selected = -1;
};
