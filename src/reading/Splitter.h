#pragma once

#include <vector>

#include <QString>

#include "foundation/TimedText.h"
#include "reading/Sentence.h"

namespace Splitter {

// The text cut into sentences without gaps; blank stretches before a sentence belong to none.
std::vector<Sentence> sentences(const QString& text);

// The same in two steps: where they lie, and the sentences at these places.
std::vector<TextRange> ranges(QStringView text);
std::vector<Sentence> sentences(const QString& text, const std::vector<TextRange>& ranges);

// Finds the speech engine's timed words in the sentence, in order. A number lights up the whole token it is written in
// ("$1,250"), also for further words that the engine says for it ("dollars").
std::vector<Word> locate(const std::vector<TimedText>& words, const Sentence& sentence);

}
