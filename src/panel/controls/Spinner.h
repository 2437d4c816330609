#pragma once

#include <QBasicTimer>
#include <QWidget>

// A small wheel that turns while something works; hidden when it does not.
class Spinner : public QWidget {
public:
    explicit Spinner(QWidget* parent = nullptr);

    void setTurning(bool turning) { setVisible(turning); }

    QSize sizeHint() const override { return { 14, 14 }; }

protected:
    void showEvent(QShowEvent*) override;
    void hideEvent(QHideEvent*) override;
    void timerEvent(QTimerEvent*) override;
    void paintEvent(QPaintEvent*) override;

private:
    QBasicTimer m_timer;
    int m_step = 0;
};
