#include "panel/controls/BrandButton.h"

#include <QEvent>
#include <QPainter>

#include "panel/look/Appearances.h"
#include "panel/look/Fonts.h"
#include "panel/look/Paper.h"

static constexpr int kHeight = 34;
static constexpr int kLeastWidth = 84;
static constexpr double kRadius = 8;
static constexpr double kEdge = 1.5;

BrandButton::BrandButton(const QString& title, bool prominent, QWidget* parent)
    : QPushButton(title, parent)
    , m_prominent(prominent)
{
    setFlat(true);
    setFont(Fonts::system(13, TextFont::Weight::Semibold));
    setCursor(Qt::PointingHandCursor);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

QSize BrandButton::sizeHint() const
{
    return { std::max(fontMetrics().horizontalAdvance(text()) + 32, kLeastWidth), kHeight };
}

void BrandButton::changeEvent(QEvent* event)
{
    if (event->type() == QEvent::EnabledChange)
        setCursor(isEnabled() ? Qt::PointingHandCursor : Qt::ArrowCursor);
    QPushButton::changeEvent(event);
}

void BrandButton::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setOpacity(isEnabled() ? 1 : 0.45);

    const Color edge = m_prominent ? Paper::ink.withAlpha(0.9) : SystemColor::kSeparator;
    const Color focused = m_prominent ? SystemColor::kAccent : Paper::keyFill;
    const QRectF place = QRectF(rect()).adjusted(kEdge / 2, kEdge / 2, -kEdge / 2, -kEdge / 2);
    painter.setPen(QPen(resolved(hasFocus() ? focused : edge, this), kEdge));
    painter.setBrush(m_prominent ? QBrush(resolved(Paper::acid, this)) : QBrush(Qt::NoBrush));
    painter.drawRoundedRect(place, kRadius - kEdge / 2, kRadius - kEdge / 2);
    if (isDown()) {
        painter.setPen(Qt::NoPen);
        painter.setBrush(resolved(m_prominent ? Paper::ink.withAlpha(0.12) : SystemColor::kSeparator, this));
        painter.drawRoundedRect(place, kRadius - kEdge / 2, kRadius - kEdge / 2);
    }
    painter.setPen(resolved(m_prominent ? Paper::ink : SystemColor::kLabel, this));
    painter.drawText(rect(), Qt::AlignCenter, text());
}
