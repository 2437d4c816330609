#include "connect/sessions/ChunkAssembler.h"

#include <algorithm>

#include "reading/Splitter.h"

namespace {

// A chunk without any of them is not worth splitting.
constexpr QStringView kEnders = u"\n.!?\uFF01\uFF1F\u3002\uFF61\u0964\u0965\uFF0E";

// Only a tail of white space or marks makes a sentence this long. Held back, it would be split anew with every chunk.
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

    std::vector<Sentence> sentences = Splitter::sentences(m_full.sliced(m_splitFrom));
    for (Sentence& sentence : sentences)
        sentence.offset += m_splitFrom;
    m_splitFrom = m_full.size();
    if (more && !sentences.empty() && m_full.size() - sentences.back().offset <= kLongestHeld) {
        m_splitFrom = sentences.back().offset;
        sentences.pop_back();
    }
    return bounded(std::move(sentences));
}

std::vector<Sentence> ChunkAssembler::bounded(std::vector<Sentence> sentences)
{
    std::vector<Sentence> kept;
    for (Sentence& sentence : sentences) {
        if (++m_sentenceCount > kManySentences && !kept.empty() && kept.back().text.size() < kTinySentence)
            kept.back().text = m_full.sliced(kept.back().offset, sentence.range().end() - kept.back().offset);
        else
            kept.push_back(std::move(sentence));
    }
    return kept;
}
