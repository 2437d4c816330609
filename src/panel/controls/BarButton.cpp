#include "panel/controls/BarButton.h"

#include <cmath>

#include <QKeyEvent>
#include <QPainter>

#include "panel/look/Appearances.h"
#include "panel/look/Fonts.h"
#include "panel/look/Paper.h"

namespace {

constexpr int kHeight = 24;
constexpr int kSymbolGap = 5;
constexpr double kFocusRing = 2;

QImage tinted(QImage glyph, const QColor& color)
{
    QPainter painter(&glyph);
    painter.setCompositionMode(QPainter::CompositionMode_SourceIn);
    painter.fillRect(QRect(QPoint(), glyph.size()), color);
    return glyph;
}

}

BarButton::BarButton(const QString& title, QWidget* parent)
    : QPushButton(title, parent)
{
    setFlat(true);
    setFont(Fonts::system(13));
    setFocusPolicy(Qt::TabFocus);     // a click leaves the keyboard where it is
    setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Fixed);
}

void BarButton::setSymbol(const Symbol& symbol, SymbolPlace place)
{
    m_symbol = symbol;
    m_place = place;
    updateGeometry();
    update();
}

void BarButton::setGlyph(const QImage& glyph, const QSize& size)
{
    m_glyph = glyph;
    m_glyphSize = size;
    updateGeometry();
    update();
}

void BarButton::setYields(bool yields)
{
    m_yields = yields;
    updateGeometry();
}

QSize BarButton::padded(const QSizeF& content, bool symbolOnly)
{
    return { int(std::ceil(content.width() + (symbolOnly ? 24 : 20))), kHeight };
}

double BarButton::fillAlpha(bool on, bool pressed, bool dark)
{
    if (pressed)
        return dark ? 0.162 : 0.166;
    if (on)
        return dark ? 0.129 : 0.134;
    return dark ? 0.074 : 0.072;
}

QSizeF BarButton::contentSize() const
{
    const QFontMetricsF metrics(font());
    QSizeF size = m_symbol ? QSizeF(m_symbol->side(), m_symbol->side()) : QSizeF(m_glyphSize.expandedTo(QSize(0, 0)));
    if (text().isEmpty())
        return size;
    if (size.width() > 0)
        size.rwidth() += kSymbolGap;
    return { size.width() + metrics.horizontalAdvance(text()), std::max(size.height(), metrics.height()) };
}

QSize BarButton::sizeHint() const
{
    return padded(contentSize(), text().isEmpty());
}

QSize BarButton::minimumSizeHint() const
{
    return m_yields ? QSize(std::min(64, sizeHint().width()), kHeight) : sizeHint();
}

void BarButton::changeEvent(QEvent* event)
{
    if (event->type() == QEvent::FontChange)
        updateGeometry();
    QPushButton::changeEvent(event);
}

// The arrow keys go to the window, not from button to button.
void BarButton::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Left || event->key() == Qt::Key_Right)
        event->ignore();
    else
        QPushButton::keyPressEvent(event);
}

void BarButton::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    paintPill(painter);
    paintContent(painter);
}

void BarButton::paintPill(QPainter& painter) const
{
    const bool dark = Appearances::of(this) == Appearance::Dark;
    const double alpha = fillAlpha(showsOnFill(), isDown(), dark) * (isEnabled() ? 1 : 0.5);
    painter.setPen(Qt::NoPen);
    painter.setBrush(Color::white(dark ? 1 : 0, alpha).resolved(Appearance::Light));
    painter.drawRoundedRect(rect(), cornerRadius, cornerRadius);
    if (!hasFocus())
        return;
    painter.setPen(QPen(resolved(Paper::keyFill, this), kFocusRing));
    painter.setBrush(Qt::NoBrush);
    constexpr double inset = kFocusRing / 2;
    painter.drawRoundedRect(
        QRectF(rect()).adjusted(inset, inset, -inset, -inset), cornerRadius - inset, cornerRadius - inset);
}

void BarButton::paintContent(QPainter& painter) const
{
    QColor color = resolved(ink, this);
    color.setAlphaF(color.alphaF() * (isEnabled() ? 1 : 0.4F));
    painter.setPen(color);

    const QSizeF content = contentSize();
    const double symbolWidth = m_symbol ? m_symbol->side() : m_glyphSize.width();
    const double room = std::min(content.width(), double(width() - (text().isEmpty() ? 0 : 16)));
    QRectF title((width() - room) / 2, 0, room, height());
    if (m_symbol || !m_glyph.isNull()) {
        const bool trailing = m_place == SymbolPlace::Trailing;
        const double x = text().isEmpty() ? width() / 2.0
            : trailing                    ? title.right() - symbolWidth / 2
                                          : title.left() + symbolWidth / 2;
        const double taken = symbolWidth + kSymbolGap;
        title.adjust(trailing ? 0 : taken, 0, trailing ? -taken : 0, 0);
        if (m_symbol)
            m_symbol->paint(painter, { x, height() / 2.0 }, color);
        else
            painter.drawImage(
                QRectF(QPointF(x - m_glyphSize.width() / 2.0, (height() - m_glyphSize.height()) / 2.0), m_glyphSize),
                tinted(m_glyph, color));
    }
    if (text().isEmpty())
        return;
    const QFontMetricsF metrics(font());
    const bool cut = metrics.horizontalAdvance(text()) > title.width() + 0.5;
    painter.drawText(title, Qt::AlignCenter | Qt::TextDontClip,
        cut ? metrics.elidedText(text(), Qt::ElideRight, title.width()) : text());
}
