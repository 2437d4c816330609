/*
 * Draws the scroll bar as a single rounded thumb and handles the mouse itself. Painting, pressing
 * and dragging all ask thumb(), which works out the place afresh from range, page step and value,
 * so picture and grip agree. A press notes in m_grip how far along the thumb it is held and marks
 * the slider as down; moves count only while that mark stands, and the release takes it away.
 */
#include "panel/controls/SlimScrollBar.h"

#include <algorithm>

#include <QMouseEvent>
#include <QPainter>

#include "panel/look/Appearances.h"

namespace {

constexpr int kBreadth = 12;
constexpr double kLeastThumb = 28;
constexpr Color kThumb = Color::pair(Color::white(0, 0.22), Color::white(1, 0.24));
constexpr Color kHeldThumb = Color::pair(Color::white(0, 0.42), Color::white(1, 0.46));

}

SlimScrollBar::SlimScrollBar(Qt::Orientation orientation, QWidget* parent)
    : QScrollBar(orientation, parent)
{
    // paintEvent() leaves much of the area untouched, so Qt has to draw what lies behind it first.
    setAttribute(Qt::WA_OpaquePaintEvent, false);
}

QSize SlimScrollBar::sizeHint() const
{
    return { kBreadth, kBreadth };
}

double SlimScrollBar::along(const QPointF& point) const
{
    return orientation() == Qt::Vertical ? point.y() : point.x();
}

QRectF SlimScrollBar::thumb() const
{
    const bool vertical = orientation() == Qt::Vertical;
    const double track = vertical ? height() : width();
    const double all = maximum() - minimum() + pageStep();
    // Without anything to scroll there is no thumb: the empty rectangle stops painting and
    // pressing, and the division by the range below is never by zero.
    if (maximum() <= minimum() || all <= 0)
        return {};
    // With a track of 400, a page of 400 and values from 0 to 1200 the thumb is 400 * 400 / 1600 =
    // 100 long; at value 600 it starts at 300 * 600 / 1200 = 150.
    const double length = std::max(kLeastThumb, track * pageStep() / all);
    const double start = (track - length) * (value() - minimum()) / (maximum() - minimum());
    return vertical ? QRectF(0, start, width(), length) : QRectF(start, 0, length, height());
}

void SlimScrollBar::paintEvent(QPaintEvent*)
{
    const QRectF all = thumb();
    if (all.isEmpty())
        return;
    const bool lively = isSliderDown() || underMouse();
    const double inset = lively ? 3 : 4;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(resolved(lively ? kHeldThumb : kThumb, this));
    const QRectF shape = all.adjusted(inset, inset, -inset, -inset);
    const double radius = std::min(shape.width(), shape.height()) / 2;
    painter.drawRoundedRect(shape, radius, radius);
}

void SlimScrollBar::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton || thumb().isEmpty())
        return;
    const double start = along(thumb().topLeft());
    const double length = along(thumb().bottomRight()) - start;
    const double held = along(event->position()) - start;
    // A press on the thumb keeps its point, so nothing jumps; one beside it takes the thumb by its
    // middle, which the call of mouseMoveEvent() then brings under the pointer.
    m_grip = held >= 0 && held <= length ? held : length / 2;
    setSliderDown(true);
    mouseMoveEvent(event);
    update();
}

void SlimScrollBar::mouseMoveEvent(QMouseEvent* event)
{
    if (!isSliderDown())
        return;
    const QRectF shape = thumb();
    const double room = (orientation() == Qt::Vertical ? height() - shape.height() : width() - shape.width());
    // The reverse of the sum in thumb(). A track no longer than the thumb leaves no room to divide
    // by.
    if (room > 0)
        setValue(minimum() + qRound((along(event->position()) - m_grip) / room * (maximum() - minimum())));
}

void SlimScrollBar::mouseReleaseEvent(QMouseEvent*)
{
    setSliderDown(false);
    update();
}
