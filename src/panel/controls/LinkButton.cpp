#include "panel/controls/LinkButton.h"

#include <QPainter>

#include "panel/look/Appearances.h"
#include "panel/look/Fonts.h"

LinkButton::LinkButton(const QString& title, double fontSize, QWidget* parent)
    : QPushButton(title, parent)
{
    setFlat(true);
    setFont(Fonts::system(fontSize));
    setCursor(Qt::PointingHandCursor);
    setFocusPolicy(Qt::TabFocus);
    setAttribute(Qt::WA_Hover);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

QSize LinkButton::sizeHint() const
{
    return { fontMetrics().horizontalAdvance(text()) + 1, fontMetrics().height() + 4 };
}

void LinkButton::paintEvent(QPaintEvent*)
{
    QFont lettering = font();
    lettering.setUnderline(isEnabled() && (hasFocus() || underMouse()));
    QPainter painter(this);
    painter.setFont(lettering);
    painter.setOpacity(isEnabled() && !isDown() ? 1 : 0.45);
    painter.setPen(resolved(SystemColor::kLink, this));
    painter.drawText(rect(), Qt::AlignLeft | Qt::AlignVCenter, text());
}
