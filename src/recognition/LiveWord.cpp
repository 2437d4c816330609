/*
 * Times each word by the share of characters before it: of 4 characters over 2 s, the third starts
 * 1 s in.
 */
#include "recognition/LiveWord.h"

#include "platform/text/Unicode.h"
#include "recognition/Scripts.h"

std::vector<LiveWord> LiveWord::words(const QString& text, double start, double duration)
{
    const QStringList characters = platform::unicode::characters(text);
    std::vector<LiveWord> words;
    for (qsizetype at = 0; at < characters.size(); ++at) {
        const QChar first = characters[at].front();
        // The first character must begin a word, or `words.back()` below would have none.
        if (at == 0 || isCjk(first) || (first.isSpace() && !characters[at - 1].front().isSpace()))
            words.push_back({ {}, start + duration * double(at) / double(characters.size()) });
        words.back().text += characters[at];
    }
    return words;
}
