#pragma once

#include <QImage>
#include <QWidget>

#include "connect_ui/pill/ConnectPillView.h"

// The window around the pill. The window manager does not handle it: so it is on every desktop, above full-screen
// windows and in no list of windows, and a click on it leaves the keyboard where it is.
class ConnectPillPanel : public QWidget {
public:
    ConnectPillPanel();

    ConnectPillView* const pillView;

    void fitToView();

    // In the coordinates of screens that count from the bottom left.
    QRectF frame() const;
    void setOrigin(const QPointF& origin);

    // The pill with its shadow on a plain ground, at two pixels a point.
    static constexpr int kSnapshotMargin = 28;
    static QImage snapshot(const ConnectPillModel& model, bool dark);

protected:
    void showEvent(QShowEvent*) override { shape(); }
    void resizeEvent(QResizeEvent*) override;

private:
    void shape();
};
