/*
 * Runs the halo over time: calls from outside change the activity and start fades, and each tick
 * works out a HaloFrame from the clock and hands it to the view. The timer exists only while
 * something changes by itself; tick drops it and move brings it back. Calls for sound, steady
 * light or work do nothing until show has found a screen. After hide the window stays up until its
 * fade is over, and tick then takes it away.
 */
#include "panel/HaloWindow.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include <QGuiApplication>
#include <QPainter>
#include <QScreen>
#include <QWidget>

#include "foundation/Log.h"
#include "platform/Desktop.h"

// The window itself: it draws the frame it is given, and only what changed of it.
class HaloView : public QWidget {
public:
    HaloView()
        : QWidget(nullptr,
            Qt::Tool | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint | Qt::WindowDoesNotAcceptFocus
                | Qt::WindowTransparentForInput | Qt::BypassWindowManagerHint)
    {
        setAttribute(Qt::WA_TranslucentBackground);
        setAttribute(Qt::WA_ShowWithoutActivating);
    }

    void apply(const HaloFrame& frame)
    {
        if (frame == m_frame)
            return;
        // With the same light and no wave only the indicator can have moved, so its old and new
        // places are all that needs painting.
        const bool sameLight =
            !frame.wave && !m_frame.wave && frame.opacity == m_frame.opacity && frame.tint == m_frame.tint;
        // The old place has to be read before m_frame is replaced, or the indicator would leave a
        // trace there.
        const QRectF indicators = m_frame.indicatorRect(width()) | frame.indicatorRect(width());
        m_frame = frame;
        if (m_solid)
            setMask(m_frame.solidShape(width()));
        update(sameLight ? indicators.toAlignedRect() : rect());
    }

protected:
    void showEvent(QShowEvent*) override
    {
        // Asked anew at each showing. Without a compositor the window can't be translucent, so it
        // is cut to a solid shape and filled with the plain tint.
        m_solid = !platform::desktop::hasCompositor();
        if (m_solid)
            setMask(m_frame.solidShape(width()));
        else
            clearMask();
    }

    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        if (m_solid)
            painter.fillRect(rect(), m_frame.tint.resolved(Appearance::Light));
        m_frame.paint(painter, width());
    }

private:
    HaloFrame m_frame;
    bool m_solid = false;
};

HaloWindow::HaloWindow()
    : m_view(std::make_unique<HaloView>())
{
    m_clock.start();
}

HaloWindow::~HaloWindow() = default;

double HaloWindow::Fade::at(double now) const
{
    // A time before the beginning counts as the beginning. Halfway through a fade from 0 to 1 the
    // value is 0.5.
    return isOver(now) ? to : from + (to - from) * std::max(0.0, now - begun) / seconds;
}

double HaloWindow::chipBottom(const QRectF& screen, const QRectF& visible)
{
    // These rectangles have their origin at the bottom, so top() is the lower edge and the gap is
    // the height of a bar there. A bar of 48 puts the chip at 58, one of 90 at the limit of 80.
    const double gap = visible.top() - screen.top();
    return gap > 0 ? std::min(gap + 10, 80.0) : HaloFrame::kChipBottom;
}

void HaloWindow::tint(const Color& color)
{
    m_tint = color;
    tick();
}

void HaloWindow::show()
{
    m_indicator = HaloWorkingStyle::Off;
    m_level = 0;
    // This sets m_shown by way of stage, but not when there is no screen; a halo that was hidden
    // then stays so.
    placeOnScreen();
    if (!m_shown)
        return;
    listen();
    fade(m_visibility, 1, 0.18);
    // The view gets its frame before it is shown, because showEvent cuts the mask from it.
    move();
    m_view->hide();     // shown anew it lies above everything
    m_view->show();
    Log::write(QString("halo: shown, %1 points wide").arg(m_width));
}

void HaloWindow::hide()
{
    // A second call must not start the fade again.
    if (!std::exchange(m_shown, false))
        return;
    m_desktop = nullptr;
    fade(m_visibility, 0, 0.22);
    move();
}

void HaloWindow::setAmplitude(float level)
{
    if (!m_shown)
        return;
    if (m_activity != Activity::Listening)
        listen();
    const double heard = std::clamp(double(level), 0.0, 1.0);
    // The step is per call, not per time: from 0, full sound gives 0.55 and then 0.7975, while
    // silence after 1 gives 0.82.
    m_level += (heard - m_level) * (heard > m_level ? 0.55 : 0.18);     // up at once, down slowly
    move();
}

void HaloWindow::setSteady(double value)
{
    if (!m_shown)
        return;
    m_activity = Activity::Steady;
    m_indicator = HaloWorkingStyle::Off;
    // A value from 0 to 1 becomes an opacity from 0.42 to 1, so the light never goes out at 0.
    fade(m_light, 0.42 + 0.58 * value, 0.09);
    move();
}

void HaloWindow::setWorking()
{
    if (!m_shown)
        return;
    if (workingStyle == HaloWorkingStyle::Off)
        return hide();
    // Repeated calls would otherwise set m_since back and make the indicator jump to its start.
    if (m_activity == Activity::Working && m_indicator == workingStyle)
        return;
    m_activity = Activity::Working;
    m_indicator = workingStyle;
    m_since = now();
    fade(m_light, kWorkingOpacity, 0.09);
    m_indicatorLight = {};
    fade(m_indicatorLight, 1, 0.2);
    move();
}

void HaloWindow::listen()
{
    m_activity = Activity::Listening;
    m_indicator = HaloWorkingStyle::Off;
    m_light = {};
    m_since = now();
}

bool HaloWindow::isStill() const
{
    // A value set here goes before the desktop's own preference.
    return standsStill.value_or(platform::desktop::prefersStillness());
}

HaloFrame HaloWindow::frame() const
{
    const bool still = isStill();
    const double time = now();
    const double visibility = m_visibility.at(time);
    HaloFrame frame { .tint = m_tint,
        .opacity = visibility * m_light.at(time),
        .wave = {},
        .indicator = m_indicator,
        .indicatorOpacity = visibility * m_indicatorLight.at(time),
        .at = 0,
        .chipBottom = m_chipBottom };
    if (m_activity == Activity::Listening) {
        frame.wave = still ? HaloFrame::Wave { 0.25, 0 } : HaloFrame::Wave { m_level, (time - m_since) * 1.8 };
        // While listening the opacity follows the level of the wave, and m_light plays no part.
        frame.opacity = visibility * opacity(frame.wave->level);
    }
    if (m_indicator == HaloWorkingStyle::Spinner && !still) {
        constexpr double kTurn = 1.4;
        // One turn takes 1.4 seconds: after 3.5 seconds two and a half turns are done, and 0.5 is
        // left.
        frame.at = std::fmod((time - m_since) / kTurn, 1);
    } else if (m_indicator == HaloWorkingStyle::Sweep) {
        // The cosine carries the band from 0 to 1 and back, slowing at both ends, with one
        // sweepDuration for each crossing. Standing still, it rests in the middle and is dimmer.
        frame.at = still ? 0.5 : (1 - std::cos(std::numbers::pi * (time - m_since) / sweepDuration(m_width))) / 2;
        frame.indicatorOpacity *= still ? 0.55 : 1;
    }
    return frame;
}

// Draws what is now, and goes on drawing as long as something changes by itself.
void HaloWindow::move()
{
    if (!m_timer)
        m_timer = std::make_unique<platform::RepeatingTimer>(1.0 / 60, [this] { tick(); });
    tick();
}

void HaloWindow::tick()
{
    const double time = now();
    const bool fading = !m_visibility.isOver(time) || !m_light.isOver(time) || !m_indicatorLight.isOver(time);
    // Only here does the window go away after hide, once the last fade has ended.
    if (!m_shown && !fading) {
        m_indicator = HaloWorkingStyle::Off;
        m_view->hide();
    }
    m_view->apply(frame());
    // Steady light changes only when it is told to, and with stillness wanted nothing moves, so
    // the timer is needed just for fades then.
    const bool alive = m_shown && m_activity != Activity::Steady && !isStill();
    if (!fading && !alive)
        m_timer = nullptr;
}

void HaloWindow::placeOnScreen()
{
    const QScreen* screen = QGuiApplication::primaryScreen();
    if (!screen)
        return;
    const QRect all = screen->geometry();
    const auto fromBottom = [&](const QRect& rect) {
        // QRect::bottom() is one less than y plus height, but in the difference this cancels out:
        // 1079 - 1031 gives a bar of 48.
        return QRectF(rect.x(), all.bottom() - rect.bottom(), rect.width(), rect.height());
    };
    stage(fromBottom(all), fromBottom(screen->availableGeometry()));
    // Back in Qt's downward coordinates that one has to be added, so that the window ends exactly
    // at the screen's edge.
    m_view->setGeometry(all.x(), all.bottom() + 1 - int(HaloFrame::kHeight), all.width(), int(HaloFrame::kHeight));
}

void HaloWindow::stage(const QRectF& screen, const QRectF& visible)
{
    m_shown = true;
    m_width = screen.width();
    m_chipBottom = chipBottom(screen, visible);
}
