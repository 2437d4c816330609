/*
 * Feeds made-up sound to a live speech stream and checks which words it tells, when, and at what
 * times. The recogniser is replaced by a script, so the outcome depends only on how the stream
 * cuts the sound, which guesses it compares and what it drops. Sound goes in through hear(),
 * guess() asks for a guess, the answers come from the script in order, and each list of words told
 * is recorded by language. How a text is divided into timed words is checked on its own first.
 */
#include "recognition/SpeechStream.h"

#include <cmath>

#include "selfcheck/Suites.h"
#include "selfcheck/support/Describe.h"
#include "selfcheck/support/UnitTests.h"

using UnitTests::check;

namespace {

constexpr int kRate = 16000;

// A stream whose recogniser answers from a script: first the English text, then the Japanese one, with "|" between.
struct Scripted {
    explicit Scripted(const QStringList& answers)
        : script(answers)
    {
    }

    // Syllables with short gaps between them; a level of 0 is a quiet room.
    void hears(double seconds, float level = 0.1F)
    {
        std::vector<float> samples(size_t(std::lround(seconds * kRate)));
        // Each 1600 samples, a tenth of a second, begin with 320 of near silence. The sign changes
        // with every sample, so the sound swings around zero, and at level 0 the gaps and
        // syllables are equally faint.
        for (size_t at = 0; at < samples.size(); ++at)
            samples[at] = (at % 1600 < 320 ? 0.0005F : level + 0.0005F) * (at % 2 ? 1.0F : -1.0F);
        stream.hear(samples);
    }

    void hearsAndGuesses(double seconds, float level = 0.1F)
    {
        hears(seconds, level);
        stream.guess();
    }

    // The whole history has to match, so a list told twice or too early fails as well.
    void tells(const QString& name, const QStringList& expected, const QString& language = "en")
    {
        check(name, told[language] == expected, [&] { return UnitTests::described(told[language]); });
    }

    QStringList script;
    std::vector<double> decoded;     // seconds
    std::map<QString, QStringList> told;
    std::vector<LiveWord> words;     // the English ones
    // Declared last because its callbacks use the members above: they exist before it does and
    // outlive it. The callbacks hold this, so a Scripted must stay where it was made.
    SpeechStream stream { { "en", "ja" },
        [this](std::span<const float> samples) {
            // Recorded before the answer is looked up, so the first call reads entry 0. Beyond the
            // end of the script the answer is empty. The added "|" gives even "Thanks" two parts,
            // the second one empty.
            decoded.push_back(double(samples.size()) / kRate);
            return (script.value(qsizetype(decoded.size() - 1)) + '|').split('|').first(2);
        },
        [this](const QString& language, const std::vector<LiveWord>& all) {
            QString& text = told[language].emplace_back();
            for (const LiveWord& word : all)
                text += word.text;
            if (language == "en")
                words = all;
        } };
};

void guessesMustAgree()
{
    Scripted take({ "Eye.|今日", "I am.|今日は", "I am hear.|今日は良", "i am, her|", "I am here.|今日は良い。", "And|",
        "And so.|" });
    take.hearsAndGuesses(1, 0);
    for (int guess = 0; guess < 4; ++guess)
        take.hearsAndGuesses(0.5);
    take.hearsAndGuesses(1, 0);
    take.hearsAndGuesses(0.5);
    take.hearsAndGuesses(0.5);
    take.tells("stream: what two guesses agree on is told once, after all that is settled",
        { " I am", " I am here.", " I am here. And" });
    take.tells("stream: each language has its own words", { "今日", "今日は", "今日は良い。" }, "ja");
    // The speech starts after 1 s of quiet and lasts 2 s. Another second of quiet puts "And" at 4
    // s.
    check("stream: words begin where the sound does",
        take.words.size() == 4 && std::abs(take.words[0].start - 1) < 0.05 && std::abs(take.words[3].start - 4) < 0.05);
}

void silenceIsNotDecoded()
{
    Scripted room({});
    // Ten clicks of 0.1 s add up to a second of sound, but with a second of quiet after each they
    // must not count together.
    for (int click = 0; click < 10; ++click) {
        room.hearsAndGuesses(0.1);
        for (int pause = 0; pause < 5; ++pause)
            room.hearsAndGuesses(0.2, 0);
    }
    check("stream: silence and clicks are never decoded", room.decoded.empty());

    Scripted breath({ "Thanks", "Thanks", "" });
    breath.hearsAndGuesses(0.6);
    breath.hearsAndGuesses(0.5);
    breath.hearsAndGuesses(1, 0);
    breath.tells("stream: an empty result takes the guess back", { " Thanks", "" });

    // A name left open at the end, as in "[BLANK", is dropped too.
    Scripted noise({ "[typing]", "[typing]", "(music) So *clap* far. [BLANK" });
    noise.hearsAndGuesses(0.6);
    noise.hearsAndGuesses(0.5);
    noise.hearsAndGuesses(1, 0);
    noise.tells("stream: the names of sounds are no words", { " So far." });
}

void longSpeechIsCut()
{
    Scripted take({ "One two.", "Three four.", "Five." });
    // There is no call of guess() here, so the decoding has to come from hearing alone. 12 s in
    // stretches of at most 5 s need three of them.
    take.hears(12);
    take.hears(1, 0);
    take.tells("stream: speech without a pause is cut, and only its end keeps the full stop",
        { " One two", " One two Three four", " One two Three four Five." });
    check("stream: sound that waited costs no guesses, and no stretch is longer than 5 s",
        take.decoded.size() == 3 && std::ranges::max(take.decoded) <= 5);
}

}

void Suites::speechStream()
{
    using Words = std::vector<LiveWord>;
    // The text has 12 characters for 3 s, so each takes 0.25 s. "  you" begins at the seventh, 1 +
    // 6 * 0.25 = 2.5, and the space left over at 3.75.
    check("live words: spread evenly, each with the space before it",
        LiveWord::words(" hello  you ", 1, 3) == Words { { " hello", 1 }, { "  you", 2.5 }, { " ", 3.75 } });
    check("live words: each kana and ideograph begins one",
        LiveWord::words("は日aい", 0, 4) == Words { { "は", 0 }, { "日a", 1 }, { "い", 3 } });
    guessesMustAgree();
    silenceIsNotDecoded();
    longSpeechIsCut();
}
