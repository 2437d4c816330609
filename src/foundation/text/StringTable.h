#pragma once

#include <QByteArray>
#include <QHash>
#include <QString>

// Reads a table of texts: lines like "key" = "value"; with comments between them. Empty when it holds anything else.
QHash<QString, QString> parseStringTable(const QByteArray& utf8);
