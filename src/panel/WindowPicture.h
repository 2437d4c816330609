#pragma once

#include <functional>

#include <QByteArray>
#include <QImage>
#include <QRectF>

class AppWindow;
class QWidget;

// Pictures of windows and views that need not be shown, always at two pixels a point.
namespace WindowPicture {

// The whole window as PNG, with rounded corners; `shadow` adds a margin of 60 points with its shadow. `under` draws
// the background in the rectangle that it is given. Empty when it cannot be drawn.
QByteArray png(AppWindow& window, bool shadow = false, const std::function<void(QPainter&, const QRectF&)>& under = {});

QImage image(QWidget& view);
QByteArray png(const QImage& image);

// Writes the file whole; false when it could not be written or there is nothing to write.
bool write(const QByteArray& png, const QString& path);

}
