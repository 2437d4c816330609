#pragma once

#include <functional>
#include <optional>

#include <QString>

#include "engine/EngineState.h"

// Follows the setup's log from its present end. Lines of the form "##P 40 Installing voices" say how far it has come.
class InstallLogTail {
public:
    using Clock = std::function<double()>;     // seconds

    explicit InstallLogTail(const QString& path, Clock clock = steadyClock());

    // Reads what is new; none before the first progress line.
    std::optional<InstallProgress> poll();

private:
    struct Sample {
        double time = 0;
        double fraction = 0;
    };

    static Clock steadyClock();
    void readNewLines();
    void take(const QString& line);
    std::optional<int> eta();

    const QString m_path;
    const Clock m_clock;
    qint64 m_offset = 0;
    std::optional<InstallProgress> m_current;
    std::optional<Sample> m_start;     // from where the speed is measured
    std::optional<double> m_smoothed;     // the seconds left as last estimated
};
