#pragma once

#include <optional>
#include <variant>
#include <vector>

#include <QByteArray>
#include <QStringList>

#include "platform/sound/helper/Wire.h"
#include "platform/tasks/SerialQueue.h"

// espeak-ng, which runs in the voice helper. A helper that dies or hangs is replaced at once.
namespace platform::espeak {

// The helper does one thing at a time: `listVoices` and `say` block, and run only here.
SerialQueue& queue();

struct Failure {
    QString reason;
};

struct Voice {
    QByteArray nativeName;
    QString name;
    QStringList languages;
};

[[nodiscard]] std::variant<std::vector<Voice>, Failure> listVoices();

struct Speech {
    int sampleRate = 0;
    std::vector<int16_t> samples;
    std::vector<wire::Word> words;
};

[[nodiscard]] std::variant<Speech, Failure> say(
    const QString& text, const QByteArray& nativeName, int wordsPerMinute, bool endsWithPause);

// espeak-ng's own name of a listed voice. Any thread but the queue's.
std::optional<QByteArray> nativeName(const QString& identifier);

}
