#pragma once

#include <QString>

// A word of a take that is still being spoken.
struct LiveWord {
    QString text;     // with the white space before it
    double start = 0;     // seconds from the take's first sample
};
