#pragma once

#include <vector>

#include <QString>

#include "foundation/settings/Prefs.h"
#include "foundation/text/TextRange.h"

// How a voice says a term that it would mispronounce as written.
struct Respelling {
    QString term;
    QString say;

    bool operator==(const Respelling&) const = default;
};

// A text as written and as handed to a system voice, with the way back from spoken to written positions.
class SpokenText {
public:
    // One replaced occurrence; ascending, never overlapping.
    struct Swap {
        TextRange written;
        TextRange spoken;

        bool operator==(const Swap&) const = default;
    };

    SpokenText(const QString& written, const std::vector<Respelling>& respellings);

    const QString& written() const { return m_written; }
    const QString& spoken() const { return m_spoken; }
    const std::vector<Swap>& swaps() const { return m_swaps; }

    // A range that begins inside a respelling widens to the written term.
    TextRange writtenRange(const TextRange& spoken) const;

    static std::vector<Respelling> longestFirst(std::vector<Respelling> respellings);

    // What applies to a language: the user's entries for it, then those for all, then the built-in ones.
    static std::vector<Respelling> respellings(const QString& language, const std::vector<VocabEntry>& vocabulary);

private:
    QString m_written;
    QString m_spoken;
    std::vector<Swap> m_swaps;
};
