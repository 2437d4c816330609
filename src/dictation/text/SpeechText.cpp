/*
 * Turns the recogniser's raw text into what is typed. `clean` is a chain in which each step works
 * on the result of the one before, and an annotation or a text without letters and digits ends it
 * early with an empty string. The patterns are static locals, compiled at their first use and then
 * shared by the calls.
 */
#include "dictation/text/SpeechText.h"

#include <algorithm>
#include <map>

#include "dictation/text/KnownTerms.h"
#include "dictation/text/KoreanNumbers.h"
#include "dictation/text/Phrases.h"
#include "foundation/Log.h"
#include "platform/text/Unicode.h"

using platform::unicode::Regex;

namespace {

constexpr std::pair<const char*, const char*> kFillers[] = {
    { "en", "um|umm|uh|uhh|uhm|erm" },
    { "ko", "음|으음|어" },
    { "ja", "えー|えーと|えっと|えーっと|ええと|あのー|うーん|うーんと" },
    { "zh", "嗯|呃" },
    { "de", "äh|ähm|öh|öhm" },
    { "fr", "euh|heu" },
    { "es", "eh|ehm" },
};

// A filler takes with it the marks that would be left over. In this order; %1 is the filler.
constexpr const char* kFillerPlaces[] = {
    R"(%1(?:[,、，…]|\.\.\.) *)",
    R"((?:^|(?<=[.!?] )|(?<=[。！？]))%1[.!?。！？]+ *)",     // a sentence of its own
    R"([,、，]? *%1(?=[.!?。！？]|$))",
    R"(%1 *)",
};

// A language without a row in `kFillers` keeps its text, apart from blanks at the ends.
QString withoutFillers(QString text, const QString& language)
{
    static const auto patterns = [] {
        std::map<QString, std::vector<Regex>> compiled;
        for (const auto& [code, words] : kFillers) {
            // The lookarounds keep a filler from matching inside a word: "um" stays in "album" and
            // "um-hm". They also make "umm" match whole, though "um" is tried first.
            const QString filler = QString(R"((?<![\p{L}\p{N}_'’\-])(?:%1)(?![\p{L}\p{N}_'’\-]))").arg(words);
            for (const char* place : kFillerPlaces)
                compiled[code].emplace_back(QString(place).arg(filler), Regex::CaseInsensitive);
        }
        return compiled;
    }();
    if (const auto found = patterns.find(language); found != patterns.end()) {
        // The order matters. In "Yes, um." the third pattern takes ", um" and leaves "Yes."; the
        // last one, if it came first, would leave "Yes, .".
        for (const Regex& pattern : found->second)
            text = pattern.replaced(text, QString());
    }
    return text.trimmed();
}

bool isOnlyAnnotations(const QString& text)
{
    // Matches when nothing stands outside the marks: "(laughs) [music]" does, "(laughs) yes" does
    // not, nor does an empty text.
    static const Regex annotations(R"(^(?:(?:\*[^*]*\*|\([^)]*\)|\[[^\]]*\]|（[^）]*）|【[^】]*】|♪.*+) *)++$)");
    return annotations.contains(text);
}

std::optional<Regex::Match> firstLetterOrDigit(const QString& text)
{
    static const Regex letterOrDigit(R"([\p{L}\p{N}])");
    return letterOrDigit.first(text);
}

// "iPhone" and "3rd" stay as they are.
QString withCapital(const QString& text, qsizetype start, const QString& language)
{
    const QString firstWord = text.mid(start).section(' ', 0, 0);
    // Looks at the whole first word, as the capital in "iPhone" is not its first letter.
    if (text[start].isNumber() || std::ranges::any_of(firstWord, [](QChar letter) { return letter.isUpper(); }))
        return text;
    return text.left(start) + platform::unicode::capitalized(text.mid(start), language);
}

}

bool SpeechText::holdsWords(const QString& text)
{
    // Both tests are needed: "[music]" has letters, and "..." is no annotation.
    return firstLetterOrDigit(text) && !isOnlyAnnotations(text);
}

QString SpeechText::clean(const QString& text, const Prefs& prefs, const QString& language, bool quiet)
{
    QString result = text.simplified();
    if (prefs.removeFillers)
        result = withoutFillers(result, language);
    // Comes after the fillers, since "um [music]" is a mere annotation once "um" is gone.
    if (isOnlyAnnotations(result)) {
        if (!quiet)
            Log::write(QString("dictation: dropped a sound annotation (%1 chars)").arg(result.size()));
        return {};
    }
    const std::optional<Regex::Match> start = firstLetterOrDigit(result);
    if (!start)
        return {};

    // Comes before the terms and replacements, so that one at the start of the text keeps the case
    // it is written in.
    result = withCapital(result, start->front().at, language);
    if (language == "ko")
        result = KoreanNumbers::apply(result);
    result = KnownTerms::apply(result, language, prefs.vocabularyTerms());
    // A later pair also sees what an earlier one has put in.
    for (const auto& [phrase, replacement] : prefs.replacementPairs())
        result = replacingPhrase(result, phrase, replacement, platform::unicode::isAsciiLetterOrDigit);
    return result.simplified();
}
