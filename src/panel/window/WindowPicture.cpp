/*
 * Renders widgets into transparent images without needing them on screen. A view is laid out and
 * drawn into a canvas; a window's picture is then also cut to round corners and laid over its
 * shadow layers. Coordinates are points throughout, because canvas() sets the device pixel ratio
 * and painters scale by it.
 */
#include "panel/window/WindowPicture.h"

#include <cmath>

#include <QCoreApplication>
#include <QPainter>
#include <QPainterPath>
#include <QSaveFile>

#include "panel/window/AppWindow.h"

namespace {

constexpr int kMargin = 60;

constexpr WindowPicture::Shadow kShadows[] = { { 18, 44, 0.30, 0.55 }, { 1, 3, 0.18, 0.5 } };

QImage rounded(QImage window)
{
    QPainterPath outline;
    outline.addRoundedRect(
        QRectF(QPointF(), window.deviceIndependentSize()), AppWindow::kCornerRadius, AppWindow::kCornerRadius);
    QImage mask = WindowPicture::canvas(window.deviceIndependentSize());
    QPainter shape(&mask);
    shape.setRenderHint(QPainter::Antialiasing);
    shape.fillPath(outline, Qt::black);
    shape.end();

    QPainter painter(&window);
    // Keeps the window's pixels only as far as the mask is opaque, so the antialiased corners fade
    // out.
    painter.setCompositionMode(QPainter::CompositionMode_DestinationIn);
    painter.drawImage(0, 0, mask);
    return window;
}

}

QImage WindowPicture::canvas(const QSizeF& size)
{
    QImage image((size * kScale).toSize(), QImage::Format_ARGB32_Premultiplied);
    image.setDevicePixelRatio(kScale);
    image.fill(Qt::transparent);
    return image;
}

// Many faint shapes, each a little larger than the one before, make a soft edge.
void WindowPicture::paint(QPainter& painter, const QRectF& window, const Shadow& shadow, bool dark)
{
    const int steps = 2 * int(shadow.blur);
    // The share of light left under all the shapes together. Each of the steps lets the same root
    // of it through: 0.30 with blur 44 leaves 0.70, and 88 steps of about 0.004 each multiply to
    // that.
    const double left = 1 - (dark ? shadow.dark : shadow.light);
    painter.setPen(Qt::NoPen);
    painter.setBrush(Color::white(0, 1 - std::pow(left, 1.0 / steps)).resolved(Appearance::Light));
    for (int step = 0; step < steps; ++step) {
        const double part = (step + 0.5) / steps;
        // Runs from about -61 to 61 points for blur 44. The half step in part keeps it off 0 and
        // 1, where the logarithm has no finite value.
        const double reach = 0.27 * shadow.blur * std::log(part / (1 - part));     // nearly a bell curve
        const QRectF shape = window.translated(0, shadow.drop).adjusted(-reach, -reach, reach, reach);
        // The inner shapes have a reach below minus the corner radius, which would make the radius
        // negative.
        const double radius = std::max(2.0, AppWindow::kCornerRadius + reach);
        painter.drawRoundedRect(shape, radius, radius);
    }
}

void WindowPicture::layOut(QWidget& view)
{
    QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
    QImage corner(1, 1, QImage::Format_ARGB32_Premultiplied);
    view.render(&corner, {}, QRect(0, 0, 1, 1));
}

QImage WindowPicture::image(QWidget& view)
{
    layOut(view);
    QImage image = canvas(view.size());
    view.render(&image, {}, {}, QWidget::DrawChildren);
    return image;
}

QImage WindowPicture::image(AppWindow& window, bool shadow)
{
    const double margin = shadow ? kMargin : 0;
    const QRectF place(QPointF(margin, margin), window.size());
    const bool dark = Appearances::of(&window) == Appearance::Dark;
    // A window of 300 by 200 points with a shadow gets a canvas of 420 by 320 points, or 840 by
    // 640 pixels.
    QImage picture = canvas(place.size() + QSizeF(2 * margin, 2 * margin));

    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    if (shadow) {
        for (const Shadow& layer : kShadows)
            paint(painter, place, layer, dark);
    }
    painter.drawImage(place.topLeft(), rounded(image(window)));
    return picture;
}

bool WindowPicture::write(const QImage& image, const QString& path)
{
    QSaveFile file(path);
    // The file at the path is replaced only by commit(), so a failure before it leaves an older
    // picture intact.
    return !image.isNull() && file.open(QIODevice::WriteOnly) && image.save(&file, "PNG") && file.commit();
}
