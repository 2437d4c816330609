#pragma once

#include <optional>

#include <QByteArray>
#include <QString>

#include "platform/tasks/SerialQueue.h"

namespace platform::espeak {

// espeak-ng holds one state for the whole process and crashes when two threads use it: all calls run here.
SerialQueue& queue();

// espeak-ng's own name of a listed voice.
std::optional<QByteArray> nativeName(const QString& identifier);

}
