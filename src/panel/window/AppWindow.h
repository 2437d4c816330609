#pragma once

#include <functional>
#include <optional>

#include <QVariantAnimation>
#include <QWidget>

#include "foundation/Color.h"
#include "panel/look/Appearances.h"
#include "platform/tasks/Notifications.h"

class BarButton;

// A window with a title band of our own and no frame of the window manager's: the frame that is set is exactly the
// frame read back, and the whole window can be drawn without being shown.
// Frames have their origin at the bottom left of the screen, y grows upwards.
class AppWindow : public QWidget {
public:
    // Raw bits of `behavior()`.
    enum Behavior { OnAllDesktops = 1, IgnoresCycle = 64, BesideFullScreen = 256 };
    enum class Level { Normal = 0, Floating = 3 };

    static constexpr int kCornerRadius = 10;
    static constexpr int kTitleBand = 38;

    explicit AppWindow(QWidget* parent = nullptr);

    // Fills the window below the title band, or all of it when the band only floats above the content. The view
    // before it is hidden and stays the owner's.
    void setContentView(QWidget* content, bool underTitleBand = false);
    QWidget* contentView() const { return m_content; }

    // Frames count from the bottom of the main screen, widgets from its top: turns either rectangle into the other.
    static QRectF flipped(const QRectF& rect);

    QRectF frame() const;
    void setFrame(const QRectF& frame, bool animated = false);
    // Whether the window still moves to the frame that was set.
    bool isOnItsWay() const { return m_animation.state() == QAbstractAnimation::Running; }
    void center(const QSizeF& size);     // takes this size in the middle of its screen; a hidden one of the main screen
    void setResizable(bool resizable);
    void setTitleShown(bool shown);
    void hideCloseButton() { m_close->hide(); }

    void setLevel(Level level);
    Level level() const { return m_level; }
    void setBehavior(int bits);
    int behavior() const { return m_behavior; }

    void setInTaskBar(bool shown);

    // "light" or "dark" for this window alone; anything else follows the program.
    void setAppearance(const QString& setting) { Appearances::use(*this, setting); }

    void setBackground(const Color& color);
    const Color& background() const { return m_background; }

    void orderFront(bool takeKeyboard);
    void orderOut() { hide(); }
    void performClose() { close(); }     // as a click on the close button

    // The screen the window is on, else the main one, without bars. None without any screen.
    std::optional<QRectF> visibleScreen() const;

    static std::optional<QRectF> mainScreen();     // where the user works, without bars

    // The rectangle moved into the screen, and smaller only where it does not fit.
    static QRectF within(const QRectF& screen, const QRectF& frame);
    QRectF clamped(const QRectF& frame) const;     // into the visible one

    std::function<bool()> shouldClose;     // unset: it closes
    std::function<void()> onClosed;
    std::function<void(const QRectF&)> onFrame;     // moved or resized, by the user or by the program

protected:
    void paintEvent(QPaintEvent*) override;
    void resizeEvent(QResizeEvent*) override;
    void moveEvent(QMoveEvent*) override;
    void showEvent(QShowEvent*) override;
    void closeEvent(QCloseEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    bool event(QEvent* event) override;

private:
    void place(const QRect& wanted);
    void updateLeastSize();
    void placeChildren();
    void reportFrame();
    Qt::Edges edgesAt(const QPointF& point) const;
    void drag(const QPointF& pointer);
    void floatWhileWorkedIn();

    QWidget* m_close;
    QWidget* m_content = nullptr;
    std::optional<QPointF> m_pressed;
    bool m_underTitleBand = false;
    bool m_resizable = true;
    bool m_titleShown = true;
    bool m_rounded = false;
    Level m_level = Level::Normal;
    bool m_floatsForNow = false;     // stays above other windows for the moment, although its level is normal
    bool m_isCentered = false;     // goes to the middle of the main screen when it is shown again
    int m_behavior = 0;
    bool m_inTaskBar = true;
    Color m_background = SystemColor::kWindowBackground;
    QVariantAnimation m_animation;
    platform::Observation m_languageChange;
};
