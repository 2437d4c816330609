#pragma once

#include <optional>
#include <vector>

#include <QString>

#include "foundation/text/TextRange.h"

// A word of the text with its time in its sentence's audio, in seconds.
struct Word {
    TextRange range;     // in the whole text
    double start = 0;
    double end = 0;

    bool operator==(const Word&) const = default;
};

// The unit that is rendered, played, skipped to and washed. Its text is the raw slice of the whole text up to the next
// sentence, with trailing spaces and line breaks.
struct Sentence {
    QString text;
    qsizetype offset = 0;     // of the slice in the whole text

    std::optional<QString> audioPath {};
    std::vector<Word> words {};
    double duration = 0;     // of the audio, in seconds
    qsizetype rest = 0;     // so much text at its end is still to be rendered; the audio holds what stands before
    bool failed = false;     // rendering gave no audio

    TextRange range() const { return { offset, text.size() }; }
    bool isDone() const { return failed || (audioPath && rest == 0); }

    // Back to unrendered.
    void reset() { *this = { text, offset }; }
};
