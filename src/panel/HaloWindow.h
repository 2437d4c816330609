#pragma once

#include <optional>
#include <vector>

#include <QImage>
#include <QRectF>

#include "foundation/Color.h"
#include "foundation/Prefs.h"

class HaloView;

// A glow along the bottom edge of the screen that tells what the program is doing, without catching mouse or keyboard:
// a wave that follows the microphone, a quiet sign of work, a steady light while text is read.
class HaloWindow {
public:
    static constexpr double kHeight = 110;
    static constexpr Color kRecordRed = Color::bytes(0xFF, 0x53, 0x48);
    static constexpr Color kReadBlue = Color::bytes(0x3C, 0x7A, 0xFF);
    static constexpr double kWorkingOpacity = 0.25;
    static constexpr double kSweepSpeed = 1260;     // points a second
    static constexpr double kSpinnerPeriod = 1.4;
    static constexpr double kChipBottom = 28;

    HaloWindow();
    ~HaloWindow();

    void tint(const Color& color);
    void show();                                    // listening, until told otherwise
    void hide();
    void setAmplitude(float level);
    void setSteady(double value);
    void setWorking();
    HaloWorkingStyle workingStyle = HaloWorkingStyle::Spinner;
    bool isShown() const;

    // One still frame. `phase` is a fraction of a cycle.
    struct Still {
        double width = 600;
        double opacity = 1;
        Color over;
        std::optional<HaloWorkingStyle> indicator;
        double phase = 0;
        std::optional<double> listeningLevel;
    };
    QImage render(const Still& still);

    static double opacity(double level) { return 0.68 + 0.32 * level; }
    static double sweepDuration(double width) { return width / kSweepSpeed; }
    static double chipBottom(const QRectF& screen, const QRectF& visible);
    static std::vector<QPointF> wavePoints(double width, double level, double phase);

    HaloView& view() const { return *m_view; }      // its state, for checks

private:
    HaloView* m_view;
};
