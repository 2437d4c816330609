/*
 * Overloads that turn a value into one line of text for the detail of a failed check. Texts stand
 * in quotes, so an empty one or a stray blank can be seen, and lists stand in brackets.
 */
#pragma once

#include <optional>
#include <vector>

#include <QRectF>
#include <QStringList>

// How failure details write lists and missing values.
namespace UnitTests {

inline QString described(const QStringList& texts)
{
    QStringList quoted;
    for (const QString& text : texts)
        quoted += "\"" + text + "\"";
    return "[" + quoted.join(", ") + "]";
}

inline QString described(const std::vector<QString>& texts)
{
    return described(QStringList(texts.begin(), texts.end()));
}

inline QString described(const std::optional<QString>& text)
{
    return text ? "Optional(\"" + *text + "\")" : "nil";
}

// A missing entry keeps its place: "a" followed by nothing gives [Optional("a"), nil].
inline QString described(const std::vector<std::optional<QString>>& texts)
{
    QStringList optionals;
    for (const auto& text : texts)
        optionals += described(text);
    return "[" + optionals.join(", ") + "]";
}

inline QString described(const QRectF& frame)
{
    return QString("(%1, %2, %3, %4)").arg(frame.x()).arg(frame.y()).arg(frame.width()).arg(frame.height());
}

}
