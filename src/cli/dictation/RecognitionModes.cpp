/*
 * Command-line modes that run speech recognition on an audio file, and one that compares two given
 * texts. Each audio mode reads its arguments, makes an engine of its own, prints the outcome with
 * its timing and returns an exit status. Where an engine is warmed, that happens before the
 * stopwatch starts, so the printed time leaves the warm-up out.
 */
#include <algorithm>

#include "cli/Modes.h"
#include "cli/Print.h"
#include "foundation/Stopwatch.h"
#include "foundation/settings/PrefsStore.h"
#include "foundation/text/BareWord.h"
#include "foundation/text/Numbers.h"
#include "platform/sound/Sound.h"
#include "recognition/HeardCheck.h"
#include "recognition/MixedSpeech.h"
#include "recognition/WhisperEngine.h"

namespace Modes {

namespace {

using Failure = WhisperEngine::Failure;

// An engine of the mode's own, which lets go of the model at the end.
struct Engine : WhisperEngine {
    // As a destructor this covers every return from a mode, the early ones after a failure
    // included.
    ~Engine() { unload(); }
};

// Drops empty parts but does not trim: "en,,ko" gives "en" and "ko", while "en, ko" keeps the
// blank before "ko".
QStringList codes(const QString& list)
{
    return list.split(',', Qt::SkipEmptyParts);
}

// Trims each part and drops those left empty, but keeps blanks inside a term: "New York, , Seoul"
// gives "New York" and "Seoul".
QStringList terms(const QString& list)
{
    QStringList found;
    for (const QString& part : list.split(',')) {
        if (const QString term = part.trimmed(); !term.isEmpty())
            found += term;
    }
    return found;
}

// Prints both lists for a reader to compare; nothing here affects the exit status of align().
// Recognised words pass through bareWord(), while the expected ones are only split at spaces.
void compareWords(const QString& expected, const std::vector<TimedText>& words)
{
    const QStringList wanted = expected.split(' ', Qt::SkipEmptyParts);
    QStringList got;
    for (const TimedText& word : words)
        got += bareWord(word.text);
    print(QString("\nexpected %1 words, recognised %2").arg(wanted.size()).arg(got.size()));
    print("expected: " + wanted.join(" | "));
    print("got:      " + got.join(" | "));
}

}

int align(const Arguments& arguments)
{
    const std::optional<QString> file = arguments.value("--align");
    if (!file)
        return complain("usage: --align <audio> [lang] [expected text]", kUsage);
    // The optional values are told apart by position, so an expected text can be given only after
    // a language.
    const QString language = arguments.text("--align", 2).value_or("ko");
    const QString expected = arguments.text("--align", 3).value_or(QString());

    Engine engine;
    const Stopwatch watch;
    const auto aligned = engine.align(*file, language);
    if (const auto* failure = std::get_if<Failure>(&aligned))
        return complain("align failed: " + failure->caseName(), 1);
    const double elapsed = watch.seconds();
    const auto& words = std::get<std::vector<TimedText>>(aligned);
    // If the file cannot be read here, the duration is 0, and a word that ends after 0.25 s then
    // fails the range check below.
    const std::optional<platform::Sound> sound = platform::readSound(*file);
    const double duration = sound ? sound->seconds() : 0;

    // The floor of 0.001 s keeps the division from hitting zero. 10 s of audio aligned in 2 s
    // prints as 5.0x.
    print(QString::asprintf("audio %.2fs · aligned in %.2fs (%.1fx realtime) · %d words", duration, elapsed,
        duration / std::max(elapsed, 0.001), int(words.size())));
    for (const TimedText& word : words)
        print(QString::asprintf("  %5.2f–%5.2f  %s", word.start, word.end, qUtf8Printable(word.text)));
    if (!expected.isEmpty())
        compareWords(expected, words);

    // Only start times are compared, and equal ones count as sorted, so words may overlap.
    const bool isMonotonic = std::ranges::is_sorted(words, {}, &TimedText::start);
    // Leaves a quarter of a second of tolerance at the end: with 3.00 s of audio, a word that ends
    // at 3.20 s passes and one at 3.30 s does not.
    const bool isWithin =
        std::ranges::all_of(words, [&](const TimedText& word) { return word.end <= duration + 0.25; });
    print("monotonic=" + truth(isMonotonic) + " within-audio=" + truth(isWithin));
    // An empty list counts as sorted and within the audio, so it needs a test of its own to fail
    // the mode.
    return isMonotonic && isWithin && !words.empty() ? 0 : 1;
}

int transcribe(const Arguments& arguments)
{
    const std::optional<QString> file = arguments.value("--transcribe");
    if (!file)
        return complain("usage: --transcribe <audio-file> [language|auto]", kUsage);
    const QString language = arguments.text("--transcribe", 2).value_or("en");
    const QStringList mixed = codes(arguments.value("--mixed").value_or(QString()));
    const bool showsScores = arguments.has("--scores");

    Engine engine;
    engine.warm();     // a failure shows in decoding
    const Stopwatch watch;
    WhisperEngine::Prompt prompt;
    prompt.vocabulary = MixedSpeech::vocabulary(terms(arguments.value("--vocab").value_or(QString())), mixed, language);
    // A prompt given by hand replaces the style derived from the mixed languages; the vocabulary
    // above applies either way.
    prompt.style = arguments.value("--prompt");
    if (!prompt.style)
        prompt.style = MixedSpeech::style(mixed, language);
    prompt.countTokens = showsScores;

    const std::optional<std::vector<float>> samples = WhisperEngine::pcm16k(*file);
    // Audio that could not be read is turned into a decoding failure, so that both cases leave
    // through the one error path below.
    const auto result =
        samples ? engine.decode(*samples, language, prompt) : Failure { Failure::Kind::DecodeFailed, {} };
    if (const auto* failure = std::get_if<Failure>(&result))
        return complain("error: " + failure->localizedDescription(), 1);

    const auto& decode = std::get<WhisperEngine::Decode>(result);
    print(QString::asprintf("transcribed in %.2fs (language=%s)", watch.seconds(), qUtf8Printable(language)));
    if (showsScores)
        print(QString::asprintf("no_speech=%.2f avg_logprob=%.2f tokens=%d prompt_tokens=%d",
            double(decode.noSpeechProb), double(decode.avgLogprob), decode.tokens, decode.promptTokens));
    print(decode.text);
    return 0;
}

int detectLanguage(const Arguments& arguments)
{
    const std::optional<QString> file = arguments.value("--detect-language");
    if (!file)
        return complain("usage: --detect-language <audio-file> [codes,comma,separated]", kUsage);
    const std::optional<QString> given = arguments.text("--detect-language", 2);
    // Without codes on the command line, the choice is among the dictation languages in the saved
    // settings.
    const QStringList among = given ? codes(*given) : PrefsStore::load().dictationLanguages();
    const std::optional<std::vector<float>> samples = WhisperEngine::pcm16k(*file);
    if (!samples)
        return complain("error: could not read audio", 1);

    Engine engine;
    engine.warm();
    const Stopwatch watch;
    // Having no guess is not an error here: an entry with the code "nil" is printed in its place,
    // and the exit status stays 0.
    const auto guess = engine.detectLanguage(*samples, among, false)
                           .value_or(WhisperEngine::LanguageGuess { .code = "nil", .declaredP = 0 });
    QString line = QString::asprintf("detected %s (p=%.2f share=%.2f) among [%s] in %.2fs; declared sum %.3f",
        qUtf8Printable(guess.code), double(guess.probability), double(guess.share), qUtf8Printable(among.join(',')),
        watch.seconds(), double(guess.declaredP));
    if (guess.undeclared)
        line +=
            QString::asprintf("; undeclared %s p=%.2f", qUtf8Printable(*guess.undeclared), double(guess.undeclaredP));
    print(line);
    return 0;
}

int compareHeard(const Arguments& arguments)
{
    const std::optional<QString> said = arguments.value("--compare-heard");
    const std::optional<QString> heard = arguments.value("--compare-heard", 2);
    if (!said || !heard) {
        print("usage: --compare-heard <said> <heard>");
        return kUsage;
    }
    const std::optional<QString> problem = HeardCheck::compare(*said, *heard);
    print(problem ? "mismatch: " + *problem : QString("ok"));
    // A mismatch shows only in the printed line. The status is 0 for both outcomes, so a script
    // has to read the output.
    return 0;
}

}
