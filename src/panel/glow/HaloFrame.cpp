/*
 * Paints one moment of the glow from the values in a HaloFrame. paint() lays down the wave or the
 * even light and then the indicator; shine() makes both lights and the band by asking a function
 * for the strength at each pixel. Heights count upwards from the bottom edge while the painter's y
 * runs down, and shine() turns one into the other. paintSolid() and solidShape() take their places
 * from the same two methods, so picture and mask agree.
 */
#include "panel/glow/HaloFrame.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include <QPainter>

#include "foundation/BrandColors.h"

using std::numbers::pi;

namespace {

constexpr float kBandWidth = 380;
constexpr Color kBandRed { 1.0, 0.42, 0.36 };

// Light of one colour, at each point as strong as `strength(x, height)` says. Eight bits alone would draw rings into
// faint light: they are rounded up and down in turn.
template <typename Strength>
void shine(QPainter& painter, const Color& color, const QRectF& area, const Strength& strength)
{
    // An alpha of 10.5 becomes 11 where the threshold is above 0.5, which is so for eight of the
    // sixteen pixels, and 10 at the others.
    constexpr float kRounding[4][4] = { { 0.03F, 0.53F, 0.16F, 0.66F }, { 0.78F, 0.28F, 0.91F, 0.41F },
        { 0.22F, 0.72F, 0.09F, 0.59F }, { 0.97F, 0.47F, 0.84F, 0.34F } };
    const auto scale = float(painter.device()->devicePixelRatioF());
    const QColor light = color.resolved(Appearance::Light);
    const float red = light.redF(), green = light.greenF(), blue = light.blueF();
    const auto left = float(area.left()), top = float(HaloFrame::kHeight - area.top());

    // The image is made in device pixels, so at scale 2 the light is worked out for each real
    // pixel; the ratio set below lets drawImage() show it at the size of the area.
    QImage image((area.size() * scale).toSize(), QImage::Format_ARGB32_Premultiplied);
    image.setDevicePixelRatio(scale);
    const int width = image.width();
    for (int y = 0; y < image.height(); y++) {
        auto* line = reinterpret_cast<QRgb*>(image.scanLine(y));
        const float height = top - (float(y) + 0.5F) / scale;
        for (int x = 0; x < width; x++) {
            const float alpha = 255 * strength(left + (float(x) + 0.5F) / scale, height);
            // One threshold for all four channels keeps the colours from exceeding alpha, as
            // premultiplied pixels require. It is below 1, so a full 255 stays 255.
            const float up = kRounding[y % 4][x % 4];
            line[x] = qRgba(int(red * alpha + up), int(green * alpha + up), int(blue * alpha + up), int(alpha + up));
        }
    }
    painter.drawImage(area.topLeft(), image);
}

// The source lies below the edge of the screen.
float lightAt(float x, float height, float width, float inner, float outer)
{
    // Straight above the source the light ends at a distance of 0.78, a height of 0.78 * 160 -
    // 19.8 = 105, so it is gone before the upper edge of the window at 110. Both formulas below
    // give `outer` at 0.55, so no seam shows there.
    const float distance = std::hypot((x / width - 0.5F) / 0.58F, (height + 19.8F) / 160);
    if (distance < 0.55F)
        return inner + (outer - inner) * distance / 0.55F;
    return std::max(0.0F, outer * (0.78F - distance) / 0.23F);
}

// How dense the wave is at each part of its height: thin layers, each a little lower and denser than the one before.
constexpr int kShades = 512;
// The entry past the last shade stays 0: paintWave() limits its index to kShades, so everything
// above the wave gets no light.
std::array<float, kShades + 1> waveShades()
{
    constexpr int kLayers = 24;
    constexpr double kStep = 0.038;
    std::array<float, kShades + 1> shades {};
    for (int i = 0; i < kShades; i++) {
        const double height = HaloFrame::kTallest * i / kShades;
        double clear = 1;
        for (int layer = 0; layer < kLayers; layer++) {
            const double top = HaloFrame::kTallest - kStep * layer;
            const double covered = std::clamp((top - height) / kStep, 0.0, 1.0);
            // The layers multiply what they let through, from 1.2 percent taken by the first to
            // 4.4 percent by the last. The last one's top is at 1.16 - 23 * 0.038 = 0.286, so near
            // the bottom all of them cover.
            clear *= 1 - covered * (0.012 + 0.032 * layer / (kLayers - 1));
        }
        shades[size_t(i)] = float(1 - clear);
    }
    return shades;
}

void paintWave(QPainter& painter, const Color& tint, const HaloFrame::Wave& wave, double width, float opacity)
{
    static const std::array shades = waveShades();
    std::vector<float> steps(size_t(width) + 1);     // shades for each point upwards
    double crest = 0;
    for (size_t x = 0; x < steps.size(); x++) {
        const double height = HaloFrame::kTallest * HaloFrame::waveHeight(double(x) / width, wave);
        crest = std::max(crest, height);
        // Where the wave is 50 high, `height` is 58 and a point 29 up gets shade 29 * 512 / 58 =
        // 256. At the ends of the width the wave has no height, and the lower limit prevents a
        // division by zero.
        steps[x] = float(kShades / std::max(height, 0.01));
    }
    const double top = std::floor(HaloFrame::kHeight - crest);
    shine(painter, tint, QRectF(0, top, width, HaloFrame::kHeight - top), [&](float x, float height) {
        return opacity * shades[size_t(std::min(height * steps[size_t(x)], float(kShades)))];
    });
}

// Leaves the painter moved, turned and with another pen: paint() saves and restores it around the
// call, and paintSolid() makes the call last.
void paintChip(QPainter& painter, const QRectF& chip, double turn)
{
    const auto shade = [](const Color& color, double alpha) {
        return color.withAlpha(alpha).resolved(Appearance::Light);
    };
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(shade(kHighlightBG, 0.28), 0.5));
    painter.setBrush(shade(kHighlightInk, 0.9));
    painter.drawEllipse(chip.adjusted(0.25, 0.25, -0.25, -0.25));

    constexpr double kRadius = 8.71;
    constexpr double kLineWidth = 3.38;
    const QRectF ring(-kRadius, -kRadius, 2 * kRadius, 2 * kRadius);
    painter.translate(chip.center());
    painter.rotate(360 * turn);
    painter.setBrush(Qt::NoBrush);
    painter.setPen(QPen(shade(kHighlightBG, 0.22), kLineWidth));
    painter.drawEllipse(ring);
    painter.setPen(QPen(shade(kHighlightBG, 1), kLineWidth, Qt::SolidLine, Qt::RoundCap));
    // Qt counts arcs in sixteenths of a degree, and negative ones run clockwise: 109.8 degrees
    // from the top.
    painter.drawArc(ring, 90 * 16, int(-109.8 * 16));
}

}

double HaloFrame::waveHeight(double part, const Wave& wave)
{
    const double level = std::sqrt(std::clamp(wave.level, 0.0, 1.0));
    // A negative sine raised to a broken power would be no number, hence the limit at 0.
    const double envelope = std::pow(std::max(std::sin(pi * part), 0.0), 1.35);
    const double ripple =
        0.5 + 0.3 * std::sin(12 * pi * part - wave.phase) + 0.2 * std::sin(0.73 * wave.phase + 20 * pi * part);
    // The ripple stays between 0 and 1. In the middle, silence gives 18 to 27 and full level 34 to
    // 79; times kTallest that is at most 91.64, which fits into kHeight.
    return envelope * (18 + 9 * ripple + level * (16 + 36 * ripple));
}

QRectF HaloFrame::indicatorRect(double width) const
{
    switch (indicator) {
    case HaloWorkingStyle::Spinner:
        return { width / 2 - kChipSize / 2, kHeight - chipBottom - kChipSize, kChipSize, kChipSize };
    case HaloWorkingStyle::Sweep:
        // `at` places the middle of the band, so at 0 and at 1 half of it lies outside the window.
        return { width * at - kBandWidth / 2, 0, kBandWidth, kHeight };
    case HaloWorkingStyle::Off:
        break;
    }
    return {};
}

void HaloFrame::paint(QPainter& painter, double width, const QRectF& area) const
{
    const auto across = float(width);
    // Only the even light is limited to the area; the wave and the indicator are worked out whole.
    if (wave)
        paintWave(painter, tint, *wave, width, float(opacity));
    else
        shine(painter, tint, area, [&, strength = float(opacity)](float x, float height) {
            return strength * lightAt(x, height, across, 0.8F, 0.2F);
        });

    const QRectF place = indicatorRect(width);
    if (indicator == HaloWorkingStyle::Sweep) {
        const auto middle = float(place.center().x());
        const auto strength = float(0.4 * indicatorOpacity);
        shine(painter, kBandRed, place, [&](float x, float height) {
            // The window is 2 in the middle of the band and 0 at both of its edges, so the band
            // has no visible border.
            const float window = 1 + std::cos(2 * float(pi) * (x - middle) / kBandWidth);
            return strength * window * lightAt(x, height, across, 1, 0.25F);
        });
    } else if (indicator == HaloWorkingStyle::Spinner) {
        painter.save();
        painter.setOpacity(indicatorOpacity);
        paintChip(painter, place, at);
        painter.restore();
    }
}

QRect HaloFrame::solidBar(double width) const
{
    // From 4 to 14 high: a level of 0.25 gives 4 + 10 * 0.5 = 9.
    const int height = wave ? 4 + int(10 * std::sqrt(std::clamp(wave->level, 0.0, 1.0))) : 4;
    return { 0, int(kHeight) - height, int(width), height };
}

QRegion HaloFrame::solidShape(double width) const
{
    QRegion shape(solidBar(width));
    if (indicator == HaloWorkingStyle::Spinner)
        shape += QRegion(indicatorRect(width).toRect(), QRegion::Ellipse);
    return shape;
}

void HaloFrame::paintSolid(QPainter& painter, double width) const
{
    const QColor ink = tint.resolved(Appearance::Light);
    painter.fillRect(solidBar(width), ink);
    if (indicator == HaloWorkingStyle::Sweep) {
        painter.fillRect(indicatorRect(width), ink.lighter(160));
    } else if (indicator == HaloWorkingStyle::Spinner) {
        // The chip's own ground has an alpha of 0.9, so the square is filled first; the mask from
        // solidShape() cuts off its corners.
        painter.fillRect(indicatorRect(width), kHighlightInk.resolved(Appearance::Light));
        paintChip(painter, indicatorRect(width), at);
    }
}
