/*
 * Strokes one curled path twice at a fixed size, a dark line with a bright one on top.
 */
#include "panel/controls/PigtailArrow.h"

#include <QPainter>
#include <QPainterPath>

#include "panel/look/Appearances.h"
#include "panel/look/Paper.h"

PigtailArrow::PigtailArrow(QWidget* parent)
    : QWidget(parent)
{
    setFixedSize(sizeHint());
}

void PigtailArrow::paintEvent(QPaintEvent*)
{
    // The coordinates are meant for the 78 by 34 of sizeHint() and are not scaled, which is why
    // the constructor fixes the size.
    QPainterPath path({ 3, 20 });
    path.cubicTo(12, 29, 26, 29, 34, 20);     // the shaft sags,
    path.cubicTo(40, 13, 37, 5, 30, 7);     // turns back over itself,
    path.cubicTo(23, 9, 25, 22, 36, 22);     // closes the loop underneath
    path.cubicTo(48, 22, 62, 18, 72, 16);     // and runs out
    path.moveTo(64, 10);
    path.lineTo(73, 16);
    path.lineTo(65, 23);

    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    // The wide stroke has to come first: 4.2 under 2.4 leaves a rim of 0.9 on each side.
    painter.strokePath(
        path, QPen(resolved(Paper::ink.withAlpha(0.9), this), 4.2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.strokePath(path, QPen(resolved(Paper::acid, this), 2.4, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
}
