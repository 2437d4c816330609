#include "connect_ui/pill/ConnectPillPanel.h"

#include <QPainter>
#include <QPainterPath>

#include "connect_ui/pill/ConnectPillLook.h"
#include "panel/look/Appearances.h"
#include "panel/window/AppWindow.h"
#include "panel/window/WindowPicture.h"
#include "platform/desktop/Desktop.h"

ConnectPillPanel::ConnectPillPanel()
    : QWidget(nullptr,
        Qt::Tool | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint | Qt::WindowDoesNotAcceptFocus
            | Qt::BypassWindowManagerHint)
    , pillView(new ConnectPillView(this))
{
    setWindowTitle(pillView->accessibleName());
    setAttribute(Qt::WA_TranslucentBackground);
    setAttribute(Qt::WA_ShowWithoutActivating);
    setAttribute(Qt::WA_AlwaysShowToolTips);     // it is never the active window
    fitToView();
}

void ConnectPillPanel::fitToView()
{
    pillView->resize(pillView->sizeHint());
    resize(pillView->size());
}

QRectF ConnectPillPanel::frame() const
{
    return AppWindow::flipped(geometry());
}

void ConnectPillPanel::setOrigin(const QPointF& origin)
{
    move(AppWindow::flipped({ origin, size() }).topLeft().toPoint());
}

void ConnectPillPanel::resizeEvent(QResizeEvent*)
{
    if (isVisible())
        shape();
}

// Without a compositor the corners would be black.
void ConnectPillPanel::shape()
{
    if (platform::desktop::hasCompositor())
        return clearMask();
    QPainterPath outline;
    outline.addRoundedRect(rect(), ConnectPillLook::cornerRadius, ConnectPillLook::cornerRadius);
    setMask(outline.toFillPolygon().toPolygon());
}

QImage ConnectPillPanel::snapshot(const ConnectPillModel& model, bool dark)
{
    ConnectPillPanel panel;
    Appearances::use(panel, dark ? "dark" : "light");
    panel.pillView->apply(model);
    panel.fitToView();

    const QRectF place(QPointF(kSnapshotMargin, kSnapshotMargin), panel.size());
    QImage picture = WindowPicture::canvas(place.size() + 2 * QSizeF(kSnapshotMargin, kSnapshotMargin));
    picture.fill(Color::white(dark ? 0.16 : 0.96).resolved(Appearance::Light));
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    WindowPicture::paint(painter, place, { .drop = 4, .blur = 14, .light = 0.22, .dark = 0.5 }, dark);
    painter.drawImage(place.topLeft(), WindowPicture::image(panel));
    return picture;
}
