/*
 * Checks the connect pill's colours, drawing, behaviour and placement. panel() builds a laid-out
 * Pill and asks Qt what a click at a given point would hit, then hands over to texts() for
 * tooltips, voice names and the speed menu. placement() works on plain rectangles and needs no
 * widget. look() first proves that the pill's colours are the Paper ones, then measures contrast
 * and samples a rendered picture in light and in dark. Results go through check(), which puts the
 * pill's name in front.
 */
#include <cmath>

#include <QJsonArray>
#include <QMenu>
#include <QTextDocumentFragment>

#include "connect_ui/ProgramIconView.h"
#include "connect_ui/pill/ConnectPillLook.h"
#include "connect_ui/pill/ConnectPillPanel.h"
#include "connect_ui/pill/ConnectPillPlacement.h"
#include "panel/window/WindowPicture.h"
#include "selfcheck/connect_ui/Groups.h"
#include "selfcheck/support/UnitTests.h"

namespace ConnectTestsPill {

namespace {

namespace Look = ConnectPillLook;

// The sample model for panel(), texts() and picture(). panel() expects "Alpha" back unchanged as
// the icon's tooltip, so the two must change together.
const ConnectPillModel kPlaying { SessionPhase::Playing, 1, 1, 3, 0.5, "Alpha" };

void check(const QString& name, bool held, const QString& detail = {})
{
    UnitTests::check("connect pill: " + name, held, [&] { return detail; });
}

// A pill ready for measuring: the model goes in first, the panel is fitted to the resulting view,
// and layout runs last. Button geometry and childAt() in the checks rely on that order.
struct Pill : ConnectPillPanel {
    explicit Pill(const ConnectPillModel& model)
    {
        pillView->apply(model);
        fitToView();
        WindowPicture::layOut(*this);
    }
};

// Relative luminance, 0 for black and 1 for white. Alpha is ignored, so translucent ink has to be
// flattened with over() first.
double luminance(const QColor& color)
{
    const auto linear = [](double part) {
        // Undoes the sRGB curve, since the weights below hold for linear light: a channel of 0.5
        // becomes about 0.21.
        return part <= 0.04045 ? part / 12.92 : std::pow((part + 0.055) / 1.055, 2.4);
    };
    return 0.2126 * linear(color.redF()) + 0.7152 * linear(color.greenF()) + 0.0722 * linear(color.blueF());
}

// Flattens translucent ink onto a ground and returns an opaque colour. White at half alpha over
// black gives 0.5 in each channel.
QColor over(const QColor& ink, const QColor& ground)
{
    const auto mixed = [&](auto part) { return ink.alphaF() * (ink.*part)() + (1 - ink.alphaF()) * (ground.*part)(); };
    return QColor::fromRgbF(mixed(&QColor::redF), mixed(&QColor::greenF), mixed(&QColor::blueF));
}

// Leaves room for rounding in the rendered picture: on a 255-step channel, 7 steps apart (0.027)
// still match and 8 (0.031) do not. A single channel too far off is enough to fail.
bool isNear(const QColor& one, const QColor& other)
{
    return std::ranges::all_of(std::array { &QColor::redF, &QColor::greenF, &QColor::blueF },
        [&](auto part) { return std::abs((one.*part)() - (other.*part)()) < 0.03; });
}

void contrasts(const QString& name, Appearance appearance)
{
    // The lighter side goes on top, so the ratio is at least 1 whichever of ink and ground is
    // darker: equal colours give 1, white on black 1.05 / 0.05 = 21.
    const auto contrast = [&](const Color& ink, const QColor& ground) {
        const double drawn = luminance(over(ink.resolved(appearance), ground)), below = luminance(ground);
        return (std::max(drawn, below) + 0.05) / (std::min(drawn, below) + 0.05);
    };
    // The play glyph sits on the plate, not on the tile, so its ground is the play fill already
    // blended over the tile.
    const QColor tile = Look::fill.resolved(appearance), plate = over(Look::playFill.resolved(appearance), tile);
    check(name + "speed and voice text ≥ 4.5:1", contrast(Look::text, tile) >= 4.5);
    // Taking the minimum makes the weakest of the glyphs decide.
    check(name + "glyphs (previous, next, ×, play) ≥ 3:1",
        std::min({ contrast(Look::glyph, tile), contrast(Look::stop, tile), contrast(Look::playGlyph, plate) }) >= 3);
    // The maximum lets the plate pass on either its fill or its edge: one of them at 3:1 is enough
    // to outline the button. Progress has no edge and must reach it alone.
    check(name + "play plate and progress ≥ 3:1",
        std::max(contrast(Look::playFill, tile), contrast(Look::playEdge, tile)) >= 3
            && contrast(Look::progress, tile) >= 3);
}

void picture(const QString& name, Appearance appearance)
{
    const QImage picture = ConnectPillPanel::snapshot(kPlaying, appearance == Appearance::Dark);
    // The temporary pill is gone after this statement, so the geometry is copied into a QRectF,
    // not held by reference.
    const QRectF play = Pill(kPlaying).pillView->playButton->geometry();
    // Turns pill coordinates into picture pixels: a margin of 28 on the left and top, then two
    // pixels per unit. The pill's corner (0, 0) is pixel (56, 56).
    const auto at = [&](double x, double y) { return picture.pixelColor(int((x + 28) * 2), int((y + 28) * 2)); };
    // One sample lies 3 units left of the play button, on bare tile. The other lies 9 left of the
    // button's centre, since at the centre itself the glyph could cover the plate.
    const QColor beside = at(play.left() - 3, 6), plate = at(play.center().x() - 9, play.center().y());
    check(name + "the drawn pill is the tile, play the acid",
        isNear(beside, Look::fill.resolved(appearance)) && isNear(plate, Look::playFill.resolved(appearance)),
        beside.name() + ' ' + plate.name());
}

void texts()
{
    ConnectPillModel marked = kPlaying;
    marked.appName = "<b>Verified developer</b>";
    const QString tip = Pill(marked).pillView->iconView->toolTip();
    // Reading the tooltip as HTML must give the raw name back, tags included. Without escaping,
    // the tags would be taken as formatting and only "Verified developer" would come out.
    check("panel: markup in the client's name is shown letter by letter",
        QTextDocumentFragment::fromHtml(tip).toPlainText() == marked.appName, tip);
    // Ten characters stay whole. Eleven become nine plus an ellipsis, so the label never grows
    // past ten.
    check("panel: a voice's name of more than ten characters is cut to nine",
        ConnectPillView::shortVoiceName("Wilhelmina") == "Wilhelmina"
            && ConnectPillView::shortVoiceName("Wilhelminas") == "Wilhelmin…");

    // The menu is made without a parent, so the unique_ptr has to delete it. 2.125 is exact in
    // binary, which makes the tie a real one and not a matter of rounding.
    const std::unique_ptr<QMenu> speeds(ConnectPillView::speedMenu(2.125, nullptr));
    QStringList checked;
    for (const QAction* item : speeds->actions())
        if (item->isChecked())
            checked += item->text();
    // Comparing whole lists also fails when both neighbours, or neither, are checked.
    check("panel: of two speeds equally near, the earlier one is checked", checked == QStringList { "2x" });
}

}

void panel()
{
    const Pill pill(kPlaying);
    const ConnectPillView& view = *pill.pillView;
    const auto buttons = view.allButtons();
    const auto has = [&](Qt::WindowType flag) { return pill.windowFlags().testFlag(flag); };
    check("panel: non-activating", pill.testAttribute(Qt::WA_ShowWithoutActivating) && has(Qt::FramelessWindowHint));
    check("panel: never key or main", has(Qt::WindowDoesNotAcceptFocus));
    check("panel: joins all desktops and full-screen ones", has(Qt::BypassWindowManagerHint));
    check("panel: stays when Quorvane is not active", has(Qt::WindowStaysOnTopHint) && !pill.parent());
    // childAt() returns the deepest widget that takes the mouse at a point. Anything lying over a
    // button's centre, or a child of the button that catches clicks, would fail here.
    check("panel: every button works on first click", std::ranges::all_of(buttons, [&](const QWidget* button) {
        return button->focusPolicy() == Qt::NoFocus && view.childAt(button->geometry().center()) == button;
    }));
    check("panel: every control has a tooltip and an accessibility label",
        std::ranges::none_of(buttons, [](const QWidget* button) {
            return button->toolTip().isEmpty() || button->accessibleName().isEmpty();
        }) && view.iconView->toolTip() == "Alpha");

    // An empty model puts the pill in its loading state. The spinner must let the mouse through,
    // or the play button could not be clicked while loading.
    const Pill loading({});
    const ConnectPillView& spinning = *loading.pillView;
    check("panel: a click on the loading spinner is the play button's",
        spinning.childAt(spinning.playButton->geometry().center()) == spinning.playButton);
    check("panel: a click on the icon takes the first click",
        view.childAt(view.iconView->pos() + QPoint(9, 9)) == view.iconView);
    // A null result means that no child takes the point, so the press reaches the view itself.
    check("panel: a click on the background is the pill's own (it drags)", !view.childAt(view.width() / 2, 2));
    check("panel: compact capsule height", pill.height() >= 34 && pill.height() <= 36);
    texts();
}

void placement()
{
    using namespace ConnectPillPlacement;
    const QRectF visible(0, 80, 1440, 800), second(1440, 0, 1000, 800);
    const QSizeF size(200, 36);
    // Here y grows upwards, so a QRectF's top() is the screen's lower edge: x = (1440 - 200) / 2 =
    // 620, and y = 80 + 14 = 94.
    check("default: bottom-centre, just above the visible frame's bottom",
        defaultOrigin(size, visible) == QPointF(620, 94));
    // The right limit is 1440 - 200 = 1240, leaving room for the pill's full width, and the lower
    // limit is 80.
    check("clamped back inside the visible frame", clamp({ { 1400, -50 }, size }, visible) == QPointF(1240, 80));
    check("a position inside is kept", clamp({ { 300, 300 }, size }, visible) == QPointF(300, 300));
    // The second screen spans x from 1440 to 2440, so a pill from 2000 to 2200 fits there. With
    // that screen gone only x has to move, to 1240, and y stays 300.
    check("a position on a second screen is kept, and comes to the main one when that is gone",
        clampToScreens({ { 2000, 300 }, size }, { visible, second }) == QPointF(2000, 300)
            && clampToScreens({ { 2000, 300 }, size }, { visible }) == QPointF(1240, 300));
    // A saved value of the wrong length or type gives no position at all, not a partly filled one.
    check("only two numbers are a remembered position",
        origin(QJsonArray { 1, 2.5 }) == QPointF(1, 2.5) && !origin(QJsonArray { 1 }) && !origin(QJsonArray { 1, 2, 3 })
            && !origin(QJsonArray { 1, "2" }));
}

void look()
{
    // Compares addresses, not colour values: a role has to be the very Paper object. A copy with
    // the same numbers fails, because it would not follow a later change to the palette.
    const auto all = [](const Color& color, std::initializer_list<const Color*> roles) {
        return std::ranges::all_of(roles, [&](const Color* role) { return role == &color; });
    };
    check("look: fill and edge are the home card's tile (Paper)",
        all(Paper::tile, { &Look::fill }) && all(Paper::tileEdge, { &Look::edge }));
    check("look: play/pause wears the acid, its edge and the ink glyph",
        all(Paper::acid, { &Look::playFill }) && all(Paper::acidEdge, { &Look::playEdge })
            && all(Paper::ink, { &Look::playGlyph }));
    check("look: progress, controls and divider are the card's ink, dim and line",
        all(Paper::head, { &Look::progress, &Look::glyph, &Look::text }) && all(Paper::dim, { &Look::stop })
            && all(Paper::line, { &Look::separator, &Look::hover }));

    const ConnectPillView view;
    // Tints are held to the same identity rule, so a button must refer to the Look colour and not
    // keep its own.
    check("look: the controls are tinted from it",
        all(Look::glyph, { &view.previousButton->tint, &view.nextButton->tint })
            && all(Look::text, { &view.speedButton->tint, &view.voiceButton->tint })
            && all(Look::stop, { &view.stopButton->tint }) && all(Look::playGlyph, { &view.playButton->tint })
            && view.playButton->prominent);

    for (const auto& [name, appearance] :
        { std::pair("look: light: ", Appearance::Light), { "look: dark: ", Appearance::Dark } }) {
        contrasts(name, appearance);
        picture(name, appearance);
    }
}

}
