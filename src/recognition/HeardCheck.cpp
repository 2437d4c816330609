/*
 * Compares a said text with a heard one and reports the first problem, in this order: far too many
 * letters heard, a differing negation, an added number, missing words. The said text is cut into
 * units, each with the letters to compare and how strictly to take it. `Search` then looks for
 * them one after another in the heard text, which it holds both as words and as one stream of
 * letters. Word borders therefore matter only for units marked exact.
 */
#include "recognition/HeardCheck.h"

#include <algorithm>
#include <array>
#include <vector>

#include <QMap>
#include <QSet>
#include <QStringList>

#include "platform/text/Unicode.h"
#include "recognition/Scripts.h"
#include "recognition/SpokenNumbers.h"

namespace HeardCheck {

namespace {

// The order is shared with `kScriptNames` and with the counters in `missingWords`, which are
// indexed by these values.
enum class Script { Hangul, Cjk, Latin };
constexpr std::array kScriptNames { "hangul", "cjk", "latin" };

// A piece of the said text that has to be heard.
struct Unit {
    QString word;     // as written
    QString letters;     // as compared: a to z, single Korean letters, or the characters themselves
    Script script = Script::Latin;
    bool isCritical = false;
    bool isExact = false;     // heard as a whole word or not at all
};

struct Token {
    QString word;
    qsizetype at = 0;     // in the stream of all letters heard
};

// Latin is also the answer for whatever is neither of the other two, such as an apostrophe, so
// "don't" stays one run.
Script scriptOf(QChar character)
{
    return isHangul(character) ? Script::Hangul : isCjk(character) ? Script::Cjk : Script::Latin;
}

bool isInWord(QChar character)
{
    return character == '\'' || platform::unicode::isAlphabetic(character) || platform::unicode::isNumeric(character);
}

bool startsWithAny(const QString& word, const QStringList& beginnings)
{
    return std::any_of(
        beginnings.begin(), beginnings.end(), [&](const QString& begin) { return word.startsWith(begin); });
}

// The letters that make up a Korean syllable.
QString jamo(QChar syllable)
{
    static const QString initials = "ㄱㄲㄴㄷㄸㄹㅁㅂㅃㅅㅆㅇㅈㅉㅊㅋㅌㅍㅎ";
    static const QString vowels = "ㅏㅐㅑㅒㅓㅔㅕㅖㅗㅘㅙㅚㅛㅜㅝㅞㅟㅠㅡㅢㅣ";
    static const QString finals = " ㄱㄲㄳㄴㄵㄶㄷㄹㄺㄻㄼㄽㄾㄿㅀㅁㅂㅄㅅㅆㅇㅈㅊㅋㅌㅍㅎ";
    // Unicode orders the syllables by initial, then vowel, then final, with 28 finals (the first
    // meaning none) and 21 vowels, so 588 to an initial. For 한 the index is 10588, which gives
    // initial 18, vowel 0 and final 4: ㅎㅏㄴ.
    const int index = syllable.unicode() - 0xAC00;
    const int last = index % 28;
    return QString(initials[index / 588]) + vowels[index % 588 / 28] + (last > 0 ? QString(finals[last]) : QString());
}

// What of a text is compared.
QString lettersOf(const QString& text)
{
    // Spaces, digits, apostrophes and accented letters drop out, so "Don't" becomes "dont".
    QString letters;
    for (const QChar character : text.toLower()) {
        if (isHangul(character))
            letters += jamo(character);
        else if (isCjk(character) || (character >= 'a' && character <= 'z'))
            letters += character;
    }
    return letters;
}

bool isEnglishNegation(const QString& word)
{
    static const QSet<QString> negations { "not", "no", "never", "none", "nothing", "nobody", "cannot" };
    return negations.contains(word) || word.endsWith("n't");
}

// Numbers and negations must be heard exactly, and one miss fails the text. Other words of more
// than four letters are critical too, but may be heard nearly right. Dates and spelled words must
// be exact, yet a short one such as "june" is not critical.
Unit latinUnit(const QString& run, const QString& letters, const QString& language)
{
    static const QSet<QString> dates { "monday", "tuesday", "wednesday", "thursday", "friday", "saturday", "sunday",
        "january", "february", "march", "april", "june", "july", "august", "september", "october", "november",
        "december", "today", "tomorrow", "yesterday", "tonight" };
    const QString word = run.toLower();
    const bool isStrict = SpokenNumbers::isNumber(word, language) || isEnglishNegation(word);
    return { run, letters, Script::Latin, isStrict || letters.size() > 4,
        isStrict || dates.contains(word) || SpokenNumbers::isSpelled(word) };
}

// A Korean word of two syllables may be misheard without harm, unless it denies something.
Unit koreanUnit(const QString& run, const QString& letters)
{
    return { run, letters, Script::Hangul, run.size() != 2 || startsWithAny(run, { "못", "안", "없" }), false };
}

// Chinese and Japanese do not put spaces between words, so such a run is cut into chunks of four
// characters, all critical: ten characters give 4, 4 and 2. By `needed`, a full chunk may lack one
// character, a shorter one none.
void addUnits(std::vector<Unit>& units, const QString& run, const QString& language)
{
    constexpr qsizetype kChunk = 4;
    const Script script = scriptOf(run[0]);
    if (script == Script::Cjk) {
        for (qsizetype at = 0; at < run.size(); at += kChunk)
            units.push_back({ run.mid(at, kChunk), run.mid(at, kChunk), script, true, false });
        return;
    }
    const QString letters = lettersOf(run);
    if (!letters.isEmpty())
        units.push_back(script == Script::Hangul ? koreanUnit(run, letters) : latinUnit(run, letters, language));
}

std::vector<Unit> unitsOf(const QString& said, const QString& language)
{
    std::vector<Unit> units;
    for (const QString& piece : pieces(said, isInWord)) {
        // Cuts a piece wherever the script changes: "AI를" gives "AI" and "를", each judged by the
        // rules of its own script.
        for (qsizetype at = 0, start = 0; at < piece.size(); start = at) {
            while (at < piece.size() && scriptOf(piece[at]) == scriptOf(piece[start]))
                ++at;
            addUnits(units, piece.mid(start, at - start), language);
        }
    }
    return units;
}

std::vector<Token> tokensOf(const QString& heard)
{
    std::vector<Token> tokens;
    qsizetype at = 0;
    for (const QString& piece : pieces(heard, isInWord)) {
        tokens.push_back({ lettersOf(piece), at });
        at += tokens.back().word.size();
    }
    return tokens;
}

// Counts a word that denies something, under one name for all its forms.
void countNegation(QMap<QString, int>& counts, QString word)
{
    static const QSet<QString> others { "ne", "pas", "jamais", "rien", "nicht", "nie", "nunca", "nada" };
    static const QSet<QString> german { "kein", "keine", "keinen", "keinem", "keiner", "keines" };
    static const QStringList harmless { "안녕", "안내", "안전", "안경", "안심", "안에", "안의", "안으로", "안쪽",
        "못생" };

    // The French short form is joined to the next word. The rest is looked at as a word of its
    // own, so "n'est" counts "ne" and goes on as "est".
    if (word.startsWith("n'")) {
        ++counts["ne"];
        word.remove(0, 2);
    }
    if (isEnglishNegation(word) || others.contains(word))
        ++counts[word];
    if (german.contains(word))
        ++counts["kein"];
    // These syllables deny something at the beginning of a word, but ordinary words such as 안녕
    // begin with them too; the list keeps those out.
    if (startsWithAny(word, { "못", "안" }) && !startsWithAny(word, harmless))
        ++counts[word.first(1)];
    // Unlike the two above, this one counts anywhere in a Korean word, as in 재미없다.
    if (!word.isEmpty() && isHangul(word[0]) && word.contains(u'없'))
        ++counts["없"];
}

QMap<QString, int> negationsIn(const QString& text)
{
    QMap<QString, int> counts;
    const auto isInNegation = [](QChar character) {
        return character == '\'' || platform::unicode::isAlphabetic(character);
    };
    // The curly apostrophe is made straight first, or "don’t" would be split and its ending not
    // recognised.
    for (const QString& word : pieces(text.toLower().replace(u'’', '\''), isInNegation))
        countNegation(counts, word);
    // Searched for in the whole text rather than word by word, since these languages write words
    // together.
    for (const char* sign : { "不", "没", "別", "别", "未", "ない", "ません" }) {
        if (const auto count = text.count(sign))
            counts[sign] += int(count);
    }
    return counts;
}

// The length of the longest common subsequence.
qsizetype common(QStringView a, QStringView b)
{
    // One row of the usual table is enough: `row[at]` is the best length for the characters of `a`
    // so far and the first `at` of `b`. Position 0 stays 0.
    std::vector<qsizetype> row(size_t(b.size()) + 1);
    for (const QChar character : a) {
        qsizetype diagonal = 0;
        for (size_t at = 1; at < row.size(); ++at) {
            const qsizetype above = row[at];
            row[at] = character == b[qsizetype(at) - 1] ? diagonal + 1 : std::max(above, row[at - 1]);
            // The old value, saved before it was overwritten, is the diagonal neighbour of the
            // next column.
            diagonal = above;
        }
    }
    return row.back();
}

// How many letters must be found for a unit to count as heard: all of up to 3, one fewer for 4 to
// 6, two fewer from 7 on. So 3 need 3, 5 need 4 and 8 need 6.
qsizetype needed(qsizetype letters)
{
    return letters - (letters < 4 ? 0 : letters < 7 ? 1 : 2);
}

QString quotedList(const QStringList& words)
{
    return "[\"" + words.join("\", \"").replace('\'', "\\'") + "\"]";
}

std::optional<QString> differentNegation(const QString& said, const QString& heard)
{
    const QMap<QString, int> inSaid = negationsIn(said);
    const QMap<QString, int> inHeard = negationsIn(heard);
    // A key missing on one side counts as 0 there. A key on both sides comes up twice, with the
    // same result.
    for (const QString& key : inSaid.keys() + inHeard.keys()) {
        if (inSaid.value(key) < inHeard.value(key))
            return "heard \"" + key + "\", which was not said";
        if (inSaid.value(key) > inHeard.value(key))
            return "the negation \"" + key + "\" was said but not heard";
    }
    return std::nullopt;
}

// Looks only for numbers heard more often than said; one that was said but not heard is left to
// `missingWords`.
std::optional<QString> addedNumber(const QString& said, const QString& heard, const QString& language)
{
    const QMap<QString, int> inSaid = SpokenNumbers::counted(said, language);
    const QMap<QString, int> inHeard = SpokenNumbers::counted(heard, language);
    for (auto number = inHeard.begin(); number != inHeard.end(); ++number) {
        if (inSaid.value(number.key()) < *number)
            return "heard the number \"" + number.key() + "\", which was not said";
    }
    return std::nullopt;
}

// Looks for the units in what was heard, each behind the one before.
class Search {
public:
    explicit Search(const QString& heard)
        : m_tokens(tokensOf(heard))
        , m_stream(lettersOf(heard))
    {
    }

    bool finds(const Unit& unit)
    {
        const std::optional<qsizetype> at = unit.isExact ? exactly(unit) : nearly(unit);
        // Moves on by the letters needed, not by all of them, because the unit may have been heard
        // with some missing: after a unit of 5 letters the search goes on 4 further. After a miss
        // the place stays, so one lost word does not spoil the search for the next.
        if (at)
            m_from = *at + std::max<qsizetype>(needed(unit.letters.size()), 1);
        return at.has_value();
    }

private:
    std::optional<qsizetype> exactly(const Unit& unit) const
    {
        const auto found = std::find_if(m_tokens.begin(), m_tokens.end(),
            [&](const Token& token) { return token.at >= m_from && token.word == unit.letters; });
        return found == m_tokens.end() ? std::nullopt : std::optional(found->at);
    }

    std::optional<qsizetype> nearly(const Unit& unit) const
    {
        const qsizetype length = unit.letters.size();
        for (qsizetype at = m_from; at < m_stream.size(); ++at) {
            // The window is three letters longer than the unit, leaving room for letters heard in
            // between. It ignores word borders, so "every one" matches "everyone". The first
            // window that is good enough wins, not the best one.
            if (common(unit.letters, QStringView(m_stream).mid(at, length + 3)) >= needed(length))
                return at;
        }
        return std::nullopt;
    }

    const std::vector<Token> m_tokens;
    const QString m_stream;
    qsizetype m_from = 0;
};

// The units must come in the order of the text, as the search only goes forward. A single critical
// miss decides; the others are weighed for each script by itself, so that many words in one
// language do not hide the loss of another.
std::optional<QString> missingWords(const std::vector<Unit>& units, const QString& heard)
{
    Search search(heard);
    QStringList missing;
    QStringList critical;
    std::array<int, 3> total {};
    std::array<int, 3> misses {};
    for (const Unit& unit : units) {
        ++total[size_t(unit.script)];
        if (search.finds(unit))
            continue;
        ++misses[size_t(unit.script)];
        missing += unit.word;
        if (unit.isCritical)
            critical += unit.word;
    }
    if (!critical.isEmpty())
        return "missing " + quotedList(critical);
    for (size_t script = 0; script < total.size(); ++script) {
        // Up to a quarter may be missing: 1 of 4 passes, 1 of 3 does not. A script without units
        // has 0 on both sides and passes.
        if (total[script] * 0.25 < misses[script])
            return QString("missing %1 (%2 of %3 %4 words)")
                .arg(quotedList(missing))
                .arg(misses[script])
                .arg(total[script])
                .arg(kScriptNames[script]);
    }
    return std::nullopt;
}

}

std::optional<QString> compare(const QString& saidText, const QString& heardText, const QString& language)
{
    // The composed form makes a Korean syllable one character, which `jamo` needs to take it
    // apart.
    const QString heardAsIs = heardText.normalized(QString::NormalizationForm_C);
    const QString said = SpokenNumbers::inWords(saidText.normalized(QString::NormalizationForm_C), language);
    const QString heard = SpokenNumbers::inWords(heardAsIs, language);
    const std::vector<Unit> units = unitsOf(said, language);

    qsizetype lettersSaid = 0;
    for (const Unit& unit : units)
        lettersSaid += unit.letters.size();
    // With no letters to compare, the texts count as agreeing, whatever was heard.
    if (lettersSaid == 0)
        return std::nullopt;
    const qsizetype lettersHeard = lettersOf(heard).size();
    // For 10 letters said, 17 may be heard and 18 are too many. The 2 gives very short texts some
    // room. Coming first, this reports repeated speech as such and not as an added number or
    // negation.
    if (double(lettersSaid) * 1.5 + 2 < double(lettersHeard))
        return QString("%1 letters heard for %2 said (repeated or extra speech)").arg(lettersHeard).arg(lettersSaid);

    if (const auto problem = differentNegation(said, heardAsIs))
        return problem;
    if (const auto problem = addedNumber(said, heard, language))
        return problem;
    return missingWords(units, heard);
}

}
