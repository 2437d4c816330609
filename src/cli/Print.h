#pragma once

#include <cstdio>

#include <QString>

// One line on standard output.
inline void print(const QString& line)
{
    std::puts(qUtf8Printable(line));
}
