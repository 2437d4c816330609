#pragma once

#include <utility>
#include <vector>

#include <QByteArray>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonValue>

// Compact JSON whose objects keep the order of their keys, for files that people read and compare.
namespace JsonText {

inline QByteArray value(const QJsonValue& value)
{
    return QJsonDocument(QJsonArray { value }).toJson(QJsonDocument::Compact).chopped(1).sliced(1);
}

// Keys with values that are JSON already.
using Members = std::vector<std::pair<const char*, QByteArray>>;

inline QByteArray object(const Members& members)
{
    QByteArray text;
    for (const auto& [key, value] : members)
        text += (text.isEmpty() ? "" : ",") + ('"' + QByteArray(key)) + "\":" + value;
    return '{' + text + '}';
}

template <typename Values> QByteArray array(const Values& values)
{
    QByteArray text;
    for (const auto& value : values)
        text += (text.isEmpty() ? "" : ",") + value.toJson();
    return '[' + text + ']';
}

}
