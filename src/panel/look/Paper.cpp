/*
 * Paints the view's background anew from its current settings, each of which asks for a repaint
 * when set. Colours are resolved while painting.
 */
#include "panel/look/Paper.h"

#include <QPainter>

#include "panel/look/Appearances.h"

void PaperView::setFill(const std::optional<Color>& fill)
{
    m_fill = fill;
    update();
}

void PaperView::setEdge(const std::optional<Color>& edge)
{
    m_edge = edge;
    update();
}

void PaperView::setEdgeWidth(double width)
{
    m_edgeWidth = width;
    update();
}

void PaperView::setRadius(double radius)
{
    m_radius = radius;
    update();
}

void PaperView::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const double width = m_edge ? m_edgeWidth : 0;
    // A pen draws half its width to each side of the line. With an edge of 2 and a radius of 8,
    // the line runs 1 inside with radius 7, so the outer curve keeps 8.
    const double inset = width / 2;     // the edge lies inside the view
    painter.setPen(m_edge ? QPen(resolved(*m_edge, this), width) : QPen(Qt::NoPen));
    painter.setBrush(m_fill ? QBrush(resolved(*m_fill, this)) : QBrush(Qt::NoBrush));
    painter.drawRoundedRect(QRectF(rect()).adjusted(inset, inset, -inset, -inset), m_radius - inset, m_radius - inset);
}
