#pragma once

#include <vector>

#include <QString>

// A word of a take that is still being spoken.
struct LiveWord {
    QString text;     // with the white space before it
    double start = 0;     // seconds from the take's first sample

    bool operator==(const LiveWord&) const = default;

    // The words of a text, spread evenly over the time in which it was said. Each kana and ideograph begins one.
    static std::vector<LiveWord> words(const QString& text, double start, double duration);
};
