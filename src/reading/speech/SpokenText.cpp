/*
 * Turns a written text into the one a system voice is given and leads positions in it back to the
 * written one. `respellings` gathers the rules for a language, the constructor replaces what
 * `occurrences` finds and notes a swap for each, and `writtenRange` walks those swaps. Both the
 * copying and the walk rely on the swaps ascending without overlap.
 */
#include "reading/speech/SpokenText.h"

#include <algorithm>

#include "foundation/voices/VoiceModel.h"
#include "platform/text/Unicode.h"
#include "reading/speech/BrandSay.h"

using platform::unicode::isAsciiLetterOrDigit;
using platform::unicode::Regex;

namespace {

// The term as a word of its own: no part of a longer word, an address, a path or a domain.
Regex wholeWord(const QString& term)
{
    // An edge is checked only where the term itself has a letter or digit there. So "AI" is not
    // found in "MAIL", "x.ai" or "ai.com", but is found before the full stop of a sentence, as a
    // dot counts only with a letter behind it.
    const QString before = isAsciiLetterOrDigit(term.front()) ? "(?<![A-Za-z0-9@/.])" : "";
    const QString after = isAsciiLetterOrDigit(term.back()) ? R"((?![A-Za-z0-9])(?!\.[A-Za-z]))" : "";
    return Regex(before + platform::unicode::escaped(term) + after, Regex::CaseInsensitive);
}

struct Occurrence {
    TextRange written;
    QString say;
};

std::vector<Occurrence> occurrences(const QString& text, const std::vector<Respelling>& respellings)
{
    std::vector<Occurrence> taken;
    // Longer terms claim their place first: with "New York" taken, a rule for "York" no longer
    // applies inside it.
    for (const auto& [term, say] : SpokenText::longestFirst(respellings)) {
        if (term.isEmpty() || say.isEmpty())
            continue;
        for (const Regex::Match& match : wholeWord(term).all(text)) {
            const TextRange found { match[0].at, match[0].length };
            if (std::none_of(taken.begin(), taken.end(),
                    [&](const Occurrence& other) { return !other.written.intersection(found).isEmpty(); }))
                taken.push_back({ found, say });
        }
    }
    // They were found term by term, but the constructor copies the text between them from front to
    // back.
    std::sort(taken.begin(), taken.end(),
        [](const Occurrence& one, const Occurrence& other) { return one.written.at < other.written.at; });
    return taken;
}

}

SpokenText::SpokenText(const QString& written, const std::vector<Respelling>& respellings)
    : m_written(written)
{
    qsizetype copied = 0;
    for (const auto& [range, say] : occurrences(written, respellings)) {
        m_spoken += QStringView(written).sliced(copied, range.at - copied);
        // The length of the spoken text so far is where the respelling will begin, so this comes
        // before it is appended. With "sequel" for "SQL", "Use SQL now" gives written 4, length 3,
        // and spoken 4, length 6.
        m_swaps.push_back({ range, { m_spoken.size(), say.size() } });
        m_spoken += say;
        copied = range.end();
    }
    m_spoken += QStringView(written).sliced(copied);
}

TextRange SpokenText::writtenRange(const TextRange& range) const
{
    if (m_swaps.empty() || range.at < 0)
        return range;
    // For each position the last replaced term before it counts. A position inside that term moves to its edge, one
    // behind it by as much as the two texts differ in length up to there.
    qsizetype start = range.at;
    qsizetype end = range.end();
    for (const auto& [written, spoken] : m_swaps) {
        // In "Use sequel now" from "Use SQL now", the spoken position 11 becomes 11 + 7 - 10 = 8,
        // and 6, inside the respelling, becomes 4.
        if (range.at >= spoken.at)
            start = range.at < spoken.end() ? written.at : range.at + written.end() - spoken.end();
        // Strictly greater, so that a range ending just where a respelling begins does not take in
        // its term.
        if (range.end() > spoken.at)
            end = range.end() <= spoken.end() ? written.end() : range.end() + written.end() - spoken.end();
    }
    return { start, std::max<qsizetype>(0, end - start) };
}

std::vector<Respelling> SpokenText::longestFirst(std::vector<Respelling> respellings)
{
    // Stable, so terms of equal length keep the order in which they came.
    std::stable_sort(respellings.begin(), respellings.end(),
        [](const Respelling& one, const Respelling& other) { return one.term.size() > other.term.size(); });
    return respellings;
}

std::vector<Respelling> SpokenText::respellings(const QString& languageTag, const std::vector<VocabEntry>& vocabulary)
{
    const QString language = ProviderRegistry::languagePart(languageTag).toLower();
    std::vector<Respelling> found;
    // A later entry for a term takes the place of an earlier one.
    const auto put = [&](const QString& term, const QString& say) {
        // Case is ignored here because `wholeWord` ignores it too: two entries differing only in
        // case would compete for the same words.
        std::erase_if(found, [&](const Respelling& other) { return other.term.toLower() == term.toLower(); });
        found.insert(found.begin(), { term, say });
    };
    const auto putEntries = [&](const QString& entryLanguage) {
        for (const VocabEntry& entry : vocabulary)
            if (!entry.term.isEmpty() && !entry.say.isEmpty() && entry.lang.toLower() == entryLanguage)
                put(entry.term, entry.say);
    };
    // The built-in entries go in first, so that the user's entries, put later, replace them.
    for (const auto& [term, says] : BrandSay::apple())
        if (const auto say = says.find(language); say != says.end())
            put(term, say->second);
    if (language == "en")
        putEntries("");
    putEntries(language);
    return longestFirst(found);
}
