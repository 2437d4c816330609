#pragma once

#include <vector>

#include <QString>

#include "reading/language/Sentence.h"

// Collects the text of one session, which may come in chunks that are cut anywhere, and gives it out in whole sentences.
class ChunkAssembler {
public:
    // The sentences that are complete now, with offsets in the whole text. While more follows the last one is held back.
    std::vector<Sentence> append(const QString& chunk, bool more);

    const QString& full() const { return m_full; }
    qsizetype utf16Length() const { return m_full.size(); }
    qsizetype utf8Bytes() const { return m_utf8Bytes; }
    bool moreExpected() const { return m_moreExpected; }

private:
    std::vector<TextRange> bounded(const std::vector<TextRange>& sentences);

    QString m_full;
    qsizetype m_utf8Bytes = 0;
    bool m_moreExpected = false;
    qsizetype m_splitFrom = 0;     // what lies before it was given out
    qsizetype m_sentenceCount = 0;
};
