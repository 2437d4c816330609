#pragma once

#include <optional>

#include <QRegion>

#include "foundation/Color.h"
#include "foundation/settings/Prefs.h"

class QPainter;

// One moment of the glow along the bottom edge of the screen, as it is drawn.
struct HaloFrame {
    static constexpr double kHeight = 110;
    static constexpr double kChipSize = 26;
    static constexpr double kChipBottom = 28;

    struct Wave {
        double level = 0;     // 0 to 1
        double phase = 0;
        bool operator==(const Wave&) const = default;
    };

    Color tint;
    double opacity = 1;
    std::optional<Wave> wave;     // in place of the even light
    HaloWorkingStyle indicator = HaloWorkingStyle::Off;
    double indicatorOpacity = 1;
    double at = 0;     // of the indicator: a part of the ring's turn, or of the band's way across
    double chipBottom = kChipBottom;

    // Draws at least the part of the glow that lies in the area.
    void paint(QPainter& painter, double width, const QRectF& area) const;
    void paint(QPainter& painter, double width) const { paint(painter, width, QRectF(0, 0, width, kHeight)); }

    // What is left of it on a desktop that shows no transparency: a plain bar along the edge, and the chip.
    QRect solidBar(double width) const;
    QRegion solidShape(double width) const;
    void paintSolid(QPainter& painter, double width) const;

    // Where the indicator is drawn.
    QRectF indicatorRect(double width) const;

    // Height of the wave at a part of the width.
    static double waveHeight(double part, const Wave& wave);
    static constexpr double kTallest = 1.16;     // the faintest of the wave's layers, in heights of the wave

    bool operator==(const HaloFrame&) const = default;
};
