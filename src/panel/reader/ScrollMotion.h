#pragma once

#include <QElapsedTimer>
#include <QTimer>

class QAbstractScrollArea;

// Scrolls up and down smoothly: fast at first, then ever slower. A new wish on the way bends the movement.
class ScrollMotion {
public:
    explicit ScrollMotion(QAbstractScrollArea& area);

    void moveBy(double distance);
    void moveTo(double target, bool smoothly = true);
    void stop() { m_timer.stop(); }

    // Where it will come to rest.
    double destination() const { return m_timer.isActive() ? m_target : value(); }

    // What is scrolled grew by that much above the visible part.
    void shift(double growth);

private:
    void step();
    void put(double value);
    int value() const;

    QAbstractScrollArea& m_area;
    QTimer m_timer;
    QElapsedTimer m_time;
    double m_value = 0;
    double m_target = 0;
};
