#pragma once

#include <QString>

namespace KoreanNumbers {

// Writes spoken dates and times with digits. Its own results stay as they are.
QString apply(const QString& text);

}
