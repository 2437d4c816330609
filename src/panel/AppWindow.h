#pragma once

#include <functional>
#include <optional>

#include <QWidget>

#include "foundation/Color.h"
#include "panel/Appearances.h"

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

    // Fills the window below the title band, or all of it when the band only floats above the content.
    void setContent(QWidget* content, bool underTitleBand = false);
    QWidget* content() const { return m_content; }

    QRectF frame() const;
    void setFrame(const QRectF& frame, bool animated = false);
    void setResizable(bool resizable);
    bool isResizable() const { return m_resizable; }
    void setTitleShown(bool shown);

    void setLevel(Level level);
    Level level() const { return m_level; }
    void setBehavior(int bits);
    int behavior() const { return m_behavior; }

    // "light" or "dark" for this window alone; anything else follows the program.
    void setAppearance(const QString& setting);
    std::optional<Appearance> appearance() const { return m_appearance; }

    // What the background is painted with; the window's colour of the system at first.
    void setBackground(const Color& color);
    const Color& background() const { return m_background; }

    void orderFront(bool takeKeyboard);
    void orderOut() { hide(); }
    void performClose();                // as a click on the close button

    // The screen the window is on, else the main one, without bars. None without any screen.
    std::optional<QRectF> visibleScreen() const;

    std::function<bool()> shouldClose;              // unset: it closes
    std::function<void()> onClosed;
    std::function<void(const QRectF&)> onFrame;     // moved or resized, by the user or by the program

protected:
    void paintEvent(QPaintEvent*) override;
    void resizeEvent(QResizeEvent*) override;
    void moveEvent(QMoveEvent*) override;
    void closeEvent(QCloseEvent*) override;
    void changeEvent(QEvent*) override;
    void mousePressEvent(QMouseEvent*) override;
    void mouseMoveEvent(QMouseEvent*) override;
    void mouseDoubleClickEvent(QMouseEvent*) override;

private:
    class CloseButton;

    void placeContent();
    Qt::Edges edgesAt(const QPoint& point) const;

    CloseButton* m_close;
    QWidget* m_content = nullptr;
    bool m_underTitleBand = false;
    bool m_resizable = true;
    bool m_titleShown = true;
    Level m_level = Level::Normal;
    int m_behavior = 0;
    std::optional<Appearance> m_appearance;
    Color m_background = SystemColor::kWindowBackground;
};
