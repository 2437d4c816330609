/*
 * A frameless pop-up window that wraps its content, finds a place beside an anchor within the
 * screen's usable area and paints its own background. Closing deletes it together with the
 * content, so it has to be created with new, and again for each showing.
 */
#include "panel/controls/Popover.h"

#include <QPainter>
#include <QScreen>
#include <QVBoxLayout>

#include "panel/look/Appearances.h"
#include "panel/look/Paper.h"
#include "platform/desktop/Desktop.h"

static constexpr int kGap = 4;
static constexpr double kRadius = 10;

Popover::Popover(QWidget* content, QWidget* owner)
    : QWidget(owner, Qt::Popup | Qt::FramelessWindowHint)
{
    setAttribute(Qt::WA_DeleteOnClose);
    setPalette(owner->palette());     // a window of its own, in the same look
    setAttribute(Qt::WA_NoMouseReplay);     // a click on the button that opened it only closes it
    // Rounded corners need see-through pixels; paintEvent() reads this attribute back and draws
    // square corners without it.
    setAttribute(Qt::WA_TranslucentBackground, platform::desktop::hasCompositor());
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(1, 1, 1, 1);
    layout->addWidget(content);
}

// Below the anchor, else above it; where neither has room for it, it becomes lower.
void Popover::showBeside(const QWidget& anchor)
{
    adjustSize();
    const QRect room = anchor.screen()->availableGeometry();
    const QPoint below = anchor.mapToGlobal(QPoint(0, anchor.height() + kGap));
    const int above = anchor.mapToGlobal(QPoint(0, -kGap)).y();
    // QRect::bottom() is the last row inside, hence the + 1. With a screen from 0 to 1000, `below`
    // at 900, `above` at 870 and a height of 300, there is room for 100 below and 870 above, so it
    // goes above, at 570.
    const int roomBelow = room.bottom() + 1 - below.y();
    const int roomAbove = above - room.top();
    const bool goesBelow = height() <= roomBelow || roomBelow >= roomAbove;
    resize(width(), std::min(height(), goesBelow ? roomBelow : roomAbove));
    // The inner max keeps the upper bound from falling under the lower one, which std::clamp does
    // not allow, when the popover is wider than the screen.
    move(std::clamp(below.x(), room.left(), std::max(room.left(), room.right() - width())),
        goesBelow ? below.y() : above - height());
    show();
}

void Popover::paintEvent(QPaintEvent*)
{
    const double radius = testAttribute(Qt::WA_TranslucentBackground) ? kRadius : 0;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(resolved(SystemColor::kSeparator, this), 1));
    painter.setBrush(resolved(Paper::background, this));
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), radius, radius);
}
