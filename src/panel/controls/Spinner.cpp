/*
 * Draws a wheel of eight fading spokes and moves the brightest one on every 100 milliseconds, a
 * full turn in 0.8 seconds. The timer runs from the show event to the hide event, so visibility
 * alone starts and stops it.
 */
#include "panel/controls/Spinner.h"

#include <QPainter>

#include "panel/look/Appearances.h"

static constexpr int kSpokes = 8;
static constexpr int kStepMilliseconds = 100;

Spinner::Spinner(QWidget* parent)
    : QWidget(parent)
{
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    hide();
}

void Spinner::showEvent(QShowEvent*)
{
    m_timer.start(kStepMilliseconds, this);
}

void Spinner::hideEvent(QHideEvent*)
{
    m_timer.stop();
}

void Spinner::timerEvent(QTimerEvent*)
{
    m_step = (m_step + 1) % kSpokes;
    update();
}

void Spinner::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(QRectF(rect()).center());
    QColor color = resolved(SystemColor::kLabel, this);
    for (int i = 0; i < kSpokes; i++) {
        // With m_step at 2, spoke 2 has age 0 and alpha 0.75, while spoke 3 has age 7 and alpha
        // 0.15. Adding kSpokes keeps the remainder from going negative.
        const int age = (m_step - i + kSpokes) % kSpokes;     // 0: the spoke lit last
        color.setAlphaF(0.75F - 0.6F * float(age) / (kSpokes - 1));
        painter.setPen(QPen(color, 1.6, Qt::SolidLine, Qt::RoundCap));
        painter.save();
        painter.rotate(i * 360.0 / kSpokes);
        painter.drawLine(QPointF(0, -3.2), QPointF(0, -6));
        painter.restore();
    }
}
