#pragma once

#include <algorithm>
#include <iterator>

#include <QString>

// The word without the spaces and punctuation around it.
inline QString bareWord(const QString& word)
{
    const auto isAround = [](QChar character) { return character.isSpace() || character.isPunct(); };
    const auto from = std::find_if_not(word.begin(), word.end(), isAround);
    const auto to = std::find_if_not(word.rbegin(), std::make_reverse_iterator(from), isAround).base();
    return QString(from, to - from);
}
