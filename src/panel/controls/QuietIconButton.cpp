/*
 * Paints nothing but a symbol, dim at rest and brighter under the mouse or with the focus, which
 * also draws a ring.
 */
#include "panel/controls/QuietIconButton.h"

#include <QPainter>

#include "panel/look/Appearances.h"
#include "panel/look/Paper.h"

QuietIconButton::QuietIconButton(const Symbol& symbol, const QString& name, QWidget* parent)
    : QPushButton(parent)
{
    setFlat(true);
    setFace(symbol, name);
    setCursor(Qt::PointingHandCursor);
    // A click does not take the focus, so it leaves no ring behind.
    setFocusPolicy(Qt::TabFocus);
    // Makes Qt repaint as the mouse enters and leaves, which the colour in paintEvent() depends
    // on.
    setAttribute(Qt::WA_Hover);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

void QuietIconButton::setFace(const Symbol& symbol, const QString& name)
{
    m_symbol = symbol;
    // The button has no text, so screen readers depend on this name.
    setAccessibleName(name);
    setToolTip(name);
    update();
}

QSize QuietIconButton::sizeHint() const
{
    return { m_symbol.side() + 2 * margin, m_symbol.side() + 2 * margin };
}

void QuietIconButton::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    if (hasFocus()) {
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(QPen(resolved(Paper::keyFill, this), 2));
        painter.drawRoundedRect(rect().adjusted(1, 1, -1, -1), 4, 4);
    }
    const bool lit = underMouse() || hasFocus();
    m_symbol.paint(painter, QRectF(rect()).center(), resolved(lit ? Paper::head : Paper::dim, this));
}
