#pragma once

#include <QLocale>
#include <QString>

// The shortest text that reads back as the same number, always with a fraction: "1.0", "1.25".
inline QString decimal(double number)
{
    const QString text = QString::number(number, 'g', QLocale::FloatingPointShortest);
    return text.contains('.') || text.contains('e') ? text : text + ".0";
}

inline QString truth(bool value)
{
    return value ? "true" : "false";
}
