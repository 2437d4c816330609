/*
 * Sorts characters by script and tells which scripts a language tag is written in, so that a
 * language can be matched to a text by comparing the two. Whatever the block table does not list
 * counts as Neutral: digits, spaces, punctuation and scripts without an entry. The tables are
 * constant; the one thing that changes is a cache of tags, which each thread keeps for itself and
 * so needs no lock.
 */
#include "reading/language/CharScript.h"

#include <algorithm>
#include <map>

#include "platform/text/Unicode.h"

namespace LanguageRouter {

CharScript script(char32_t character)
{
    struct Block {
        char32_t first, last;
        CharScript script;
    };
    // Must stay in ascending order without overlaps, since the search below halves the table by
    // the last character of each block.
    static constexpr Block blocks[] = {
        { 0x0041, 0x005A, CharScript::Latin },
        { 0x0061, 0x007A, CharScript::Latin },
        { 0x00C0, 0x024F, CharScript::Latin },
        { 0x0370, 0x03FF, CharScript::Greek },
        { 0x0400, 0x052F, CharScript::Cyrillic },
        { 0x0531, 0x058F, CharScript::Armenian },
        { 0x0590, 0x05FF, CharScript::Hebrew },
        { 0x0600, 0x06FF, CharScript::Arabic },
        { 0x0750, 0x077F, CharScript::Arabic },
        { 0x0900, 0x0963, CharScript::Devanagari },     // its two stops serve other scripts of India too
        { 0x0966, 0x097F, CharScript::Devanagari },
        { 0x0980, 0x09FF, CharScript::Bengali },
        { 0x0A00, 0x0A7F, CharScript::Gurmukhi },
        { 0x0A80, 0x0AFF, CharScript::Gujarati },
        { 0x0B00, 0x0B7F, CharScript::Oriya },
        { 0x0B80, 0x0BFF, CharScript::Tamil },
        { 0x0C00, 0x0C7F, CharScript::Telugu },
        { 0x0C80, 0x0CFF, CharScript::Kannada },
        { 0x0D00, 0x0D7F, CharScript::Malayalam },
        { 0x0D80, 0x0DFF, CharScript::Sinhala },
        { 0x0E00, 0x0E7F, CharScript::Thai },
        { 0x0E80, 0x0EFF, CharScript::Lao },
        { 0x0F00, 0x0FFF, CharScript::Tibetan },
        { 0x1000, 0x109F, CharScript::Myanmar },
        { 0x10A0, 0x10FF, CharScript::Georgian },
        { 0x1100, 0x11FF, CharScript::Hangul },
        { 0x1200, 0x139F, CharScript::Ethiopic },
        { 0x13A0, 0x13FF, CharScript::Cherokee },
        { 0x1780, 0x17FF, CharScript::Khmer },
        { 0x1C90, 0x1CBF, CharScript::Georgian },
        { 0x1E00, 0x1EFF, CharScript::Latin },
        { 0x1F00, 0x1FFF, CharScript::Greek },
        { 0x3040, 0x30FF, CharScript::Kana },
        { 0x3130, 0x318F, CharScript::Hangul },
        { 0x31F0, 0x31FF, CharScript::Kana },
        { 0x3400, 0x4DBF, CharScript::Han },
        { 0x4E00, 0x9FFF, CharScript::Han },
        { 0xA960, 0xA97F, CharScript::Hangul },
        { 0xAB70, 0xABBF, CharScript::Cherokee },
        { 0xAC00, 0xD7A3, CharScript::Hangul },
        { 0xF900, 0xFAFF, CharScript::Han },
        { 0xFB50, 0xFDFF, CharScript::Arabic },
        { 0x20000, 0x2A6DF, CharScript::Han },
    };
    // Finds the first block that does not end before the character. That block may still begin
    // after it, so its first character is checked next.
    const auto block = std::lower_bound(std::begin(blocks), std::end(blocks), character,
        [](const Block& candidate, char32_t wanted) { return candidate.last < wanted; });
    // For U+0964 the search stops at the block from 0x0966, which begins too late, so the
    // character is Neutral. Beyond the last block there is nothing to look at, hence the check for
    // the end first.
    return block != std::end(blocks) && block->first <= character ? block->script : CharScript::Neutral;
}

// Goes from the tag to its likely script and from there to the table. A script that is not in the
// table is taken for Latin, so a new non-Latin script needs an entry here as well as its blocks
// above.
std::set<CharScript> scripts(const QString& languageTag)
{
    static const std::map<QString, std::set<CharScript>> written {
        { "Kore", { CharScript::Hangul } },
        { "Jpan", { CharScript::Kana, CharScript::Han } },
        { "Hans", { CharScript::Han } },
        { "Hant", { CharScript::Han } },
        { "Hani", { CharScript::Han } },
        { "Cyrl", { CharScript::Cyrillic } },
        { "Arab", { CharScript::Arabic } },
        { "Deva", { CharScript::Devanagari } },
        { "Thai", { CharScript::Thai } },
        { "Grek", { CharScript::Greek } },
        { "Cprt", { CharScript::Greek } },     // what Ancient Greek is said to be written in
        { "Hebr", { CharScript::Hebrew } },
        { "Armn", { CharScript::Armenian } },
        { "Beng", { CharScript::Bengali } },
        { "Guru", { CharScript::Gurmukhi } },
        { "Gujr", { CharScript::Gujarati } },
        { "Orya", { CharScript::Oriya } },
        { "Taml", { CharScript::Tamil } },
        { "Telu", { CharScript::Telugu } },
        { "Knda", { CharScript::Kannada } },
        { "Mlym", { CharScript::Malayalam } },
        { "Sinh", { CharScript::Sinhala } },
        { "Laoo", { CharScript::Lao } },
        { "Tibt", { CharScript::Tibetan } },
        { "Mymr", { CharScript::Myanmar } },
        { "Geor", { CharScript::Georgian } },
        { "Ethi", { CharScript::Ethiopic } },
        { "Cher", { CharScript::Cherokee } },
        { "Khmr", { CharScript::Khmer } },
    };
    thread_local std::map<QString, QString> likely;     // slow to find, and asked for each run of a text
    // One lookup both finds a known tag and makes room for a new one; only a new one is worth the
    // slow question.
    const auto [known, isNew] = likely.try_emplace(languageTag);
    if (isNew)
        known->second = platform::unicode::likelyScript(languageTag);
    const auto found = written.find(known->second);
    return found == written.end() ? std::set { CharScript::Latin } : found->second;
}

// Four Hangul characters weigh 10 and five weigh 12.5, so five are enough to reach the router's
// minimum run length of 12, where Latin needs twelve letters. Neutral characters weigh 1 like a
// letter.
double weight(CharScript script)
{
    switch (script) {
    case CharScript::Hangul:
    case CharScript::Kana:
    case CharScript::Han:
    case CharScript::Thai:
        return 2.5;
    default:
        return 1;
    }
}

}
