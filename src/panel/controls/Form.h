#pragma once

#include <vector>

#include <QString>

#include "panel/controls/BarButton.h"
#include "panel/controls/Label.h"
#include "panel/controls/SettingsSwitch.h"

// What pages of settings are made of. Each builder takes the views that it is given; a hidden view leaves no gap.
namespace Form {

using Views = std::vector<QWidget*>;

// A scrolling page: the navigation, the title with the accessory at its right, then the blocks.
QWidget* page(const QString& title, const Views& blocks, QWidget* accessory = nullptr, QWidget* navigation = nullptr);

// A card with lines between its rows. A row that is hidden takes the line above it along.
QWidget* group(const QString& title, const Views& rows, QWidget* footer = nullptr);

// The title, without its colon, at the left and the control at the right. A control without a name for screen readers
// gets the title as its name.
QWidget* row(const QString& title, QWidget* control, const QString& detail = {});
QWidget* row(SettingsSwitch* control, const QString& detail = {});     // under the switch's own title
QWidget* row(QWidget* left, QWidget* control);

// Below each other, all as wide as the column.
QWidget* column(const Views& views, int spacing);

// Side by side. A null view is room that stretches.
QWidget* line(const Views& views, int spacing);

Label* note(const QString& text);

// `name` tells screen readers and the pointer what a title like "+" does.
BarButton* smallButton(const QString& title, const QString& name = {});

}
