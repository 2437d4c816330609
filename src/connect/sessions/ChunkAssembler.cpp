#include "connect/sessions/ChunkAssembler.h"

#include <algorithm>

#include "reading/language/Splitter.h"

namespace {

// A chunk without any of them is not worth splitting.
constexpr QStringView kEnders = u"\n.!?\uFF01\uFF1F\u3002\uFF61\u0964\u0965\uFF0E";

// A last sentence longer than this is mostly white space or marks. It is given out although more text follows: held
// back, it would be split again with every chunk.
constexpr qsizetype kLongestHeld = 4096;

// Each sentence costs far more memory than its letters. Past more of them than any book has, tiny ones are joined.
constexpr qsizetype kManySentences = 200'000;
constexpr qsizetype kTinySentence = 64;

}

std::vector<Sentence> ChunkAssembler::append(const QString& chunk, bool more)
{
    m_full += chunk;
    m_utf8Bytes += chunk.toUtf8().size();
    m_moreExpected = more;
    if (more && std::ranges::none_of(chunk, [](QChar unit) { return kEnders.contains(unit); }))
        return {};

    std::vector<TextRange> ranges = Splitter::ranges(QStringView(m_full).sliced(m_splitFrom));
    for (TextRange& range : ranges)
        range.at += m_splitFrom;
    m_splitFrom = m_full.size();
    if (more && !ranges.empty() && m_full.size() - ranges.back().at <= kLongestHeld) {
        m_splitFrom = ranges.back().at;
        ranges.pop_back();
    }
    return Splitter::sentences(m_full, bounded(ranges));
}

std::vector<TextRange> ChunkAssembler::bounded(const std::vector<TextRange>& sentences)
{
    std::vector<TextRange> kept;
    for (const TextRange& sentence : sentences) {
        if (++m_sentenceCount > kManySentences && !kept.empty() && kept.back().length < kTinySentence)
            kept.back().length = sentence.end() - kept.back().at;
        else
            kept.push_back(sentence);
    }
    return kept;
}
