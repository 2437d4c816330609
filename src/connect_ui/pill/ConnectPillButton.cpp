#include "connect_ui/pill/ConnectPillButton.h"

#include <cmath>

#include <QPainter>

#include "connect_ui/pill/ConnectPillLook.h"
#include "panel/look/Appearances.h"

namespace Look = ConnectPillLook;

static constexpr int kHeight = 30;
static constexpr int kSymbolGap = 3;
static constexpr int kTitleInset = 8;

ConnectPillButton::ConnectPillButton(const QString& label, const Color& tint, QWidget* parent)
    : QPushButton(parent)
    , tint(tint)
{
    setLabel(label);
    setFixedHeight(kHeight);
    setFocusPolicy(Qt::NoFocus);
    setAttribute(Qt::WA_Hover);
}

void ConnectPillButton::setSymbol(const std::optional<Symbol>& symbol)
{
    m_symbol = symbol;
    update();
}

void ConnectPillButton::setLabel(const QString& label)
{
    setToolTip(label);
    setAccessibleName(label);
}

QSize ConnectPillButton::sizeHint() const
{
    const int title = int(std::ceil(QFontMetricsF(font()).horizontalAdvance(text())));
    return { title + (m_symbol ? kSymbolGap + m_symbol->side() : 0) + 2 * kTitleInset, kHeight };
}

void ConnectPillButton::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setOpacity(isEnabled() ? 1 : 0.35);
    paintPlate(painter);
    paintContent(painter);
}

void ConnectPillButton::paintPlate(QPainter& painter) const
{
    QRectF plate(0, 0, capsuleFills ? width() - 4 : capsuleWidth.value_or(diameter), diameter);
    plate.moveCenter(QRectF(rect()).center());
    const auto fill = [&](const Color& color, double radius) {
        painter.setPen(Qt::NoPen);
        painter.setBrush(resolved(color, this));
        painter.drawRoundedRect(plate, radius, radius);
    };
    const bool lit = isEnabled() && (isDown() || underMouse());
    if (!prominent) {
        if (lit)
            fill(isDown() ? Look::pressed : Look::hover, diameter / 2.0);
        return;
    }
    fill(Look::playFill, Look::playRadius);
    if (lit)
        fill(Look::playGlyph.withAlpha(isDown() ? 0.16 : 0.06), Look::playRadius);
    painter.setPen(QPen(resolved(Look::playEdge, this), 1));
    painter.setBrush(Qt::NoBrush);
    painter.drawRoundedRect(plate.adjusted(0.5, 0.5, -0.5, -0.5), Look::playRadius - 0.5, Look::playRadius - 0.5);
}

void ConnectPillButton::paintContent(QPainter& painter) const
{
    const QColor ink = resolved(tint, this);
    const QFontMetricsF metrics(font());
    const double side = m_symbol ? m_symbol->side() : 0;
    const double gap = m_symbol && !text().isEmpty() ? kSymbolGap : 0;
    const double room = width() - side - gap - (capsuleFills ? kTitleInset : 0);
    const QString title = metrics.elidedText(text(), Qt::ElideRight, room);
    const double titleWidth = metrics.horizontalAdvance(title);
    const QRectF place((width() - titleWidth - gap - side) / 2, 0, titleWidth, height());

    painter.setPen(ink);
    painter.drawText(place, Qt::AlignCenter | Qt::TextDontClip, title);
    if (m_symbol)
        m_symbol->paint(painter, { place.right() + gap + side / 2, height() / 2.0 }, ink);
}
