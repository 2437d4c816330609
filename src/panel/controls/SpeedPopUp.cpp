/*
 * Fills a pop-up with the titles of kSpeeds, selects 1.0 and passes a chosen speed on to the given
 * function.
 */
#include "panel/controls/SpeedPopUp.h"

#include "foundation/settings/Speeds.h"
#include "foundation/text/L10n.h"

SpeedPopUp::SpeedPopUp(std::function<void(double speed)> onSpeed, QWidget* parent)
    : PopUpButton(parent)
{
    std::vector<Item> speeds;
    for (const double speed : kSpeeds)
        speeds.push_back({ speedTitle(speed), speed });
    setItems(std::move(speeds));
    selectValue(1.0);
    setAccessibleName(L("Speed"));
    // The items stand in the order of kSpeeds, so the index finds the speed.
    onSelect = [onSpeed = std::move(onSpeed)](int index) { onSpeed(kSpeeds[size_t(index)]); };
}
