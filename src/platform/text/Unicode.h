#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include <QStringList>

// Unicode services. All positions are UTF-16 units.
namespace platform::unicode {

// A regular expression with look-behind, back-references and lazy quantifiers. A value: copies share the
// compiled pattern; one object may be used from several threads.
class Regex {
public:
    enum Option { None = 0, CaseInsensitive = 1, DotMatchesLines = 2, AnchorsMatchLines = 4 };

    struct Group {
        qsizetype at = -1;     // -1: the group took no part in the match
        qsizetype length = 0;
    };
    using Match = std::vector<Group>;     // 0 is the whole match

    // The pattern is the program's own and must be valid.
    explicit Regex(const QString& pattern, int options = None);

    std::optional<Match> first(const QString& text, qsizetype from = 0) const;
    std::vector<Match> all(const QString& text) const;
    bool contains(const QString& text) const { return first(text).has_value(); }

    // `replacement` may name groups: "$1".
    QString replaced(const QString& text, const QString& replacement) const;
    QString replaced(const QString& text, const std::function<QString(const Match&)>& replacement) const;

private:
    struct Pattern;
    std::shared_ptr<const Pattern> m_pattern;
};

// Escapes what a pattern would read as syntax.
QString escaped(const QString& literal);

// The starts of user-perceived characters, and the text's length as the last entry.
std::vector<qsizetype> characterBoundaries(const QString& text);
qsizetype characterCount(const QString& text);
QStringList characters(const QString& text);
QString lastCharacters(const QString& text, qsizetype count);     // all, when there are fewer

// The text between two positions, without a character that begins before `from`, which may be negative.
QString wholeCharacters(const QString& text, qsizetype from, qsizetype to);

// The one form that texts share which differ only in how their accents are stored.
inline QString composed(const QString& text)
{
    return text.normalized(QString::NormalizationForm_C);
}

// Properties of one unit taken as a character; never true for half a surrogate pair.
bool isAlphabetic(QChar unit);
bool isNumeric(QChar unit);     // digits of every script and other number characters

// "a" to "z", "A" to "Z" and "0" to "9".
inline bool isAsciiLetterOrDigit(QChar unit)
{
    return unit.unicode() < 0x80 && unit.isLetterOrNumber();
}

// Kana, ideographs and their marks, which are written without spaces.
bool isKanaOrIdeograph(char32_t character);

struct Span {
    qsizetype at = 0;
    qsizetype length = 0;
    bool operator==(const Span&) const = default;
};

// Words without the spaces and punctuation between them, in text order.
std::vector<Span> words(const QString& text);
std::vector<Span> sentences(const QString& text);

// The tag's name in the interface locale ("English (United States)"), or of a bare language code; none when unknown.
std::optional<QString> localeName(const QString& tag, const QString& interfaceLocale);
std::optional<QString> languageName(const QString& code, const QString& interfaceLocale);

// "5 minutes ago", "yesterday": in the largest unit that the time fills.
QString timeAgo(qint64 seconds, const QString& interfaceLocale);

// The first character in upper case by the locale's rules, the rest kept.
QString capitalized(const QString& text, const QString& locale);

// "Hang", "Latn", ...: the script usually written for the tag; empty when unknown.
QString likelyScript(const QString& tag);

// The language with the region where most of its speakers live: "ko" -> "ko-KR", "cmn" -> "zh-CN".
QString withLikelyRegion(const QString& language);

}
