/*
 * Decides whether a captured text may go along as context, trims it to a token budget, and judges
 * from the decoded text whether the context leaked into it. plan runs before the decode, fit while
 * the prompt is made, and the echo and script tests after it. Copying is measured on the output of
 * letters(), so case, spaces and punctuation make no difference.
 */
#include "dictation/context/ContextPrompt.h"

#include <algorithm>

#include "platform/text/Unicode.h"

using LanguageRouter::CharScript;

namespace ContextPrompt {

namespace {

constexpr float kNoSpeechThreshold = 0.6F;     // the large model never reaches it
constexpr float kNoise = -1;     // it is less sure of what it hears in noise
constexpr double kSoundsLikeFloor = 0.65;
constexpr double kOpeningSoundsLikeFloor = 0.9;
constexpr int kLeastCopied = 2;     // letters

bool isDecided(const QString& language)
{
    return !language.isEmpty() && language != "auto";
}

// Must return less than it was given, or the loop in fit would not end. Where dropToBoundary cuts
// nothing or everything, a tenth goes from the front, but at least one character: 50 keep 45, and
// 5 keep 4.
QString shortened(const QString& text)
{
    const QString cut = dropToBoundary(text);
    if (!cut.isEmpty() && cut.size() < text.size())
        return cut;
    const qsizetype count = platform::unicode::characterCount(text);
    return platform::unicode::lastCharacters(text, count - std::max<qsizetype>(count / 10, 1));
}

}

Outcome plan(const Capture& capture, const QString& language)
{
    Outcome outcome { capture, language };
    if (!capture.text)
        outcome.skip = capture.skip.value_or(Skip::NoField);
    else if (languageMatches(*capture.text, language))
        outcome.sent = capture.text;
    else
        outcome.skip = Skip::LanguageMismatch;
    return outcome;
}

std::optional<QString> fit(const QString& text, int budget, const std::function<int(const QString&)>& count)
{
    QString rest = budget > 0 ? text : QString();
    while (!rest.isEmpty() && count(rest) > budget)
        rest = shortened(rest).trimmed();
    // A rest of digits or punctuation alone counts as no context.
    return LanguageRouter::hasLetters(rest) ? std::optional(rest) : std::nullopt;
}

std::optional<CharScript> dominantScript(const QString& text)
{
    std::map<CharScript, double> totals;
    for (const char32_t character : text.toStdU32String())
        if (const CharScript script = LanguageRouter::script(character); script != CharScript::Neutral)
            totals[script] += LanguageRouter::weight(script);
    // As soon as there is any kana, the weight of the ideographs moves over to it; text with
    // ideographs alone stays Han.
    if (totals.contains(CharScript::Kana))
        totals[CharScript::Kana] += std::exchange(totals[CharScript::Han], 0);
    // On a tie the script that comes first in CharScript wins. Text with neutral characters only
    // has no script, and languageMatches then refuses it.
    const auto most = std::ranges::max_element(totals, {}, [](const auto& total) { return total.second; });
    return most == totals.end() ? std::nullopt : std::optional(most->first);
}

bool languageMatches(const QString& text, const QString& language)
{
    const std::optional<CharScript> script = dominantScript(text);
    return isDecided(language) && script && LanguageRouter::scripts(language).contains(*script);
}

bool inForeignScript(const QString& text, const QString& language)
{
    // An undecided language makes nothing foreign here, whereas languageMatches lets no context
    // through for it.
    return isDecided(language) && !LanguageRouter::canRead(language, text);
}

bool isEcho(const QString& text, const QString& context, float noSpeechProb, float avgLogprob)
{
    // Any one of three signs is enough. Copying is judged from four letters up: of 10 letters, a
    // run of 8 found in the context is an echo, a run of 7 is not.
    const QStringList said = letters(text);
    return noSpeechProb >= kNoSpeechThreshold || avgLogprob < kNoise
        || (said.size() >= 4 && copiedRun(said, letters(context)) >= 0.8 * double(said.size()));
}

bool mayCopy(const QString& text, const QString& context)
{
    // Spares a second decode: echoedChanges needs a run of this length in the new words, so
    // without one in the whole text it could find nothing.
    return copiedRun(letters(text), letters(context)) >= kLeastCopied;
}

Changes echoedChanges(const Changes& changes, const QString& context)
{
    const QStringList written = letters(context), opening = letters(context.simplified().section(' ', 0, 0));
    const auto holdsOpening = [&](const QStringList& letters) {
        return std::search(letters.begin(), letters.end(), opening.begin(), opening.end()) != letters.end();
    };
    Changes echoed;
    std::ranges::copy_if(changes, back_inserter(echoed), [&](const Change& change) {
        const QStringList before = letters(change.before), after = letters(change.after);
        // The recogniser likes to begin a take with the heading of its context.
        const bool takesUpOpening = opening.size() >= kLeastCopied && holdsOpening(after) && !holdsOpening(before);
        // The new words must hold a run from the context that the old ones lack, and must sound
        // too different to be a mere respelling. At a likeness of 0.8 a change passes, unless it
        // brings in the first word of the context, where 0.9 is needed.
        return copiedRun(after, written, before) >= kLeastCopied
            && soundsLike(change.before, change.after) < (takesUpOpening ? kOpeningSoundsLikeFloor : kSoundsLikeFloor);
    });
    return echoed;
}

}
