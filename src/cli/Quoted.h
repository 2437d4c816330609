#pragma once

#include <QString>

// The text between double quotation marks, with all that would not show written as an escape.
QString quoted(const QString& text);
