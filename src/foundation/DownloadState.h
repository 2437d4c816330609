#pragma once

#include <algorithm>
#include <optional>

#include <QString>

// How it stands with something that the program downloads. Every place that tells the user asks for this, so that no two of
// them contradict each other.
struct DownloadState {
    enum class Kind { There, Coming, Missing };

    Kind kind = Kind::There;
    double fraction = 1;     // how much of it is there, from 0 to 1
    std::optional<QString> problem;     // why it is missing, for the user; none before it was tried

    static DownloadState coming(double fraction) { return { Kind::Coming, std::min(fraction, 1.0), {} }; }
    static DownloadState missing(const std::optional<QString>& problem) { return { Kind::Missing, 0, problem }; }

    bool isThere() const { return kind == Kind::There; }
    bool isComing() const { return kind == Kind::Coming; }
    int percent() const { return int(100 * fraction); }

    bool operator==(const DownloadState&) const = default;
};
