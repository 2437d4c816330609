#pragma once

#include <QByteArray>
#include <QHash>
#include <QString>

// Reads a table of texts: lines of the form "key" = "value"; with comments between them. Empty when any of it is not.
QHash<QString, QString> parseStringTable(const QByteArray& utf8);
