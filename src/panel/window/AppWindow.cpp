/*
 * Runs a frameless, self-drawn window whose frames count upwards for callers and downwards for Qt.
 * setFrame() and center() turn a frame into widget coordinates and give it to place(), at once or
 * in the steps of m_animation; Qt's move and resize events, or place() itself while hidden, then
 * report it through onFrame. A left press is remembered until the pointer has moved far enough,
 * and the window manager then resizes or moves the window. Level, desktops and task bar are kept
 * in members too, and showEvent() applies them again.
 */
#include "panel/window/AppWindow.h"

#include <algorithm>
#include <utility>

#include <QAbstractButton>
#include <QApplication>
#include <QCloseEvent>
#include <QGuiApplication>
#include <QMouseEvent>
#include <QPainter>
#include <QScreen>
#include <QWindow>

#include "foundation/Tell.h"
#include "foundation/text/L10n.h"
#include "panel/look/Fonts.h"
#include "platform/desktop/Desktop.h"
#include "platform/desktop/OtherWindows.h"

namespace {

constexpr int kGrip = 6;     // how near an edge the pointer takes hold of it
constexpr int kDragStart = 3;     // how far a press moves before it drags the window
constexpr int kCloseSide = 22;
constexpr int kCloseInset = 9;
constexpr Color kEdge = Color::pair(Color::white(0, 0.16), Color::white(1, 0.2));
constexpr Color kCloseInk = Color::pair(Color::white(0, 0.5), Color::white(1, 0.55));
constexpr Color kCloseFill = Color::pair(Color::white(0, 0.08), Color::white(1, 0.12));

class CloseButton : public QAbstractButton {
public:
    explicit CloseButton(QWidget* parent)
        : QAbstractButton(parent)
    {
        setFixedSize(kCloseSide, kCloseSide);
        setFocusPolicy(Qt::NoFocus);
        setAttribute(Qt::WA_Hover);
    }

protected:
    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        if (underMouse()) {
            painter.setPen(Qt::NoPen);
            painter.setBrush(resolved(kCloseFill, this));
            painter.drawEllipse(rect());
        }
        painter.setPen(
            QPen(resolved(underMouse() ? SystemColor::kLabel : kCloseInk, this), 1.5, Qt::SolidLine, Qt::RoundCap));
        const QRectF cross = QRectF(rect()).adjusted(7, 7, -7, -7);
        painter.drawLine(cross.topLeft(), cross.bottomRight());
        painter.drawLine(cross.topRight(), cross.bottomLeft());
    }
};

}

AppWindow::AppWindow(QWidget* parent)
    : QWidget(parent, Qt::Window | Qt::FramelessWindowHint)
    , m_close(new CloseButton(this))
{
    setAttribute(Qt::WA_TranslucentBackground);
    // Without tracking, moves come only while a button is held, and the cursor could not change at
    // the edges.
    setMouseTracking(true);
    QObject::connect(static_cast<CloseButton*>(m_close), &QAbstractButton::clicked, this, &AppWindow::performClose);
    m_close->setAccessibleName(L("Close"));
    m_languageChange = platform::observe(L10n::kLanguageChanged, [this] { m_close->setAccessibleName(L("Close")); });

    // The signal is the program's, so it also comes when the focus goes to a dialog or leaves the
    // program altogether.
    QObject::connect(qApp, &QGuiApplication::focusWindowChanged, this, &AppWindow::floatWhileWorkedIn);

    m_animation.setDuration(200);
    m_animation.setEasingCurve(QEasingCurve::OutCubic);
    QObject::connect(&m_animation, &QVariantAnimation::valueChanged, this,
        [this](const QVariant& geometry) { place(geometry.toRect()); });
    QObject::connect(&m_animation, &QVariantAnimation::finished, this, &AppWindow::updateLeastSize);
}

void AppWindow::setContentView(QWidget* content, bool underTitleBand)
{
    if (m_content && m_content != content)
        m_content->hide();
    m_content = content;
    m_underTitleBand = underTitleBand;
    content->setParent(this);
    content->setMouseTracking(true);     // the edges under it can be taken hold of
    // Qt hides a widget when it gets a new parent, so it is shown after setParent(). It also lands
    // above its siblings, hence the raise of the close button.
    content->show();
    m_close->raise();
    placeChildren();
}

void AppWindow::placeChildren()
{
    m_close->move(width() - kCloseSide - kCloseInset, kCloseInset);
    if (m_content)
        m_content->setGeometry(rect().adjusted(0, m_underTitleBand ? 0 : kTitleBand, 0, 0));
}

QRectF AppWindow::flipped(const QRectF& rect)
{
    const QScreen* main = QGuiApplication::primaryScreen();
    const double height = main ? main->geometry().height() : 0;
    // Its own inverse: on a main screen 1000 high, y 100 with height 300 becomes 1000 - 100 - 300
    // = 600, and 600 becomes 100 again.
    return { rect.x(), height - rect.y() - rect.height(), rect.width(), rect.height() };
}

QRectF AppWindow::frame() const
{
    // During an animation this is the frame it ends at, so callers who compute from frame() build
    // on the goal, and onFrame gets the goal at every step.
    return flipped(isOnItsWay() ? m_animation.endValue().toRect() : geometry());
}

void AppWindow::setFrame(const QRectF& frame, bool animated)
{
    // Stopped first, or its next step would overwrite the new frame; from here frame() reads the
    // real geometry.
    m_animation.stop();
    m_isCentered = false;
    const QRect wanted = flipped(frame).toRect();
    if (!animated || !isVisible() || platform::desktop::prefersStillness())
        return place(wanted);
    m_animation.setStartValue(geometry());
    m_animation.setEndValue(wanted);
    m_animation.start();
}

void AppWindow::center(const QSizeF& size)
{
    QRectF frame(QPointF(), size);
    const QRectF screen = (isVisible() ? visibleScreen() : mainScreen()).value_or(frame);
    frame.moveCenter(screen.center());
    // The corner is made whole before it is set: a width of 361 around 720 starts at 539.5 and
    // goes to 540.
    setFrame(within(screen, QRectF(frame.topLeft().toPoint(), size)));
    // After setFrame(), which clears the flag.
    m_isCentered = true;
}

void AppWindow::place(const QRect& wanted)
{
    // An unchanged frame is not reported, so setting the same frame from within onFrame ends here.
    if (wanted == geometry())
        return;
    setGeometry(wanted);
    if (isVisible())
        return;
    placeChildren();     // a hidden widget hears of its new size only when it is shown
    reportFrame();
}

void AppWindow::reportFrame()
{
    tell(onFrame, frame());
}

void AppWindow::setResizable(bool resizable)
{
    m_resizable = resizable;
    platform::desktop::letUserResize(*this, resizable);
    updateLeastSize();
}

// The user cannot make the window smaller than its content.
void AppWindow::updateLeastSize()
{
    // A least size above one of the steps would hold the animation up; its finished signal calls
    // this again.
    if (isOnItsWay())
        return;
    const QSize band(0, m_underTitleBand ? 0 : kTitleBand);
    // A hint of 300 by 200 under the band gives 300 by 238; a window that cannot be resized has
    // its least size lifted.
    setMinimumSize(m_resizable && m_content ? m_content->minimumSizeHint() + band : QSize(0, 0));
}

bool AppWindow::event(QEvent* event)
{
    // The window has no layout of its own, so Qt sends it this event when the size hint of the
    // content changes.
    if (event->type() == QEvent::LayoutRequest)
        updateLeastSize();
    return QWidget::event(event);
}

void AppWindow::setTitleShown(bool shown)
{
    m_titleShown = shown;
    update();
}

void AppWindow::setBackground(const Color& color)
{
    m_background = color;
    update();
}

void AppWindow::setLevel(Level level)
{
    if (std::exchange(m_level, level) == level)
        return;
    m_floatsForNow = false;
    platform::desktop::keepAbove(*this, level == Level::Floating);
}

// The window that the user works in, in a dialog of it too, must not lie under a floating one of our own.
void AppWindow::floatWhileWorkedIn()
{
    const QWindow* worked = QGuiApplication::focusWindow();
    if (m_level == Level::Floating || !isVisible() || !windowHandle())
        return;
    const auto floats = [](const QWidget* widget) {
        const auto* window = dynamic_cast<const AppWindow*>(widget);
        return window && window->isVisible() && window->level() == Level::Floating;
    };
    // isAncestorOf() counts transient children, so a dialog of this window is found too.
    const bool isWorkedIn = worked && (worked == windowHandle() || windowHandle()->isAncestorOf(worked));
    const bool isCovered = isWorkedIn && std::ranges::any_of(QApplication::topLevelWidgets(), floats);
    // The window manager hears of changes only; once the focus goes elsewhere isCovered is false
    // and the window comes down again.
    if (std::exchange(m_floatsForNow, isCovered) != isCovered)
        platform::desktop::keepAbove(*this, isCovered);
    // Not when a dialog has the focus: raising would put this window over it.
    if (isCovered && worked == windowHandle())
        raise();
}

void AppWindow::setBehavior(int bits)
{
    const int before = std::exchange(m_behavior, bits);
    // Of the bits only OnAllDesktops reaches the desktop: from 257 to 256 the difference is 1 and
    // it is told, from 256 to 0 it is not.
    if ((before ^ bits) & OnAllDesktops)
        platform::desktop::showOnAllDesktops(*this, bits & OnAllDesktops);
}

void AppWindow::setInTaskBar(bool shown)
{
    m_inTaskBar = shown;
    platform::desktop::showInTaskBar(*this, shown);
}

void AppWindow::orderFront(bool takeKeyboard)
{
    // The user may have gone to another screen since center(); a frame set by setFrame() has
    // cleared the flag and stays put.
    if (m_isCentered && !isVisible() && visibleScreen() != mainScreen())
        center(frame().size());
    platform::desktop::bringForward(*this, takeKeyboard);
}

std::optional<QRectF> AppWindow::visibleScreen() const
{
    const QScreen* screen = QGuiApplication::screenAt(geometry().center());
    return screen ? flipped(screen->availableGeometry()) : mainScreen();
}

std::optional<QRectF> AppWindow::mainScreen()
{
    const QScreen* screen = platform::mainScreen();
    return screen ? std::optional(flipped(screen->availableGeometry())) : std::nullopt;
}

QRectF AppWindow::within(const QRectF& screen, const QRectF& frame)
{
    // Cut to the screen first: std::clamp needs its lower bound not above the upper. On a screen
    // from 0 to 1000, x 900 with width 300 becomes 700, and a width of 1200 becomes 1000 at x 0.
    const QSizeF size = frame.size().boundedTo(screen.size());
    return { std::clamp(frame.x(), screen.left(), screen.right() - size.width()),
        std::clamp(frame.y(), screen.top(), screen.bottom() - size.height()), size.width(), size.height() };
}

QRectF AppWindow::clamped(const QRectF& frame) const
{
    const std::optional<QRectF> screen = visibleScreen();
    return screen ? within(*screen, frame) : frame;
}

void AppWindow::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    const double radius = m_rounded ? kCornerRadius : 0;
    painter.setRenderHint(QPainter::Antialiasing, m_rounded);
    painter.setPen(Qt::NoPen);
    painter.setBrush(resolved(m_background, this));
    painter.drawRoundedRect(rect(), radius, radius);
    painter.setPen(QPen(resolved(kEdge, this), 1));
    painter.setBrush(Qt::NoBrush);
    // Half a pixel inwards, so that the line of width 1 fills whole pixels and is not cut at the
    // border.
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), radius, radius);
    if (!m_titleShown)
        return;
    painter.setPen(resolved(SystemColor::kLabel, this));
    painter.setFont(Fonts::system(13, TextFont::Weight::Semibold));
    painter.drawText(QRect(0, 0, width(), kTitleBand), Qt::AlignCenter, windowTitle());
}

void AppWindow::resizeEvent(QResizeEvent*)
{
    placeChildren();
    reportFrame();
}

void AppWindow::moveEvent(QMoveEvent*)
{
    reportFrame();
}

void AppWindow::showEvent(QShowEvent*)
{
    m_rounded = platform::desktop::hasCompositor();     // else the corners would be black
    m_floatsForNow = false;
    platform::desktop::keepOutOfTiles(*this);
    platform::desktop::letUserResize(*this, m_resizable);
    platform::desktop::keepAbove(*this, m_level == Level::Floating);
    platform::desktop::showOnAllDesktops(*this, m_behavior & OnAllDesktops);
    platform::desktop::showInTaskBar(*this, m_inTaskBar);
    updateLeastSize();
}

void AppWindow::closeEvent(QCloseEvent* event)
{
    if (shouldClose && !shouldClose())
        return event->ignore();
    event->accept();
    tell(onClosed);
}

Qt::Edges AppWindow::edgesAt(const QPointF& point) const
{
    Qt::Edges edges;
    // No edges make drag() move the window wherever it was pressed.
    if (!m_resizable)
        return edges;
    edges.setFlag(Qt::LeftEdge, point.x() < kGrip);
    // In a width of 400 the left grip is x below 6 and the right one x from 394; a corner sets two
    // flags.
    edges.setFlag(Qt::RightEdge, point.x() >= width() - kGrip);
    edges.setFlag(Qt::TopEdge, point.y() < kGrip);
    edges.setFlag(Qt::BottomEdge, point.y() >= height() - kGrip);
    return edges;
}

void AppWindow::mousePressEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton)
        m_pressed = event->position();
}

void AppWindow::mouseReleaseEvent(QMouseEvent*)
{
    m_pressed.reset();
}

// A quick click must not begin it: the window manager would hear of the drag after its end, and go on with it.
void AppWindow::drag(const QPointF& pointer)
{
    if (!m_pressed || !windowHandle() || (pointer - *m_pressed).manhattanLength() < kDragStart)
        return;
    // The edges count where the press was, not where the pointer is now. Clearing m_pressed makes
    // one press begin one drag, even if no release arrives because the window manager has taken
    // the pointer.
    if (const Qt::Edges edges = edgesAt(*std::exchange(m_pressed, std::nullopt)))
        windowHandle()->startSystemResize(edges);
    else
        windowHandle()->startSystemMove();
}

void AppWindow::mouseMoveEvent(QMouseEvent* event)
{
    if (event->buttons())
        return drag(event->position());
    const Qt::Edges edges = edgesAt(event->position());
    const bool across = edges & (Qt::LeftEdge | Qt::RightEdge);
    const bool along = edges & (Qt::TopEdge | Qt::BottomEdge);
    // The corners on the line from top left to bottom right; the other two get the opposite
    // diagonal.
    const bool falling = edges == (Qt::LeftEdge | Qt::TopEdge) || edges == (Qt::RightEdge | Qt::BottomEdge);
    setCursor(across && along ? (falling ? Qt::SizeFDiagCursor : Qt::SizeBDiagCursor)
            : across          ? Qt::SizeHorCursor
            : along           ? Qt::SizeVerCursor
                              : Qt::ArrowCursor);
}
