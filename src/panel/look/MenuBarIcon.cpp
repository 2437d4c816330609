/*
 * Draws the icon from vector paths at whatever size and scale is asked for. The shapes are built
 * in units of an 18-high square, and the painter's scale turns them into pixels. Outside the idle
 * state the picture is a tile with the marks cut out; at rest it is the marks alone, or the marks
 * with a sign in a wider picture. The constructor settles which signs count, and both the width
 * and the drawing rely on that.
 */
#include "panel/look/MenuBarIcon.h"

#include <QPainter>
#include <QPainterPath>

namespace {

// All measures are those of an icon 18 points high, y downwards.
constexpr double kUnits = 18;
constexpr double kDisc = 10;     // diameter of the sign at the top right
constexpr double kGap = kUnits * 0.07;     // that is cleared around it
constexpr double kExtraWidth = 5 * 1.9;
constexpr double kHalfStrength = 0.5;

// Qt combines paths as polygons whose edges are about one unit long, so they are combined enlarged.
QPainterPath combined(
    const QPainterPath& first, QPainterPath (QPainterPath::*how)(const QPainterPath&) const, const QPainterPath& second)
{
    // Both paths grow 16 times before they are combined, and the result shrinks back by the
    // inverse, so the polygon edges end up about a sixteenth of a unit long.
    const QTransform enlarged = QTransform::fromScale(16, 16);
    return enlarged.inverted().map((enlarged.map(first).*how)(enlarged.map(second)));
}

QPainterPath without(const QPainterPath& shape, const QPainterPath& cutOut)
{
    return combined(shape, &QPainterPath::subtracted, cutOut);
}

QPainterPath mark()
{
    QPainterPath circle;
    circle.addEllipse(QPointF(4.5, 6.6), 2.7, 2.7);
    QPainterPath tail(QPointF(7.2, 6.6));
    tail.cubicTo(7.2, 10, 5.6, 12.4, 2.9, 13.4);
    tail.lineTo(2.3, 12.1);
    tail.cubicTo(3.9, 11.3, 4.8, 10.4, 5, 9.2);
    tail.closeSubpath();
    return combined(circle, &QPainterPath::united, tail);
}

QPainterPath quotationMarks()
{
    static const QPainterPath marks = [] {
        QPainterPath both = mark();
        // The first circle ends at x 7.2 and the copy starts at 1.8 + 7.4 = 9.2, so the two don't
        // overlap and need no union.
        both.addPath(both.translated(7.4, 0));
        return both;
    }();
    return marks;
}

QPainterPath tile()
{
    QPainterPath square;
    square.addRoundedRect(QRectF(0.5, 0.5, 17, 17), 4.5, 4.5);
    // The transform written last acts first: the marks move their middle to the origin, shrink to
    // 0.8 and go to the tile's centre at 9, 9. They reach from y 3.9 to 13.4, hence the 8.65.
    return without(square, QTransform().translate(9, 9).scale(0.8, 0.8).translate(-8.45, -8.65).map(quotationMarks()));
}

QPainterPath disc(const QPointF& center, double radius)
{
    QPainterPath path;
    path.addEllipse(center, radius, radius);
    return path;
}

// Measured in tenths of the disc's diameter from its centre.
QPainterPath arrow()
{
    QPainterPath path;
    path.addPolygon(QPolygonF {
        { -0.6, -2.8 }, { 0.6, -2.8 }, { 0.6, 0.2 }, { 2.3, 0.2 }, { 0, 2.8 }, { -2.3, 0.2 }, { -0.6, 0.2 } });
    path.closeSubpath();
    return path;
}

QPainterPath exclamation()
{
    QPainterPath path;
    path.addRoundedRect(QRectF(-0.75, -2.9, 1.5, 3.5), 0.7, 0.7);
    path.addEllipse(QPointF(0, 2.2), 0.85, 0.85);
    return path;
}

QPainterPath sign(const QPointF& center, double diameter, const QPainterPath& cutOut)
{
    // The cut-out is drawn around the origin in tenths, so a disc 20 wide doubles it and one 10
    // wide leaves it as it is.
    const QTransform place = QTransform().translate(center.x(), center.y()).scale(diameter / 10, diameter / 10);
    return without(disc(center, diameter / 2), place.map(cutOut));
}

QImage canvas(const QSizeF& size, double scale)
{
    QImage image((size * scale).toSize(), QImage::Format_ARGB32_Premultiplied);
    // A new QImage holds undefined pixels until it is filled.
    image.fill(Qt::transparent);
    return image;
}

QColor withStrength(QColor ink, double strength)
{
    // Multiplies, so that an ink that is already translucent stays so: 0.8 at half strength gives
    // 0.4.
    ink.setAlphaF(float(ink.alphaF() * strength));
    return ink;
}

}

MenuBarIcon::MenuBarIcon(double size, MenuBarState state, bool badge, bool alert)
    : m_size(size)
    , m_state(state)
    , m_badge(badge && state == MenuBarState::Idle)
    , m_alert(alert && state == MenuBarState::Idle)
{
}

QSizeF MenuBarIcon::size() const
{
    // With a sign, an icon 18 high is 18 + 9.5 = 27.5 wide; without one it is square.
    return { m_size / kUnits * (m_badge || m_alert ? kUnits + kExtraWidth : kUnits), m_size };
}

QImage MenuBarIcon::image(double scale, const QColor& ink, Appearance appearance) const
{
    QImage image = canvas(size(), scale);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    // From here on the painter works in units of the 18-high icon, whatever its real size.
    painter.scale(scale * m_size / kUnits, scale * m_size / kUnits);
    if (m_state != MenuBarState::Idle) {
        painter.fillPath(tile(), withStrength(ink, m_state == MenuBarState::Processing ? kHalfStrength : 1));
        return image;
    }
    if (!m_badge && !m_alert) {
        painter.fillPath(quotationMarks(), ink);
        return image;
    }
    // The disc touches the top and right edges: its centre is at 27.5 - 5 = 22.5 across and 5
    // down.
    const QPointF center(kUnits + kExtraWidth - kDisc / 2, kDisc / 2);
    painter.fillPath(without(quotationMarks(), disc(center, kDisc / 2 + kGap)), ink);
    // The alert wins if both signs are set, as there is room for one disc.
    if (m_alert)
        painter.fillPath(sign(center, kDisc, exclamation()), SystemColor::kOrange.resolved(appearance));
    else
        painter.fillPath(sign(center, kDisc, arrow()), ink);
    return image;
}

QImage MenuBarIcon::alertDisc(double size, double scale, Appearance appearance)
{
    QImage image = canvas({ size, size }, scale);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    // Only the scale counts here, since the disc is measured in the caller's size and not in units
    // of 18.
    painter.scale(scale, scale);
    painter.fillPath(sign({ size / 2, size / 2 }, size, exclamation()), SystemColor::kOrange.resolved(appearance));
    return image;
}
