/*
 * Turns what the program reports into lights that fade and move along the bottom of the main
 * screen. The public calls set goals and times through begin() and fade(); move() then starts a
 * timer, and at each tick draw() takes the state of that moment from frame() and hands it to
 * HaloView, which repaints what differs. draw() drops the timer once nothing changes by itself, so
 * a new goal needs move() again. All times are seconds of m_clock, which the constructor starts.
 */
#include "panel/glow/HaloWindow.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include <QApplication>
#include <QPaintEvent>
#include <QPainter>
#include <QScreen>
#include <QWidget>

#include "foundation/Log.h"
#include "platform/desktop/Desktop.h"
#include "platform/desktop/OtherWindows.h"

static constexpr int kLevel = 25;     // above panels and task bars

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
        const bool sameLight =
            !frame.wave && !m_frame.wave && frame.opacity == m_frame.opacity && frame.tint == m_frame.tint;
        // Read before m_frame is replaced: the old place has to be repainted too, or the indicator
        // would leave a trace there.
        const QRectF indicators = m_frame.indicatorRect(width()) | frame.indicatorRect(width());
        m_frame = frame;
        if (m_solid)
            setMask(m_frame.solidShape(width()));
        update(sameLight && !m_solid ? indicators.toAlignedRect() : rect());
    }

    void followCompositor()
    {
        // Without a compositor the window cannot be translucent, so a mask cuts it down to the bar
        // and the chip.
        m_solid = !platform::desktop::hasCompositor();
        if (m_solid)
            setMask(m_frame.solidShape(width()));
        else
            clearMask();
        update();
    }

protected:
    void showEvent(QShowEvent*) override { followCompositor(); }

    void paintEvent(QPaintEvent* event) override
    {
        QPainter painter(this);
        if (m_solid)
            m_frame.paintSolid(painter, width());
        else
            m_frame.paint(painter, width(), event->rect());
    }

private:
    HaloFrame m_frame;
    bool m_solid = false;
};

// Of the windows that the window manager leaves alone, the one shown last is on top; the glow would tint the others.
static void stayBelowControls(const QWidget& glow)
{
    for (QWidget* window : QApplication::topLevelWidgets())
        if (window != &glow && window->isVisible() && window->windowFlags().testFlag(Qt::BypassWindowManagerHint))
            window->raise();
    // Raised last, so that an open menu stays above the windows raised before it.
    if (QWidget* menu = QApplication::activePopupWidget())
        menu->raise();
}

HaloWindow::HaloWindow()
    : m_view(std::make_unique<HaloView>())
{
    m_clock.start();
    const auto placeAgain = [this] {
        if (m_shown)
            place();
    };
    platform::desktop::watch();
    m_desktopChange = platform::observe(platform::desktop::kCurrentDesktopChanged, placeAgain);
    m_compositorChange =
        platform::observe(platform::desktop::kCompositorChanged, [this] { m_view->followCompositor(); });
    // The view is the context of the connection, so the connection ends when the view is deleted.
    QObject::connect(qApp, &QGuiApplication::primaryScreenChanged, m_view.get(), placeAgain);
    m_wishChange = platform::observe(platform::desktop::kWishesChanged, [this] { move(); });
}

// Stands here because deleting the view needs the full HaloView, which the header only declares.
HaloWindow::~HaloWindow() = default;

void HaloWindow::tint(const Color& color)
{
    m_tint = color;
    draw();
}

void HaloWindow::show()
{
    if (!place())
        return;
    appear();
    m_view->show();
    stayBelowControls(*m_view);
    const QRect screen = m_view->screen()->geometry();
    Log::write(QString("halo: ordered front, level=%1 on screen {{%2, %3}, {%4, %5}}")
                   .arg(kLevel)
                   .arg(screen.x())
                   .arg(screen.y())
                   .arg(screen.width())
                   .arg(screen.height()));
}

void HaloWindow::stage(const QRectF& screen, const QRectF& visible)
{
    layOut(screen, visible);
    appear();
}

void HaloWindow::appear()
{
    m_shown = true;
    fade(m_visibility, 1, 0.18);
    begin(Activity::Listening, 1);
}

void HaloWindow::hide()
{
    // A second call must not start the fade over.
    if (!std::exchange(m_shown, false))
        return;
    fade(m_visibility, 0, 0.22);
    move();
}

void HaloWindow::setAmplitude(float level)
{
    if (!m_shown)
        return;
    if (m_activity != Activity::Listening)
        begin(Activity::Listening, 1);
    const double heard = std::clamp(double(level), 0.0, 1.0);
    // With 1 heard, the level goes from 0 to 0.55 and then to about 0.8; with 0 heard, it falls
    // from 1 to 0.82. The pace depends on how often this is called.
    m_level += (heard - m_level) * (heard > m_level ? 0.55 : 0.18);     // up at once, down slowly
}

void HaloWindow::setSteady(double value)
{
    // 0 gives a light of 0.42 and 1 the full one. Repeated calls do not flicker, since each fade
    // sets out from the light of the moment.
    if (m_shown)
        begin(Activity::Reading, 0.42 + 0.58 * value);
}

void HaloWindow::setWorking()
{
    if (!m_shown)
        return;
    if (workingStyle == HaloWorkingStyle::Off)
        return hide();
    // Repeated calls leave a running indicator alone; begin() would reset m_since and send the
    // ring or band back to its start.
    if (m_activity != Activity::Working || m_indicator != workingStyle)
        begin(Activity::Working, kWorkingOpacity, workingStyle);
}

void HaloWindow::begin(Activity activity, double light, HaloWorkingStyle indicator)
{
    if (m_activity == Activity::Listening)
        m_light = {};     // the light rises anew when the wave goes
    m_activity = activity;
    m_since = now();
    m_level = 0;
    fade(m_light, light, 0.09);
    m_indicator = indicator;
    m_indicatorLight = {};
    fade(m_indicatorLight, 1, 0.2);
    move();
}

double HaloWindow::Fade::at(double now) const
{
    // A fade that was never begun has no length and counts as over, so it gives 0 and the division
    // is never by zero. A fade from 0 to 1 in 0.2 seconds is at 0.25 after 0.05.
    return isOver(now) ? to : from + (to - from) * (now - begun) / seconds;
}

bool HaloWindow::isStill() const
{
    return standsStill.value_or(platform::desktop::prefersStillness());
}

HaloFrame HaloWindow::frame() const
{
    const double time = now();
    // Without any time passed, the wave keeps its phase and the ring its angle; the fades still
    // run, as they go by `time`.
    const double passed = isStill() ? 0 : time - m_since;
    const double visibility = m_visibility.at(time);

    HaloFrame frame;
    frame.tint = m_tint;
    frame.opacity = visibility * m_light.at(time);
    frame.indicator = m_indicator;
    frame.indicatorOpacity = visibility * m_indicatorLight.at(time);
    frame.chipBottom = m_chipBottom;
    if (m_activity == Activity::Listening) {
        frame.wave = { isStill() ? 0.25 : m_level, 1.8 * passed };
        // Replaces the opacity set above: while listening, the light follows the level and not
        // m_light.
        frame.opacity = visibility * opacity(frame.wave->level);
    } else if (m_indicator == HaloWorkingStyle::Spinner) {
        frame.at = std::fmod(passed / kTurnDuration, 1);
    } else if (m_indicator == HaloWorkingStyle::Sweep && isStill()) {
        frame.at = 0.5;
        frame.indicatorOpacity *= 0.55;
    } else if (m_indicator == HaloWorkingStyle::Sweep) {
        frame.at = sweepAt(passed, m_width);
    }
    return frame;
}

// Draws what is now, and goes on drawing for as long as it changes by itself.
void HaloWindow::move()
{
    const int pictures = m_activity == Activity::Listening ? 30 : 60;
    // Made before draw(), which drops it again at once if nothing is going to move.
    m_timer = std::make_unique<platform::RepeatingTimer>(1.0 / pictures, [this] { draw(); });
    draw();
}

void HaloWindow::draw()
{
    const double time = now();
    const bool fades = !m_visibility.isOver(time) || !m_light.isOver(time) || !m_indicatorLight.isOver(time);
    // The window is hidden only after the fade-out has ended, so hide() itself leaves it on the
    // screen for a moment.
    if (!m_shown && !fades) {
        m_indicator = HaloWorkingStyle::Off;
        m_view->hide();
    }
    m_view->apply(frame());
    // Reading stands still once its fades are over. The wave and the indicators go on, unless
    // stillness is wished for.
    if (!fades && (!m_shown || m_activity == Activity::Reading || isStill()))
        m_timer = nullptr;
}

double HaloWindow::sweepAt(double seconds, double width)
{
    // Slow at both ends and fastest in the middle. For a width of 1260 one way takes a second: 0
    // at the start, 0.5 after half a second, 1 after one, and back at 0 after two.
    return (1 - std::cos(std::numbers::pi * seconds / sweepDuration(width))) / 2;
}

double HaloWindow::chipBottom(const QRectF& screen, const QRectF& visible)
{
    const double gap = visible.top() - screen.top();
    // Over a task bar 48 high the chip sits at 58. The limit of 80 keeps its upper edge at 106,
    // inside the window's height of 110.
    return gap > 0 ? std::min(gap + 10, 80.0) : HaloFrame::kChipBottom;
}

// Along the bottom of the main screen, above everything else there; false without any screen.
bool HaloWindow::place()
{
    const QScreen* screen = platform::mainScreen();
    if (!screen)
        return false;
    const QRect all = screen->geometry();
    const auto fromBottom = [&](const QRect& rect) {
        // The y of these rectangles is the distance from the bottom of the screen, as chipBottom()
        // expects.
        return QRectF(rect.x(), all.bottom() - rect.bottom(), rect.width(), rect.height());
    };
    layOut(fromBottom(all), fromBottom(screen->availableGeometry()));
    constexpr int kHeight = int(HaloFrame::kHeight);
    // QRect::bottom() is the last row inside, hence the 1: on a screen from 0 to 1079 the window
    // starts at 970.
    m_view->setGeometry(all.x(), all.bottom() + 1 - kHeight, all.width(), kHeight);
    m_view->raise();
    return true;
}

void HaloWindow::layOut(const QRectF& screen, const QRectF& visible)
{
    m_width = screen.width();
    m_chipBottom = chipBottom(screen, visible);
}
