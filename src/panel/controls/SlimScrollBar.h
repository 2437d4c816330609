#pragma once

#include <QScrollBar>

// A thin scroller without arrows; a press beside the thumb takes it there.
class SlimScrollBar : public QScrollBar {
public:
    explicit SlimScrollBar(Qt::Orientation orientation = Qt::Vertical, QWidget* parent = nullptr);

    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent*) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent*) override;
    void enterEvent(QEnterEvent*) override { update(); }
    void leaveEvent(QEvent*) override { update(); }

private:
    QRectF thumb() const;
    double along(const QPointF& point) const;

    double m_grip = 0;     // where on the thumb it is held
};
