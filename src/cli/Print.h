#pragma once

#include <cstdio>

#include <QString>

// One line on standard output.
inline void print(const QString& line)
{
    std::puts(qUtf8Printable(line));
}

inline constexpr int kUsage = 2;     // the exit status when the arguments are wrong

// One line on standard error, for a mode that ends with that status.
inline int complain(const QString& line, int status)
{
    std::fputs(qUtf8Printable(line + "\n"), stderr);
    return status;
}
