/*
 * Paints a picture scaled to fit a fixed square, or a symbol when there is no picture to draw. The
 * setters store their values and ask for a repaint; paintEvent makes the choice anew each time.
 */
#include "connect_ui/ProgramIconView.h"

#include <QPainter>

#include "panel/look/Appearances.h"
#include "panel/look/Symbols.h"
#include "platform/system/Programs.h"

ProgramIconView::ProgramIconView(int side, QWidget* parent)
    : QWidget(parent)
{
    setFixedSize(side, side);
}

void ProgramIconView::showProgram(const std::optional<QString>& file, const QString& symbol)
{
    m_icon = file ? platform::programs::icon(*file) : QIcon();
    m_symbol = symbol;
    update();
}

void ProgramIconView::setOpacity(double opacity)
{
    m_opacity = opacity;
    update();
}

void ProgramIconView::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.setOpacity(m_opacity);
    const QPixmap picture = m_icon.pixmap(size(), painter.deviceTransform().m11());
    if (picture.isNull()) {
        const Symbol symbol { m_symbol, double(width()) };
        return symbol.paint(painter, QRectF(rect()).center(), resolved(SystemColor::kTertiaryLabel, this));
    }
    // Keeps the proportions and centres the result: 48 by 32 in a square of 24 becomes 24 by 16, 4
    // from the top.
    QRectF place(QPointF(), QSizeF(picture.size()).scaled(size(), Qt::KeepAspectRatio));
    place.moveCenter(QRectF(rect()).center());
    painter.drawPixmap(place, picture, picture.rect());
}
