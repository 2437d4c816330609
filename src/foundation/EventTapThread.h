#pragma once

#include <QString>

// Posted on the main thread when the program may no longer see the keyboard and its taps are gone.
inline const QString kEventTapsDropped = QStringLiteral("QuorvaneEventTapsDropped");
