/*
 * Speaks a known sentence in a system voice and lets the recogniser listen to it, so that what is
 * heard can be compared with what was said and when. The sentence is written to a WAV file, which
 * the readings align, and read back as samples, which the dictations decode. One engine serves the
 * checks in turn and is unloaded at the end. Without the test home the suite does nothing, and
 * without samples it stops after the first check.
 */
#include <atomic>
#include <cmath>

#include <QScopeGuard>

#include "foundation/AppPaths.h"
#include "platform/tasks/MainLoop.h"
#include "platform/tasks/SerialQueue.h"
#include "reading/speech/RunSynthesizer.h"
#include "recognition/WhisperEngine.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/Await.h"
#include "selfcheck/support/TestHome.h"
#include "selfcheck/support/UnitTests.h"

using UnitTests::check;

namespace {

// The timing and decoding checks compare with this text letter by letter, full stop included.
const QString kText = "Please send the report to David.";
constexpr double kSilenceBefore = 2.5;
constexpr double kSilenceAfter = 0.5;

// The text in a system voice, with silence around it.
std::optional<AudioRun> say(const QString& text)
{
    const LanguagePref english { "en-US", Provider::Apple, "espeak.en-us" };
    std::optional<AudioRun> run = await([&] { return RunSynthesizer::synthesize(text, 0, english, true); });
    if (!run)
        return std::nullopt;
    std::vector<float>& samples = run->sound.samples;
    // Zeros are silence. At 24,000 samples a second, for example, 2.5 s would be 60,000 of them.
    samples.insert(samples.begin(), size_t(kSilenceBefore * run->sound.sampleRate), 0);
    // What resize() adds to a vector of floats is zero, so this is the silence at the end.
    samples.resize(samples.size() + size_t(kSilenceAfter * run->sound.sampleRate));
    // The times of the words were counted from the start of the speech. They have to move with it,
    // or timesWords() would find each word 2.5 s off.
    for (Word& word : run->words)
        word.start += kSilenceBefore;
    return run;
}

void timesWords(WhisperEngine& engine, const QString& file, const AudioRun& said)
{
    const auto aligned = engine.align(file, "en");
    const auto* heard = std::get_if<std::vector<TimedText>>(&aligned);
    QStringList words;
    double furthest = 0;
    // Starts out false when the alignment failed, so that a loop that never runs does not pass for
    // success.
    bool isInside = heard != nullptr;
    for (size_t index = 0; heard && index < heard->size(); ++index) {
        const TimedText& word = (*heard)[index];
        words += word.text;
        isInside = isInside && word.start <= word.end && word.end <= said.sound.seconds();
        // A word heard beyond the spoken ones has no partner to be measured against. It does not
        // go unnoticed, as the joined text then differs from kText.
        if (index < said.words.size())
            furthest = std::max(furthest, std::abs(word.start - said.words[index].start));
    }
    check("a sentence is heard word by word", words.join(' ') == kText, [&] { return words.join(" | "); });
    check("the words lie in the sound, each near where it was said", isInside && furthest <= 0.5,
        [&] { return QString("%1 s off").arg(furthest); });
}

// Queues eight readings, waits until one is done and then asks for a dictation from this thread.
// The number of readings finished when the dictation returns tells whether it had to wait its
// turn: in plain order it would be near eight, and up to four are allowed.
void servesDictationFirst(WhisperEngine& engine, const QString& file, std::span<const float> samples)
{
    constexpr int kReadings = 8;
    // Counted up on background threads and read on this one, hence atomic. A reading counts when
    // align() returns, whatever its result.
    std::atomic<int> aligned = 0;
    for (int reading = 0; reading < kReadings; ++reading) {
        platform::inBackground([&] {
            engine.align(file, "en");
            ++aligned;
        });
    }
    platform::turnUntil([&] { return aligned > 0; }, 60);
    engine.decode(samples, "en", {});
    const int before = aligned;
    check("a dictation goes ahead of waiting readings", before <= kReadings / 2,
        [&] { return QString("%1 of %2 went first").arg(before).arg(kReadings); });
    // The jobs hold references to aligned and to the caller's engine, which is why the rest of the
    // readings are waited for here.
    platform::turnUntil([&] { return aligned == kReadings; }, 60);
}

void decodes(WhisperEngine& engine, std::span<const float> samples)
{
    WhisperEngine::Prompt prompt;
    prompt.vocabulary = { "David" };
    prompt.style = "A style.";
    prompt.countTokens = true;
    int room = 0;
    prompt.context = [&](int budget, const WhisperEngine::Prompt::CountTokens& count) {
        // The budget offered to the context is what the glossary leaves of the prompt window. If
        // the window were 200 tokens and the glossary took 6, the budget would be 194 and the sum
        // 200 again. The style has no part in this sum. If the callback is not called, room stays
        // 0 and the check fails.
        room = budget + count("Glossary: David. ");
        return "Earlier text.";
    };
    const auto result = engine.decode(samples, "en", prompt);
    const auto* decode = std::get_if<WhisperEngine::Decode>(&result);
    check("a take is written down", decode && decode->text == kText, [&] { return decode ? decode->text : "failed"; });
    check("speech is no silence, whatever was heard before", decode && decode->noSpeechProb < 0.2F);
    // The prompt must count more tokens than the context alone, since the glossary is in it too.
    check("glossary and context share the prompt",
        decode && room == WhisperEngine::kPromptWindow && decode->context == "Earlier text."
            && decode->promptTokens > decode->contextTokens && decode->contextTokens > 0,
        [&] { return QString::number(room); });
}

void choosesAmongDeclaredLanguages(WhisperEngine& engine, std::span<const float> samples)
{
    // The sound is English in each case. A single declared language is taken even so, without a
    // word about English, and a code that is no language does not get in the way of the others.
    const std::pair<QStringList, QString> cases[] = {
        { { "ko", "en" }, "en" },
        { { "ko" }, "ko" },
        { { "xx", "en" }, "en" },
    };
    for (const auto& [declared, expected] : cases) {
        const auto guess = engine.detectLanguage(samples, declared, true);
        check("English among " + declared.join(", "), guess && guess->code == expected && !guess->undeclared,
            [&] { return guess ? guess->code : "none"; });
    }
    // With two declared languages and neither of them spoken, the guess still is one of the two,
    // but it names English as undeclared and gives the declared ones next to no probability.
    const auto foreign = engine.detectLanguage(samples, { "ko", "ja" }, true);
    check("English that is not declared is told apart",
        foreign && QStringList { "ko", "ja" }.contains(foreign->code) && foreign->undeclared == "en"
            && foreign->declaredP < 0.02F);
}

void refusesShortSound(WhisperEngine& engine, std::span<const float> samples)
{
    // A result other than this kind of failure counts as long enough, be it text or another
    // failure.
    const auto isTooShort = [&](size_t length) {
        const auto result = engine.decode(samples.first(length), "en", {});
        const auto* failure = std::get_if<WhisperEngine::Failure>(&result);
        return failure && failure->kind == WhisperEngine::Failure::Kind::TooShort;
    };
    check("the shortest take is 4,801 samples long", isTooShort(4800) && !isTooShort(4801));
    // At 16,000 samples a second 0.8 s is 12,800 samples, and one more is enough. These samples
    // come from the 2.5 s of silence in front, so it is the length that decides here and not the
    // speech.
    check("a language takes more than 0.8 s to tell",
        !engine.detectLanguage(samples.first(12800), { "en", "ko" }, true)
            && engine.detectLanguage(samples.first(12801), { "en", "ko" }, true));
}

}

// With the speech model of the test home.
void Suites::speechRecognition()
{
    if (!TestHome::isThere())
        return;
    const std::optional<AudioRun> said = say(kText);
    const std::optional<QString> file = said ? RunSynthesizer::writeWAV(said->sound) : std::nullopt;
    // Each step runs only if the one before gave something, so the check below stands for all
    // three.
    const std::optional<std::vector<float>> samples = file ? WhisperEngine::pcm16k(*file) : std::nullopt;
    check("a sentence is spoken for the recogniser", samples.has_value());
    if (!samples)
        return;
    // The checks below read the file by its name, so it is removed only when the suite returns.
    // The engine is declared later and therefore goes first.
    const auto removeFile = qScopeGuard([&] { RunSynthesizer::removeWAV(*file); });

    WhisperEngine engine;
    timesWords(engine, *file, *said);
    decodes(engine, *samples);
    choosesAmongDeclaredLanguages(engine, *samples);
    refusesShortSound(engine, *samples);
    servesDictationFirst(engine, *file, *samples);
    engine.unload();
}
