/*
 * Follows the setup's log while it grows and makes a fraction, a label and a time left of its
 * progress lines. Each `poll` reads what was added since the one before and keeps the last
 * progress line. It begins at the log's size at construction, so that older content is passed
 * over.
 */
#include "engine/InstallLogTail.h"

#include <algorithm>
#include <chrono>
#include <cmath>

#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>

namespace {

constexpr double kMeasuredFrom = 0.02;     // the first steps say little about the speed of the others
constexpr double kEstimatedFrom = 0.03;
constexpr double kMeasuredSeconds = 12;

}

InstallLogTail::InstallLogTail(const QString& path, Clock clock)
    : m_path(path)
    , m_clock(std::move(clock))
    , m_offset(QFileInfo(path).size())
{
}

InstallLogTail::Clock InstallLogTail::steadyClock()
{
    // A steady clock, so that a change of the system time does not upset the estimate.
    return [] { return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count(); };
}

std::optional<InstallProgress> InstallLogTail::poll()
{
    readNewLines();
    // Without new lines the last progress is returned again, with the time left worked out anew.
    if (m_current)
        m_current->etaSeconds = eta();
    return m_current;
}

void InstallLogTail::readNewLines()
{
    QFile file(m_path);
    if (!file.open(QIODevice::ReadOnly) || !file.seek(m_offset))
        return;
    // A line that is still being written is read whole the next time.
    const QByteArray all = file.readAll();
    // Without a line break, `lastIndexOf` gives -1, so nothing is taken and the offset stays.
    const QByteArray lines = all.left(all.lastIndexOf('\n') + 1);
    m_offset += lines.size();
    for (const QByteArray& line : lines.split('\n'))
        take(QString::fromUtf8(line));
}

void InstallLogTail::take(const QString& line)
{
    static const QRegularExpression progress("^##P ([+-]?[0-9]+) (.*)$");
    const QRegularExpressionMatch match = progress.match(line);
    bool fits = false;
    const qlonglong percent = match.captured(1).toLongLong(&fits);
    // Covers lines that are no progress as well as numbers too large, since an empty capture does
    // not convert either.
    if (!fits)
        return;
    const double fraction = std::clamp(double(percent) / 100, 0.0, 1.0);
    // Set once: the speed is measured from this first sample on.
    if (!m_start && fraction >= kMeasuredFrom)
        m_start = Sample { m_clock(), fraction };
    m_current = InstallProgress { fraction, match.captured(2), std::nullopt };
}

std::optional<int> InstallLogTail::eta()
{
    const double fraction = m_current->fraction;
    if (fraction <= kEstimatedFrom || fraction >= 1 || !m_start)
        return std::nullopt;
    const double elapsed = m_clock() - m_start->time;
    const double done = fraction - m_start->fraction;
    // Also keeps the division below from a zero, when the fraction has not moved since the first
    // sample.
    if (elapsed <= kMeasuredSeconds || done <= 0)
        return std::nullopt;
    // From 0.1 to 0.4 in 60 s leaves 0.6 * 60 / 0.3 = 120 s. After a smoothed 150 s, the next line
    // gives 0.3 * 120 + 0.7 * 150 = 141 s.
    const double left = (1 - fraction) * elapsed / done;
    m_smoothed = m_smoothed ? 0.3 * left + 0.7 * *m_smoothed : left;
    return int(std::lround(*m_smoothed));
}
