#pragma once

#include <QString>

// A word as it was spoken or heard, with its time in the sound in seconds.
struct TimedText {
    QString text;
    double start = 0;
    double end = 0;

    bool operator==(const TimedText&) const = default;
};
