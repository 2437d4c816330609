/*
 * Paints one moment of the halo along the bottom of the screen, from nothing but the values of the
 * frame. The light comes first, as a wave if there is one and as a resting glow if not, and the
 * working indicator goes on top with its own opacity. The geometry is shared: indicatorRect places
 * what is painted and also serves the mask, and waveHeight shapes both the painted wave and the
 * solid outline. Vertical positions count downwards, with kHeight as the lower edge.
 */
#include "panel/HaloFrame.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include <QPainter>

#include "foundation/AppPaths.h"

using std::numbers::pi;

namespace {

constexpr double kBandWidth = 380;
constexpr double kBandOpacity = 0.8;
constexpr Color kBandRed { 1.0, 0.42, 0.36 };

QColor shade(const Color& color, double alpha)
{
    return color.withAlpha(alpha).resolved(Appearance::Light);
}

// Light whose source lies below the edge of the screen.
QBrush lightBrush(const Color& color, double inner, double outer, double width)
{
    QRadialGradient light(0, 0, 1);
    light.setColorAt(0, shade(color, inner));
    light.setColorAt(0.55, shade(color, outer));
    light.setColorAt(0.78, shade(color, 0));
    QBrush brush(light);
    // The gradient is a unit circle, stretched here to an ellipse 0.58 of the width and 160 high
    // on each side of a centre below the lower edge. The light ends at 0.78 of the radius, 124.8
    // above that centre.
    brush.setTransform(QTransform::fromTranslate(width / 2, 1.18 * HaloFrame::kHeight).scale(0.58 * width, 160));
    return brush;
}

// The colour at each height of the wave: thin layers of it, each a little lower and denser than the one before.
constexpr int kShades = 512;
std::array<QRgb, kShades> waveShades(const Color& tint)
{
    constexpr int kLayers = 24;
    constexpr double kStep = 0.038;
    std::array<QRgb, kShades> shades {};
    for (int i = 0; i < kShades; i++) {
        // Entry 0 is the foot of the wave and the last entry its very top, where no layer reaches
        // and the shade is fully clear.
        const double height = HaloFrame::kTallest * i / (kShades - 1);
        double clear = 1;
        for (int layer = 0; layer < kLayers; layer++) {
            const double top = HaloFrame::kTallest - kStep * layer;
            // A layer fades in over one step below its top. At 0.019 under the tallest point the
            // first layer covers half and the second nothing, so 1 - 0.5 * 0.012 = 0.994 of the
            // light still passes.
            const double covered = std::clamp((top - height) / kStep, 0.0, 1.0);
            clear *= 1 - covered * (0.012 + 0.032 * layer / (kLayers - 1));
        }
        // The image in paintWave has a premultiplied format and takes these values unchanged.
        shades[size_t(i)] = qPremultiply(shade(tint, 1 - clear).rgba());
    }
    return shades;
}

void paintWave(QPainter& painter, const Color& tint, const HaloFrame::Wave& wave, double width)
{
    const double scale = painter.device()->devicePixelRatioF();
    const int columns = int(std::ceil(width * scale));
    std::vector<float> steps(static_cast<size_t>(columns));     // shades for each pixel upwards
    // Starting at 1 gives the image at least one row.
    double crest = 1;
    for (int x = 0; x < columns; x++) {
        const double height = HaloFrame::kTallest * scale * HaloFrame::waveHeight((x + 0.5) / columns, wave);
        // The lower bound avoids a division by zero where the wave runs out. Such a column steps
        // so fast that its first pixel already lands on the last, clear shade.
        crest = std::max(crest, height);
        steps[size_t(x)] = float(kShades / std::max(height, 0.01));
    }

    const std::array<QRgb, kShades> shades = waveShades(tint);
    const int rows = int(std::ceil(crest));
    QImage image(columns, rows, QImage::Format_ARGB32_Premultiplied);
    image.setDevicePixelRatio(scale);
    for (int y = 0; y < rows; y++) {
        // Rows are counted from the foot of the wave, but scan lines from the top. In a column 64
        // pixels high each pixel is 8 shades: row 10 reads shade 84, and row 70 is held at 511,
        // which is clear.
        auto* line = reinterpret_cast<QRgb*>(image.scanLine(rows - 1 - y));
        for (int x = 0; x < columns; x++)
            line[x] = shades[size_t(std::min((float(y) + 0.5F) * steps[size_t(x)], kShades - 1.0F))];
    }
    painter.drawImage(QPointF(0, HaloFrame::kHeight - rows / scale), image);
}

void paintBand(QPainter& painter, const QRectF& band, double width)
{
    const double scale = painter.device()->devicePixelRatioF();
    // The band gets an image of its own, because the fading below would otherwise also wipe out
    // what the painter has already drawn.
    QImage image((band.size() * scale).toSize(), QImage::Format_ARGB32_Premultiplied);
    image.setDevicePixelRatio(scale);
    image.fill(Qt::transparent);
    const QRectF all({}, band.size());
    QPainter light(&image);
    // The light stays centred on the window while the band moves over it like an opening, so the
    // brush needs the window's coordinates.
    light.translate(-band.left(), 0);
    light.fillRect(band, lightBrush(kBandRed, 1, 0.25, width));
    light.resetTransform();

    QLinearGradient window(all.topLeft(), all.topRight());
    constexpr double kAlphas[] = { 0, 0.25, 0.75, 1, 0.75, 0.25, 0 };
    for (size_t i = 0; i < std::size(kAlphas); i++)
        window.setColorAt(double(i) / (std::size(kAlphas) - 1), shade(SystemColor::kBlack, kAlphas[i]));
    // This mode keeps the light only as far as the window is opaque. Just the alpha of the
    // gradient counts, not its black.
    light.setCompositionMode(QPainter::CompositionMode_DestinationIn);
    light.fillRect(all, window);
    light.end();
    painter.drawImage(band.topLeft(), image);
}

void paintChip(QPainter& painter, const QRectF& chip, double turn)
{
    painter.setPen(QPen(shade(kHighlightBG, 0.28), 0.5));
    painter.setBrush(shade(kHighlightInk, 0.9));
    painter.drawEllipse(chip.adjusted(0.25, 0.25, -0.25, -0.25));

    constexpr double kRadius = 8.71;
    constexpr double kLineWidth = 3.38;
    const QRectF ring(-kRadius, -kRadius, 2 * kRadius, 2 * kRadius);
    // The shift and the turn stay on the painter until paint restores it.
    painter.translate(chip.center());
    painter.rotate(360 * turn);
    painter.setBrush(Qt::NoBrush);
    painter.setPen(QPen(shade(kHighlightBG, 0.22), kLineWidth));
    painter.drawEllipse(ring);
    painter.setPen(QPen(shade(kHighlightBG, 1), kLineWidth, Qt::SolidLine, Qt::RoundCap));
    // Qt counts arcs in sixteenths of a degree, counterclockwise from three o'clock: this one
    // starts at the top and runs 109.8 degrees clockwise.
    painter.drawArc(ring, 90 * 16, int(-109.8 * 16));
}

}

double HaloFrame::waveHeight(double part, const Wave& wave)
{
    // The root lifts quiet sound: a level of 0.25 counts as 0.5.
    const double level = std::sqrt(std::clamp(wave.level, 0.0, 1.0));
    // A part slightly outside 0 to 1 makes the sine negative, and its fractional power would be no
    // number, hence the bound at 0.
    const double envelope = std::pow(std::max(std::sin(pi * part), 0.0), 1.35);
    const double ripple =
        0.5 + 0.3 * std::sin(12 * pi * part - wave.phase) + 0.2 * std::sin(0.73 * wave.phase + 20 * pi * part);
    // The ripple lies between 0 and 1, so the middle of the wave is 18 to 27 high in silence and
    // 34 to 79 at full level.
    return envelope * (18 + 9 * ripple + level * (16 + 36 * ripple));
}

QRectF HaloFrame::indicatorRect(double width) const
{
    switch (indicator) {
    case HaloWorkingStyle::Spinner:
        return { width / 2 - kChipSize / 2, kHeight - chipBottom - kChipSize, kChipSize, kChipSize };
    case HaloWorkingStyle::Sweep:
        // The band is centred on its place, so at 0 and at 1 half of it lies outside the window.
        return { width * at - kBandWidth / 2, 0, kBandWidth, kHeight };
    case HaloWorkingStyle::Off:
        break;
    }
    return {};
}

void HaloFrame::paint(QPainter& painter, double width) const
{
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setOpacity(opacity);
    if (wave)
        paintWave(painter, tint, *wave, width);
    else
        painter.fillRect(QRectF(0, 0, width, kHeight), lightBrush(tint, 0.8, 0.2, width));

    if (indicator == HaloWorkingStyle::Sweep) {
        painter.setOpacity(indicatorOpacity * kBandOpacity);
        paintBand(painter, indicatorRect(width), width);
    } else if (indicator == HaloWorkingStyle::Spinner) {
        painter.setOpacity(indicatorOpacity);
        paintChip(painter, indicatorRect(width), at);
    }
    painter.restore();
}

QRegion HaloFrame::solidShape(double width) const
{
    constexpr int kStep = 4;
    // The outline runs from the lower right corner to the lower left and then along the crest to
    // the right; the polygon closes itself.
    QPolygonF ridge { QPointF(width, kHeight), QPointF(0, kHeight) };
    for (double x = 0; x <= width; x += kStep) {
        // A mask has no half-transparent edge, so the wave is cut to 0.3 of its height, 23.7 at
        // most. At rest it is an arch 5 high in the middle.
        const double height = wave ? 0.3 * waveHeight(x / width, *wave) : 5 * std::sqrt(std::sin(pi * x / width));
        ridge.append({ x, kHeight - height });
    }
    QRegion shape(ridge.toPolygon());
    if (indicator == HaloWorkingStyle::Spinner)
        shape += QRegion(indicatorRect(width).toRect(), QRegion::Ellipse);
    return shape;
}
