#pragma once

#include <vector>

#include <QString>

#include "foundation/text/TimedText.h"
#include "reading/language/Sentence.h"

namespace Splitter {

// The text cut into sentences without gaps; blank stretches before a sentence belong to none.
std::vector<Sentence> sentences(const QString& text);

// The same in two steps: where they lie, and the sentences at these places.
std::vector<TextRange> ranges(QStringView text);
std::vector<Sentence> sentences(const QString& text, const std::vector<TextRange>& ranges);

// How much speech a text stands for, in Latin letters.
double letters(const QString& text);

// Where a part of the sentence ends that begins at `start` and takes about that many letters: behind a clause, else
// between two words. What is little more than a part is one.
qsizetype partEnd(const QString& sentence, qsizetype start, double letters);

// Finds the speech engine's timed words in the sentence, in order. A number lights up the whole token it is written in
// ("$1,250"), also for further words that the engine says for it ("dollars").
std::vector<Word> locate(const std::vector<TimedText>& words, const Sentence& sentence);

}
