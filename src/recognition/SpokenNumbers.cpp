/*
 * Rewrites digits as words and counts number words, so that two texts can be compared by the
 * numbers in them. `inWords` walks through a text and hands each run of digits to `replacement`,
 * which chooses between the language's own words, Chinese signs, English or Korean words, and a
 * spelled form. `counted` expects a text that has gone through `inWords`, since it passes over
 * bare digits. The word lists are indexed by value, so their order carries the meaning.
 */
#include "recognition/SpokenNumbers.h"

#include <array>
#include <optional>

#include <QSet>
#include <QStringList>

#include "foundation/voices/VoiceModel.h"
#include "platform/text/Unicode.h"
#include "recognition/Scripts.h"

namespace SpokenNumbers {

namespace {

// Begins each spelled number and is how `isSpelled` knows one. The digits follow without a gap,
// which makes the number a single word of letters.
const QString kSpelled = QStringLiteral("digits");

// Zero to twelve.
const QStringList& english()
{
    static const QStringList words { "zero", "one", "two", "three", "four", "five", "six", "seven", "eight", "nine",
        "ten", "eleven", "twelve" };
    return words;
}

const QStringList& wordsOf(const QString& language)
{
    static const QMap<QString, QStringList> words {
        { "es",
            { "cero", "uno", "dos", "tres", "cuatro", "cinco", "seis", "siete", "ocho", "nueve", "diez", "once",
                "doce" } },
        { "fr",
            { "zéro", "un", "deux", "trois", "quatre", "cinq", "six", "sept", "huit", "neuf", "dix", "onze",
                "douze" } },
        { "it",
            { "zero", "uno", "due", "tre", "quattro", "cinque", "sei", "sette", "otto", "nove", "dieci", "undici",
                "dodici" } },
        { "pt",
            { "zero", "um", "dois", "três", "quatro", "cinco", "seis", "sete", "oito", "nove", "dez", "onze",
                "doze" } },
        { "de",
            { "null", "eins", "zwei", "drei", "vier", "fünf", "sechs", "sieben", "acht", "neun", "zehn", "elf",
                "zwölf" } },
    };
    // Callers take an empty list to mean that the language has no words of its own here; English,
    // Korean, Japanese and Chinese are among those.
    static const QStringList none;
    const auto found = words.find(ProviderRegistry::languagePart(language));
    return found == words.end() ? none : *found;
}

// Korean counts with these: "세 시". There is none for zero.
constexpr std::array kKorean { "", "한", "두", "세", "네", "다섯", "여섯", "일곱", "여덟", "아홉", "열", "열한",
    "열두" };

bool isLocalNumber(const QString& word, const QString& language)
{
    // These also mean "a", so they say nothing about a number. A French "un" is therefore not
    // counted, even where `inWords` made it from "1"; German "eins" is.
    static const QSet<QString> articles { "un", "une", "uno", "una", "um", "uma", "ein", "eine" };
    return wordsOf(language).contains(word) && !articles.contains(word);
}

bool isDigit(QChar character)
{
    // ASCII digits only; digits of other scripts stay in the text as they are.
    return character >= '0' && character <= '9';
}

QString spelled(const QString& digits)
{
    QString word = kSpelled;
    for (const QChar digit : digits)
        word += english()[digit.digitValue()];
    return word;
}

// 2024 -> 二千二十四, up to 9999.
QString kanji(int number)
{
    // Each sign stands at the index of its value.
    static const QString digits = "〇一二三四五六七八九";
    if (number == 0)
        return digits.first(1);
    QString text;
    for (const auto& [place, sign] :
        { std::pair(1000, "千"), std::pair(100, "百"), std::pair(10, "十"), std::pair(1, "") }) {
        const int digit = number / place % 10;
        // A one is written only in the last place: 110 is 百十, and 11 is 十一. Zeros leave no trace,
        // so 105 is 百五. From 10000 on the upper digits would be lost, which is why `replacement`
        // checks the limit.
        if (digit > 1 || (digit == 1 && place == 1))
            text += digits[digit];
        if (digit > 0)
            text += sign;
    }
    return text;
}

// The words for a run of digits that stands before `next`.
QString replacement(const QString& digits, QChar next, const QString& language)
{
    bool isRead = false;
    // Fails for a number too large for 64 bits, which is then spelled.
    const qlonglong value = digits.toLongLong(&isRead);
    const QStringList& local = wordsOf(language);
    // These languages have words up to twelve, and a leading zero is ignored: "07" gives the word
    // for seven. The spaces keep the word apart from letters that touch the digits, as in "3pm".
    if (!local.isEmpty())
        return " " + (isRead && value < local.size() ? local[value] : spelled(digits)) + " ";
    const QString code = ProviderRegistry::languagePart(language);
    if (code == "ja" || code == "zh")
        return isRead && value <= 9999 ? kanji(int(value)) : " " + spelled(digits) + " ";
    // "07" is no seven.
    if (!isRead || value >= english().size() || QString::number(value) != digits)
        return " " + spelled(digits) + " ";
    // The script of the next character decides, not the language: "3" before 시 becomes 세,
    // elsewhere "three".
    if (!isHangul(next))
        return " " + english()[value] + " ";
    // Zero would give an empty word and vanish from the text, so it is spelled.
    return " " + (value > 0 ? QString(kKorean[size_t(value)]) : spelled(digits)) + " ";
}

// French "9h", not "9hxyz".
bool isHour(const QString& text, qsizetype at, const QString& language)
{
    return language.startsWith("fr") && at < text.size() && text[at] == 'h'
        && (at + 1 == text.size() || !platform::unicode::isAlphabetic(text[at + 1]));
}

}

QString inWords(const QString& text, const QString& language)
{
    QString result;
    // Each branch moves `at` on by itself.
    for (qsizetype at = 0; at < text.size();) {
        if (!isDigit(text[at])) {
            result += text[at++];
            continue;
        }
        const qsizetype start = at;
        while (at < text.size() && isDigit(text[at]))
            ++at;
        result += replacement(text.mid(start, at - start), at < text.size() ? text[at] : QChar(), language);
        // The run of digits has just been passed, so `at` is on the character after it. "9h30"
        // gives "neuf", "heures" and then the spelled 30.
        if (isHour(text, at, language)) {
            result += "heures ";
            ++at;
        }
    }
    return result;
}

bool isNumber(const QString& word, const QString& language)
{
    // English words count as numbers in every language, beside the local ones.
    return english().contains(word) || isLocalNumber(word, language);
}

bool isSpelled(const QString& word)
{
    return word.startsWith(kSpelled);
}

QMap<QString, int> counted(const QString& text, const QString& language)
{
    // `inWords` does not produce these, as it spells 20 digit by digit, but a text may contain
    // them as words.
    static const QSet<QString> larger { "twenty", "thirty", "forty", "fifty", "hundred", "thousand", "thirteen",
        "fourteen", "fifteen", "sixteen", "seventeen", "eighteen", "nineteen" };
    static const QString signs = "〇一二三四五六七八九十百千万";
    const bool isLocal = !wordsOf(language).isEmpty();

    QMap<QString, int> counts;
    for (const QString& word : pieces(text.toLower(), platform::unicode::isAlphabetic)) {
        // Where the language has its own list, English words are not counted.
        const bool isNamed =
            isLocal ? isLocalNumber(word, language) : english().contains(word) || larger.contains(word);
        if (isNamed || isSpelled(word))
            ++counts[word];
    }
    // Signs are counted one by one in any language, so 二千二十四 gives 二 twice and 千, 十 and 四 once
    // each.
    for (const QChar character : text) {
        // Both signs mean two.
        const QChar sign = character == u'两' ? QChar(u'二') : character;
        if (signs.contains(sign))
            ++counts[sign];
    }
    return counts;
}

}
