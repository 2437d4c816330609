#include "reading/language/Splitter.h"

#include <algorithm>
#include <array>
#include <optional>
#include <tuple>

#include <QSet>

#include "platform/text/Unicode.h"
#include "reading/language/CharScript.h"

namespace {

using platform::unicode::isAlphabetic;
using platform::unicode::isNumeric;

// Always end a sentence, as a line feed does.
constexpr QStringView kEnds = u"!?\uFF01\uFF1F\u3002\uFF61\u0964\u0965";

// Stay with the sentence that they close.
constexpr QStringView kClosers = u"\"')]}\u201D\u2019\u300D\u300F\uFF09\uFF3D\uFF5D\u3015\u3009\u300B\u3011";

constexpr QStringView kSkippedAfterStop = u")\"']}";

constexpr QStringView kOpeningMarks = u"([{\"'\u201C\u2018\u00AB";
constexpr QStringView kClosingMarks = u".,;:!?)]}\"'\u201D\u2019\u00BB\u2026";

constexpr qsizetype kLongestSentence = 600;     // about 40 seconds of speech
constexpr qsizetype kFarthestWord = 40;
constexpr qsizetype kLongestToken = 24;

// The unit as a character; the null character outside the text and for half a surrogate pair, which is of no kind.
QChar characterAt(QStringView text, qsizetype index)
{
    return index < 0 || index >= text.size() || text[index].isSurrogate() ? QChar() : text[index];
}

bool isAbbreviation(QStringView word)
{
    static const QSet<QString> abbreviations { "mr", "mrs", "ms", "dr", "prof", "sr", "jr", "st", "vs", "etc", "eg",
        "ie", "al", "fig", "no", "vol", "ch", "pp", "inc", "ltd", "co", "corp", "dept", "univ", "approx", "est", "min",
        "max", "avg" };
    constexpr qsizetype longest = 6;
    return word.size() <= longest && abbreviations.contains(word.toString().toLower());
}

QStringView wordBefore(QStringView text, qsizetype index)
{
    qsizetype start = index;
    while (isAlphabetic(characterAt(text, start - 1)))
        --start;
    return text.sliced(start, index - start);
}

bool isInitial(QStringView text, qsizetype stop)
{
    const QChar before = characterAt(text, stop - 2);
    return characterAt(text, stop - 1).isUpper() && !isAlphabetic(before) && !isNumeric(before);
}

bool isDecimalPoint(QStringView text, qsizetype point)
{
    return isNumeric(characterAt(text, point - 1)) && isNumeric(characterAt(text, point + 1));
}

bool fullStopEnds(QStringView text, qsizetype stop)
{
    if (isDecimalPoint(text, stop) || isInitial(text, stop) || isAbbreviation(wordBefore(text, stop)))
        return false;
    qsizetype next = stop + 1;
    while (characterAt(text, next).isSpace() || (next < text.size() && kSkippedAfterStop.contains(text[next])))
        ++next;
    return !characterAt(text, next).isLower();
}

bool endsSentence(QStringView text, qsizetype index)
{
    switch (text[index].unicode()) {
    case u'\n':
        return true;
    case u'.':
        return fullStopEnds(text, index);
    case u'\uFF0E':
        return !isDecimalPoint(text, index);
    default:
        return kEnds.contains(text[index]);
    }
}

// Past the ender: repeated enders, what they close, and the white space up to the next sentence.
qsizetype startOfNext(QStringView text, qsizetype end)
{
    qsizetype next = end + 1;
    const qsizetype limit = std::min(text.size(), next + kLongestSentence);
    while (next < limit && (kClosers.contains(text[next]) || kEnds.contains(text[next])))
        ++next;
    while (characterAt(text, next).isSpace())
        ++next;
    return next;
}

// Where a text that goes on without a sentence end is cut: after a space or a comma, else between two characters.
qsizetype lastPause(QStringView text, qsizetype start, qsizetype limit)
{
    constexpr QStringView unspacedCommas = u"\uFF0C\u3001\uFF1B";
    const qsizetype earliest = start + (limit - start) / 2;
    for (qsizetype cut = limit; cut > earliest; --cut)
        if (text[cut - 1].isSpace() || unspacedCommas.contains(text[cut - 1]))
            return cut;
    while (limit > earliest && (text[limit].isLowSurrogate() || text[limit].isMark()))
        --limit;
    return limit;
}

// Scripts written without spaces: a token there is no word.
bool isOfUnspacedScript(QChar unit)
{
    const auto isBetween = [unit](char16_t first, char16_t last) { return unit >= first && unit <= last; };
    const bool isThaiOrLao = isBetween(0x0E00, 0x0EFF), isBurmese = isBetween(0x1000, 0x109F);
    return isThaiOrLao || isBurmese || isBetween(0x1780, 0x17FF)
        || platform::unicode::isKanaOrIdeograph(unit.unicode());
}

qsizetype beforeOpeningMarks(QStringView text, qsizetype word)
{
    while (word > 0 && kOpeningMarks.contains(text[word - 1]))
        --word;
    return word;
}

// Whether a voice may pause there. Within a sentence a full stop ends an abbreviation, which goes with the next word.
bool partsWords(QStringView text, qsizetype cut)
{
    const QStringView before = text.first(cut);
    if (!before.back().isSpace())
        return isOfUnspacedScript(before.back()) || isOfUnspacedScript(text[cut]);
    return !before.trimmed().endsWith(u'.');
}

// What a voice says before it pauses, the best last. A short word ("the", "of") leans on the next.
enum class Cut { ShortWord, Word, Clause };

Cut cut(QStringView text, qsizetype at)
{
    constexpr QStringView clauseMarks = u",;:)-\u2013\u2014\u2026\uFF0C\u3001\uFF1B\uFF1A";
    constexpr qsizetype longestLeaning = 3;
    qsizetype end = at;
    for (; end > 0 && !text[end - 1].isLetterOrNumber(); --end)
        if (clauseMarks.contains(text[end - 1]))
            return Cut::Clause;
    qsizetype start = end;
    while (start > 0 && !text[start - 1].isSpace())
        --start;
    return end - start > longestLeaning ? Cut::Word : Cut::ShortWord;
}

// All that is written without a space around the found part of it, without the marks around that; none when that is
// no token of its own.
std::optional<TextRange> writtenToken(QStringView text, const TextRange& found, qsizetype cursor)
{
    qsizetype start = found.at;
    while (start > cursor && !text[start - 1].isSpace())
        --start;
    qsizetype end = found.end();
    while (end < text.size() && !text[end].isSpace())
        ++end;
    while (start < found.at && kOpeningMarks.contains(text[start]))
        ++start;
    while (end > found.end() && kClosingMarks.contains(text[end - 1]))
        --end;
    const QStringView token = text.sliced(start, end - start);
    if (token.size() > kLongestToken || std::any_of(token.begin(), token.end(), [](QChar unit) {
            return unit.isSurrogate() || isOfUnspacedScript(unit);
        }))
        return std::nullopt;
    return TextRange { start, token.size() };
}

TextRange wholeCharacters(const std::vector<qsizetype>& boundaries, const TextRange& range)
{
    const qsizetype start = *std::prev(std::upper_bound(boundaries.begin(), boundaries.end(), range.at));
    const qsizetype end = *std::lower_bound(boundaries.begin(), boundaries.end(), range.end());
    return { start, end - start };
}

}

std::vector<TextRange> Splitter::ranges(QStringView text)
{
    std::vector<TextRange> found;
    qsizetype start = 0;
    const auto endAt = [&](qsizetype end) {
        if (!text.sliced(start, end - start).trimmed().isEmpty())
            found.push_back({ start, end - start });
        start = end;
    };
    for (qsizetype index = 0; index < text.size();) {
        if (endsSentence(text, index)) {
            index = startOfNext(text, index);
            endAt(index);
        } else if (++index < text.size() && index - start >= kLongestSentence) {
            endAt(lastPause(text, start, index));
        }
    }
    endAt(text.size());
    return found;
}

std::vector<Sentence> Splitter::sentences(const QString& text, const std::vector<TextRange>& ranges)
{
    std::vector<Sentence> cut;
    cut.reserve(ranges.size());
    for (const auto& [at, length] : ranges)
        cut.push_back({ text.mid(at, length), at });
    return cut;
}

std::vector<Sentence> Splitter::sentences(const QString& text)
{
    return sentences(text, ranges(text));
}

double Splitter::letters(const QString& text)
{
    double letters = 0;
    for (const char32_t character : text.toUcs4())
        letters += LanguageRouter::weight(LanguageRouter::script(character));
    return letters;
}

qsizetype Splitter::partEnd(const QString& sentence, qsizetype start, double letters)
{
    constexpr double kShortest = 0.6;     // of the letters
    constexpr double kLongest = 1.4;
    const auto lettersUpTo = [&](qsizetype end) { return Splitter::letters(sentence.mid(start, end - start)); };
    if (lettersUpTo(sentence.size()) <= letters * (1 + kShortest))
        return sentence.size();

    // Of the best places the last one that fits, or else the first one.
    std::optional<std::tuple<Cut, double, qsizetype>> best;
    for (const platform::unicode::Span& word : platform::unicode::words(sentence)) {
        const qsizetype at = beforeOpeningMarks(sentence, word.at);
        const double taken = at > start ? lettersUpTo(at) / letters : 0;
        if (taken < kShortest || !partsWords(sentence, at))
            continue;
        if (!best || taken <= kLongest)
            best = std::max(best, { { cut(sentence, at), taken <= 1 ? taken : -taken, at } });
        if (taken > kLongest)
            break;
    }
    return best ? std::get<qsizetype>(*best) : sentence.size();
}

std::vector<Word> Splitter::locate(const std::vector<TimedText>& words, const Sentence& sentence)
{
    const std::vector<qsizetype> boundaries = platform::unicode::characterBoundaries(sentence.text);
    std::vector<Word> placed;
    qsizetype cursor = 0;
    QString previous;
    bool widened = false;
    for (const auto& [text, start, end] : words) {
        if (text.isEmpty())
            continue;
        if (cursor >= sentence.text.size())
            break;
        const qsizetype at = sentence.text.indexOf(text, cursor);
        if (at < 0 || at - cursor > kFarthestWord) {
            // The engine says "dollars" for a sign, or a word again: the same text stays lit.
            if (!placed.empty() && (widened || text == previous))
                placed.push_back({ placed.back().range, start, end });
            continue;
        }
        const TextRange found = wholeCharacters(boundaries, { at, text.size() });
        const bool hasNumber = std::any_of(text.begin(), text.end(), isNumeric);
        const TextRange lit = (hasNumber ? writtenToken(sentence.text, found, cursor) : std::nullopt).value_or(found);
        widened = lit != found;
        placed.push_back({ { sentence.offset + lit.at, lit.length }, start, end });
        cursor = lit.end();
        previous = text;
    }
    return placed;
}
