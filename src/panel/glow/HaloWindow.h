#pragma once

#include <memory>
#include <optional>

#include <QElapsedTimer>

#include "panel/glow/HaloFrame.h"
#include "platform/tasks/MainLoop.h"
#include "platform/tasks/Notifications.h"

class HaloView;

// A glow along the bottom edge of the screen that tells what the program is doing, without catching mouse or keyboard:
// a wave that follows the microphone, a quiet sign of work, a steady light while text is read.
class HaloWindow {
public:
    static constexpr Color kRecordRed = Color::bytes(0xFF, 0x53, 0x48);
    static constexpr Color kReadBlue = Color::bytes(0x3C, 0x7A, 0xFF);
    static constexpr double kWorkingOpacity = 0.25;
    static constexpr double kTurnDuration = 1.4;     // of the ring
    static constexpr double kSweepSpeed = 1260;     // points a second

    HaloWindow();
    ~HaloWindow();

    void tint(const Color& color);
    void show();     // listening, until told otherwise
    void hide();

    // Each tells what goes on now; none shows a hidden glow.
    void setAmplitude(float level);
    void setSteady(double value);
    void setWorking();
    HaloWorkingStyle workingStyle = HaloWorkingStyle::Spinner;

    bool isShown() const { return m_shown; }
    bool isMoving() const { return m_timer != nullptr; }
    HaloFrame frame() const;

    // Shows the glow as it would be on a screen of that size, but without a window: for pictures and checks.
    void stage(const QRectF& screen, const QRectF& visible);
    std::optional<bool> standsStill;     // in place of the user's wish for all programs

    static double opacity(double level) { return 0.68 + 0.32 * level; }
    static double sweepDuration(double width) { return width / kSweepSpeed; }     // of one way across
    static double sweepAt(double seconds, double width);     // the part of the way that the band has gone
    static double chipBottom(const QRectF& screen, const QRectF& visible);

private:
    enum class Activity { Listening, Working, Reading };

    // A value on its way to another.
    struct Fade {
        double from = 0;
        double to = 0;
        double begun = 0;
        double seconds = 0;

        double at(double now) const;
        bool isOver(double now) const { return now >= begun + seconds; }
    };

    double now() const { return double(m_clock.nsecsElapsed()) / 1e9; }
    void fade(Fade& fade, double to, double seconds) const { fade = { fade.at(now()), to, now(), seconds }; }
    bool isStill() const;
    void begin(Activity activity, double light, HaloWorkingStyle indicator = HaloWorkingStyle::Off);
    void move();
    void draw();
    bool place();
    void layOut(const QRectF& screen, const QRectF& visible);
    void appear();

    Color m_tint = kRecordRed;
    bool m_shown = false;
    Activity m_activity = Activity::Listening;
    HaloWorkingStyle m_indicator = HaloWorkingStyle::Off;
    double m_level = 0;
    double m_since = 0;     // when the activity began
    double m_width = 0;
    double m_chipBottom = HaloFrame::kChipBottom;
    Fade m_visibility, m_light, m_indicatorLight;

    QElapsedTimer m_clock;
    std::unique_ptr<platform::RepeatingTimer> m_timer;
    platform::Observation m_wishChange, m_desktopChange, m_compositorChange;
    std::unique_ptr<HaloView> m_view;
};
