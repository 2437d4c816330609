#pragma once

#include <array>

#include <QString>

// The speeds of reading that the user can choose.
inline constexpr std::array kSpeeds { 0.5, 0.6, 0.7, 0.8, 0.9, 1.0, 1.1, 1.2, 1.3, 1.4, 1.5, 1.6, 1.7, 1.8, 1.9, 2.0,
    2.25, 2.5, 2.75, 3.0, 3.5, 4.0 };

// "1x", "0.5x", "2.25x"
inline QString speedTitle(double speed)
{
    return QString::number(speed, 'g', 6) + 'x';
}
