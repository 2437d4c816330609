#pragma once

#include <QByteArray>
#include <QImage>
#include <QString>

class AppWindow;
class QPainter;
class QWidget;

// Pictures of windows and views that need not be shown, always at two pixels a point.
namespace WindowPicture {

inline constexpr int kScale = 2;

QImage canvas(const QSizeF& size);     // clear

struct Shadow {
    double drop;
    double blur;
    double light, dark;     // how dark it is under a light and a dark window
};
void paint(QPainter& painter, const QRectF& window, const Shadow& shadow, bool dark);

// Gives a view that was never shown its final layout, as a picture of it would.
void layOut(QWidget& view);

QImage image(QWidget& view);

// The whole window with its rounded corners; `shadow` adds a margin of 60 points with its shadow and edge.
QImage image(AppWindow& window, bool shadow);

// Writes a PNG file whole; false when it could not be written or there is nothing to write.
bool write(const QImage& image, const QString& path);

}
