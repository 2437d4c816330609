#pragma once

#include "panel/controls/PopUpButton.h"

// Offers the speeds of reading; each item's value is its speed.
class SpeedPopUp : public PopUpButton {
public:
    explicit SpeedPopUp(std::function<void(double speed)> onSpeed, QWidget* parent = nullptr);
};
