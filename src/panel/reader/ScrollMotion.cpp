/*
 * Moves the scroll bar of an area towards a target in timer ticks, each covering a share of the
 * distance left. The scroll bar takes whole numbers, so m_value keeps the exact position between
 * ticks.
 */
#include "panel/reader/ScrollMotion.h"

#include <algorithm>
#include <cmath>

#include <QAbstractScrollArea>
#include <QScrollBar>

#include "platform/desktop/Desktop.h"

// In this time the distance left shrinks to a third.
static constexpr double kSeconds = 0.075;

ScrollMotion::ScrollMotion(QAbstractScrollArea& area)
    : m_area(area)
{
    m_timer.setTimerType(Qt::PreciseTimer);
    m_timer.setInterval(8);
    m_timer.callOnTimeout([this] { step(); });
}

int ScrollMotion::value() const
{
    return m_area.verticalScrollBar()->value();
}

void ScrollMotion::moveBy(double distance)
{
    moveTo(destination() + distance);
}

void ScrollMotion::moveTo(double target, bool smoothly)
{
    m_target = std::clamp(target, 0.0, double(m_area.verticalScrollBar()->maximum()));
    if (!smoothly || platform::desktop::prefersStillness()) {
        m_timer.stop();
        put(m_target);
        return;
    }
    // A running motion just gets the new target and goes on from where it is.
    if (m_timer.isActive())
        return;
    m_value = value();
    m_time.start();
    m_timer.start();
}

void ScrollMotion::shift(double growth)
{
    if (!m_timer.isActive())
        return put(value() + growth);
    // Target and position grow alike, so the distance left stays the same.
    m_target += growth;
    put(m_value + growth);
}

void ScrollMotion::put(double value)
{
    m_value = value;
    m_area.verticalScrollBar()->setValue(int(std::lround(value)));
}

void ScrollMotion::step()
{
    const double seconds = double(m_time.nsecsElapsed()) / 1e9;
    m_time.restart();
    // The share depends on the time passed, not on the number of ticks: after 75 ms, 300 left
    // become about 110.
    const double left = (m_target - m_value) * std::exp(-seconds / kSeconds);
    // The distance would never quite reach zero, so the last half unit is jumped.
    if (std::abs(left) > 0.5)
        return put(m_target - left);
    m_timer.stop();
    put(m_target);
}
