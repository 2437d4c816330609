/*
 * Wraps ICU's regular expressions, text boundaries and locale data for QString. Texts go in as
 * views without a copy and results come back as copies, so a local `subject` has to stay alive
 * while a matcher or break iterator works on it. Positions need no conversion, as both libraries
 * count in UTF-16 units. The character functions build on the character iterator, while words and
 * sentences walk iterators of their own. The naming functions parse a tag into an ICU locale and
 * ask that.
 */
#include "platform/text/Unicode.h"

#include <algorithm>
#include <utility>

#include <unicode/brkiter.h>
#include <unicode/locid.h>
#include <unicode/regex.h>
#include <unicode/reldatefmt.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>
#include <unicode/uscript.h>

namespace platform::unicode {

namespace {

// The text itself, not a copy: valid while the QString is.
icu::UnicodeString view(const QString& text)
{
    // The `false` tells ICU not to count on a zero after the last unit.
    return { false, reinterpret_cast<const char16_t*>(text.constData()), int32_t(text.size()) };
}

QString string(const icu::UnicodeString& text)
{
    // Copies the units, so the result does not depend on the ICU string.
    return QString(reinterpret_cast<const QChar*>(text.getBuffer()), text.length());
}

icu::Locale locale(const QString& tag)
{
    UErrorCode status = U_ZERO_ERROR;
    return icu::Locale::forLanguageTag(tag.toUtf8().constData(), status);
}

// The iterator refers to the text and does not own it, so the text must outlive it. The root
// locale keeps the boundaries independent of the user's language.
std::unique_ptr<icu::BreakIterator> iterator(
    icu::BreakIterator* (*make)(const icu::Locale&, UErrorCode&), const icu::UnicodeString& text)
{
    UErrorCode status = U_ZERO_ERROR;
    std::unique_ptr<icu::BreakIterator> made(make(icu::Locale::getRoot(), status));
    made->setText(text);
    return made;
}

}

struct Regex::Pattern {
    std::unique_ptr<icu::RegexPattern> compiled;

    // A matcher carries the state of one search, so each call makes its own and the compiled
    // pattern can be shared between threads. A limit of 0 means none.
    std::unique_ptr<icu::RegexMatcher> matcher(const icu::UnicodeString& text) const
    {
        UErrorCode status = U_ZERO_ERROR;
        std::unique_ptr<icu::RegexMatcher> made(compiled->matcher(text, status));
        made->setStackLimit(0, status);     // at its limit a search in a long text would find nothing
        return made;
    }
};

namespace {

Regex::Match groups(const icu::RegexMatcher& matcher)
{
    Regex::Match match;
    for (int32_t group = 0; group <= matcher.groupCount(); ++group) {
        UErrorCode status = U_ZERO_ERROR;
        const qsizetype start = matcher.start(group, status);
        // A group that took no part has start -1 and gets length 0. For (a)|(b) on "b" the result
        // is {0, 1}, {-1, 0}, {0, 1}.
        match.push_back({ start, start < 0 ? 0 : matcher.end(group, status) - start });
    }
    return match;
}

}

Regex::Regex(const QString& pattern, int options)
{
    uint32_t flags = 0;
    // Each option is a bit of its own, so they combine: 3 sets both the case and the dot flag.
    flags |= options & CaseInsensitive ? UREGEX_CASE_INSENSITIVE : 0;
    flags |= options & DotMatchesLines ? UREGEX_DOTALL : 0;
    flags |= options & AnchorsMatchLines ? UREGEX_MULTILINE : 0;
    UErrorCode status = U_ZERO_ERROR;
    UParseError where;
    std::unique_ptr<icu::RegexPattern> compiled(icu::RegexPattern::compile(view(pattern), flags, where, status));
    // An invalid pattern ends the program here, so the other methods can rely on a compiled one.
    if (U_FAILURE(status))
        qFatal("pattern \"%s\": %s", qUtf8Printable(pattern), u_errorName(status));
    m_pattern = std::make_shared<const Pattern>(Pattern { std::move(compiled) });
}

std::optional<Regex::Match> Regex::first(const QString& text, qsizetype from) const
{
    const icu::UnicodeString subject = view(text);
    const auto matcher = m_pattern->matcher(subject);
    UErrorCode status = U_ZERO_ERROR;
    // A `from` outside the text sets the status and counts as no match.
    if (!matcher->find(from, status) || U_FAILURE(status))
        return std::nullopt;
    return groups(*matcher);
}

std::vector<Regex::Match> Regex::all(const QString& text) const
{
    const icu::UnicodeString subject = view(text);
    const auto matcher = m_pattern->matcher(subject);
    std::vector<Match> matches;
    // Each search goes on after the last match, so matches do not overlap.
    while (matcher->find())
        matches.push_back(groups(*matcher));
    return matches;
}

QString Regex::replaced(const QString& text, const QString& replacement) const
{
    const icu::UnicodeString subject = view(text);
    UErrorCode status = U_ZERO_ERROR;
    // ICU reads "$" and "\" in the replacement as syntax; text to be taken literally goes through
    // the overload with a function.
    return string(m_pattern->matcher(subject)->replaceAll(view(replacement), status));
}

QString Regex::replaced(const QString& text, const std::function<QString(const Match&)>& replacement) const
{
    QString result;
    qsizetype copied = 0;
    // Positions refer to the original text, so the gaps are copied from there and the replacements
    // put between them. With \d+ and "#", "a1b22" is built as "a", "#", "b", "#" and an empty
    // rest.
    for (const Match& match : all(text)) {
        result += QStringView(text).mid(copied, match[0].at - copied);
        result += replacement(match);
        copied = match[0].at + match[0].length;
    }
    return result += QStringView(text).mid(copied);
}

QString escaped(const QString& literal)
{
    static const Regex syntax(R"(([\\\[\](){}^$|*+?.&#-]))");
    // The doubled backslash yields one, followed by the character found: "a.b" becomes "a\.b".
    return syntax.replaced(literal, QString(R"(\\$1)"));
}

std::vector<qsizetype> characterBoundaries(const QString& text)
{
    const icu::UnicodeString subject = view(text);
    const auto characters = iterator(icu::BreakIterator::createCharacterInstance, subject);
    std::vector<qsizetype> boundaries;
    // An "e" with a separate accent, followed by "x", gives 0, 2, 3. An empty text gives a single
    // 0, so the list has at least one entry and characterCount can subtract one.
    for (int32_t at = characters->first(); at != icu::BreakIterator::DONE; at = characters->next())
        boundaries.push_back(at);
    return boundaries;
}

qsizetype characterCount(const QString& text)
{
    return qsizetype(characterBoundaries(text).size()) - 1;
}

QStringList characters(const QString& text)
{
    const std::vector<qsizetype> boundaries = characterBoundaries(text);
    QStringList characters;
    // Each character lies between two neighbouring boundaries; an empty text has no such pair.
    for (size_t next = 1; next < boundaries.size(); ++next)
        characters += text.mid(boundaries[next - 1], boundaries[next] - boundaries[next - 1]);
    return characters;
}

QString lastCharacters(const QString& text, qsizetype count)
{
    const std::vector<qsizetype> boundaries = characterBoundaries(text);
    // Counts back from the last entry and stops at the first. With boundaries 0, 2, 3 and a count
    // of 1 the index is 3 - 1 - 1 = 1, so the text from 2 is returned. The count must not be
    // negative.
    return text.mid(boundaries[size_t(std::max<qsizetype>(0, qsizetype(boundaries.size()) - 1 - count))]);
}

QString wholeCharacters(const QString& text, qsizetype from, qsizetype to)
{
    if (from <= 0)
        return text.left(to);
    const icu::UnicodeString subject = view(text);
    const auto characters = iterator(icu::BreakIterator::createCharacterInstance, subject);
    // Finds the first boundary at or after `from`. With boundaries 0, 2, 3 and `from` 1 it looks
    // after 0 and starts at 2. The end is not moved: the text is cut at `to` even inside a
    // character.
    const qsizetype start = characters->following(int32_t(from - 1));
    return start >= 0 && start < to ? text.mid(start, to - start) : QString();
}

bool isAlphabetic(QChar unit)
{
    return u_isUAlphabetic(unit.unicode());
}

bool isNumeric(QChar unit)
{
    return u_getIntPropertyValue(unit.unicode(), UCHAR_NUMERIC_TYPE) != U_NT_NONE;
}

bool isKanaOrIdeograph(char32_t character)
{
    // Both ends of a range belong to it. The last range lies beyond 16 bits, so a surrogate pair
    // has to be joined into one character before the call.
    constexpr std::pair<char32_t, char32_t> ranges[] = { { 0x2E80, 0x2FDF }, { 0x3000, 0x30FF }, { 0x31F0, 0x31FF },
        { 0x3400, 0x4DBF }, { 0x4E00, 0x9FFF }, { 0xF900, 0xFAFF }, { 0xFF00, 0xFFEF }, { 0x20000, 0x3FFFF } };
    return std::ranges::any_of(
        ranges, [character](const auto& range) { return character >= range.first && character <= range.second; });
}

std::vector<Span> words(const QString& text)
{
    const icu::UnicodeString subject = view(text);
    const auto breaks = iterator(icu::BreakIterator::createWordInstance, subject);
    std::vector<Span> found;
    int32_t from = breaks->first();
    // The iterator also stops around spaces and punctuation; the rule status tells what the piece
    // just passed was. "Hi, you" has four pieces, of which {0, 2} and {4, 3} are kept.
    for (int32_t to = breaks->next(); to != icu::BreakIterator::DONE; from = to, to = breaks->next())
        if (breaks->getRuleStatus() >= UBRK_WORD_NONE_LIMIT)
            found.push_back({ from, to - from });
    return found;
}

std::vector<Span> sentences(const QString& text)
{
    const icu::UnicodeString subject = view(text);
    const auto breaks = iterator(icu::BreakIterator::createSentenceInstance, subject);
    std::vector<Span> found;
    int32_t from = breaks->first();
    // Every piece is kept, so the spans touch and cover the whole text. Spaces after a sentence
    // belong to it: "Stop! Go." gives {0, 6} and {6, 3}.
    for (int32_t to = breaks->next(); to != icu::BreakIterator::DONE; from = to, to = breaks->next())
        found.push_back({ from, to - from });
    return found;
}

std::optional<QString> localeName(const QString& tag, const QString& interfaceLocale)
{
    icu::UnicodeString name;
    const icu::Locale named = locale(tag);
    named.getDisplayName(locale(interfaceLocale), name);
    // ICU answers with the code itself when it knows no name, so a name equal to the code counts
    // as unknown, as does a tag without a language.
    if (!*named.getLanguage() || name == icu::UnicodeString(named.getName()))
        return std::nullopt;
    return string(name);
}

std::optional<QString> languageName(const QString& code, const QString& interfaceLocale)
{
    icu::UnicodeString name;
    const icu::Locale named = locale(code);
    named.getDisplayLanguage(locale(interfaceLocale), name);
    // The same test for the language alone.
    if (name.isEmpty() || name == icu::UnicodeString(named.getLanguage()))
        return std::nullopt;
    return string(name);
}

QString timeAgo(qint64 seconds, const QString& interfaceLocale)
{
    struct Unit {
        qint64 seconds;
        URelativeDateTimeUnit name;
    };
    constexpr qint64 kDay = 86400;
    constexpr Unit kUnits[] = { { 365 * kDay, UDAT_REL_UNIT_YEAR }, { 30 * kDay, UDAT_REL_UNIT_MONTH },
        { 7 * kDay, UDAT_REL_UNIT_WEEK }, { kDay, UDAT_REL_UNIT_DAY }, { 3600, UDAT_REL_UNIT_HOUR },
        { 60, UDAT_REL_UNIT_MINUTE }, { 1, UDAT_REL_UNIT_SECOND } };
    // The units run from large to small and the first that fits is taken. The search leaves out
    // the last entry, so when none fits its end is the second, which serves for 0 to 59 and for
    // negative values.
    const Unit* unit = std::find_if(
        std::begin(kUnits), std::end(kUnits) - 1, [seconds](const Unit& unit) { return seconds >= unit.seconds; });

    UErrorCode status = U_ZERO_ERROR;
    icu::UnicodeString text;
    // Whole units only, negated because ICU takes the past as negative: 200 seconds are 200 / 60 =
    // 3 minutes, passed as -3.
    icu::RelativeDateTimeFormatter(locale(interfaceLocale), status)
        .format(double(-(seconds / unit->seconds)), unit->name, text, status);
    return string(text);
}

QString capitalized(const QString& text, const QString& localeTag)
{
    // An empty text has only one boundary, so the index 1 below would be out of range.
    if (text.isEmpty())
        return text;
    const qsizetype first = characterBoundaries(text)[1];
    icu::UnicodeString head(reinterpret_cast<const char16_t*>(text.constData()), int32_t(first));
    // Upper case may be longer than the original, as "ß" becomes "SS", so the rest is cut by the
    // old length.
    return string(head.toUpper(locale(localeTag))) + text.mid(first);
}

QString likelyScript(const QString& tag)
{
    UErrorCode status = U_ZERO_ERROR;
    icu::Locale full = locale(tag);
    // Fills in only what the tag leaves open: "sr" gets "Cyrl", while "sr-Latn" keeps "Latn".
    full.addLikelySubtags(status);
    return full.getScript();
}

QString withLikelyRegion(const QString& language)
{
    UErrorCode status = U_ZERO_ERROR;
    icu::Locale full = locale(language);
    // Replaces older or alternative codes first, so that the likely region is looked up for the
    // usual one.
    full.canonicalize(status);
    full.addLikelySubtags(status);
    const QString region = full.getCountry();
    // A script in the tag helps to choose the region but is left out of the result: "zh-Hant"
    // becomes "zh-TW". A region already given is kept.
    return QString(full.getLanguage()) + '-' + (region.isEmpty() ? "001" : region);
}

}
