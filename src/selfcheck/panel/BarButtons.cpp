/*
 * Checks the bar button's sizes, fill strengths and on state, first through the static helpers
 * padded and fillAlpha, then on real buttons that are clicked, switched on or given a symbol.
 */
#include "panel/controls/BarButton.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/UnitTests.h"

using UnitTests::check;

namespace {

// The strict comparisons make two states with the same alpha fail. The arguments vary on first and
// pressed second, so a pressed button is compared only in its on state.
bool fillsGrow(bool dark)
{
    const double rest = BarButton::fillAlpha(false, false, dark);
    const double on = BarButton::fillAlpha(true, false, dark);
    return rest < on && on < BarButton::fillAlpha(true, true, dark);
}

}

void Suites::readerBarButtons()
{
    // The width is 16 + 2 * 12 = 40, and the height of 9 is raised to 24.
    check("a bar symbol gets room: 12 pt each side, 24 pt tall", BarButton::padded({ 16, 9 }, true) == QSize(40, 24));
    check("a bar title gets room: 10 pt each side", BarButton::padded({ 30, 16 }, false) == QSize(50, 24));
    check("the pill reads stronger when on, and stronger again pressed, in light and dark",
        fillsGrow(false) && fillsGrow(true));

    BarButton play("Play");
    play.click();
    // Unlike the follow button below, this one is not told to be checkable, so the click must
    // leave no on state behind.
    check("a momentary bar button stays at rest after a click", !play.showsOnFill(),
        [&] { return QString("state %1 after one click").arg(int(play.isChecked())); });

    BarButton follow("Follow");
    follow.setCheckable(true);
    follow.setChecked(true);
    check("the follow toggle, on, takes the on fill", follow.showsOnFill());

    BarButton settings;
    settings.setSymbol({ "gearshape" });
    const QSize size = settings.sizeHint();
    // The content must be narrower than the size hint, or the symbol would touch the pill's ends.
    check("a bar button draws its own pill",
        settings.isFlat() && size.height() == 24 && settings.contentSize().width() < size.width(), [&] {
            return QString("bordered %1, (%2, %3) vs (%4, %5)")
                .arg(settings.isFlat() ? "false" : "true")
                .arg(size.width())
                .arg(size.height())
                .arg(settings.contentSize().width())
                .arg(settings.contentSize().height());
        });
}
