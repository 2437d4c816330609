/*
 * Checks the system voice from its end signal to the times of its words. The drain cases feed a
 * hand-driven AppleVoice with sound before or after finishSynthesis and measure what comes back
 * and when; the rules behind the drain are also tested directly, without waiting. Joining of
 * buffers is tested on generated tones, and the rules for word spans on made-up marks over a
 * one-second run. The last suite synthesises real sentences and compares the words found with
 * those in the text.
 */
#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "foundation/Stopwatch.h"
#include "foundation/text/Numbers.h"
#include "foundation/voices/SystemVoices.h"
#include "platform/tasks/SerialQueue.h"
#include "reading/speech/AppleVoice.h"
#include "reading/speech/RunSynthesizer.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/Await.h"
#include "selfcheck/support/UnitTests.h"

using UnitTests::check;

namespace {

constexpr int kRate = 22050;
// A tenth of a second at kRate: 2205 of 22050 frames.
constexpr int kPiece = 2205;
// Passed as the time since the last sound when no sound has come yet.
constexpr double kNever = std::numeric_limits<double>::infinity();

// The samples are all zero, since the drain cases only count frames.
platform::Sound piece(int frames = kPiece)
{
    return { kRate, std::vector<float>(size_t(frames)) };
}

// What came back from one run. The frames stay empty both when the voice reports something other
// than audio and when it reports nothing in time; the seconds tell these apart.
struct Outcome {
    std::optional<size_t> frames;
    double seconds = 0;

    QString framesText() const { return frames ? QString::number(*frames) : "no audio"; }
    QString text() const { return framesText() + " after " + QString::number(std::round(seconds * 1000)) + " ms"; }
};

// Plays the synthesiser: sound at these seconds after its finish signal, before it for negative ones.
Outcome run(const std::vector<double>& arrivals)
{
    struct Answer {
        platform::Signal given;
        AppleVoice::Result result;
    };
    // Shared with the callback, which may still fire after the wait below has given up and this
    // function has returned.
    const auto answer = std::make_shared<Answer>();
    const auto voice = AppleVoice::byHand([answer](AppleVoice::Result result) {
        // The result must be stored before the signal is raised, because the waiting side reads it
        // as soon as it wakes.
        answer->result = std::move(result);
        answer->given.raise();
    });
    // Only the sign counts here: these pieces are fed at once and in full before the finish
    // signal, so -1 does not mean one second earlier.
    for (const double arrival : arrivals)
        if (arrival < 0)
            voice->feed(piece());

    // Started after the early pieces are in, so the time measured is only that from the finish
    // signal to the answer.
    const Stopwatch watch;
    voice->finishSynthesis();
    platform::SerialQueue synthesiser("synthesiser");
    // The delays are in seconds and are set up just after the finish signal. Each task holds the
    // voice itself, so a piece that comes due finds it alive.
    for (const double arrival : arrivals)
        if (arrival >= 0)
            synthesiser.after(arrival, [voice] { voice->feed(piece()); });

    // Five seconds is the ceiling for a voice that never answers; the case without sound relies on
    // it being longer than its own bound of four.
    const bool hasResult = answer->given.wait(5);
    Outcome outcome;
    outcome.seconds = watch.seconds();
    // The result is looked at only once the signal has come, as the callback might otherwise be
    // writing it at the same moment.
    if (const auto* audio = hasResult ? std::get_if<SpokenAudio>(&answer->result) : nullptr)
        outcome.frames = audio->sound.samples.size();
    return outcome;
}

// A 440 Hz sine whose peak of 16000 is about 0.49 of the Int16 range, which is what the bounds of
// 0.4 and 0.6 in appleVoiceAudio rest on.
platform::Sound tone(int frames)
{
    std::vector<int16_t> samples;
    for (int frame = 0; frame < frames; ++frame)
        samples.push_back(int16_t(16000 * std::sin(2 * std::numbers::pi * 440 * frame / kRate)));
    return platform::fromIntegers(samples, kRate);
}

std::vector<Word> words(const std::vector<double>& starts, qsizetype offset)
{
    // Position and length of the four words in "one two three four". A change to that text needs a
    // change here.
    const TextRange ranges[] = { { 0, 3 }, { 4, 3 }, { 8, 5 }, { 14, 4 } };
    std::vector<WordMark> marks;
    // Starts are matched to the last words, not the first: a single start belongs to "four", at
    // index 4 - 1 + 0 = 3. There can be at most four starts.
    for (size_t index = 0; index < starts.size(); ++index)
        marks.push_back({ ranges[std::size(ranges) - starts.size() + index], starts[index] });
    // The final 1 is the length of the audio in seconds, so a start of 1 is a mark at the very
    // end.
    return RunSynthesizer::appleWords(marks, "one two three four", offset, 1);
}

// Gives the index of the word shown as lit at a time. Both ends of a span count, so where two
// words meet the earlier one is returned.
std::optional<size_t> lit(const std::vector<Word>& words, double time)
{
    const auto word =
        std::ranges::find_if(words, [&](const Word& each) { return each.start <= time && time <= each.end; });
    return word == words.end() ? std::nullopt : std::optional(size_t(word - words.begin()));
}

bool isOrdered(const std::vector<Word>& words)
{
    for (size_t index = 0; index < words.size(); ++index) {
        if (words[index].start > words[index].end)
            return false;
        // Starts may not go backwards and a word may not run into the next. The small allowance
        // covers rounding when one word's end is computed from the next one's start.
        if (index > 0
            && (words[index - 1].start > words[index].start || words[index - 1].end > words[index].start + 1e-9))
            return false;
    }
    return true;
}

QString spans(const std::vector<Word>& words)
{
    QStringList spans;
    for (const Word& word : words)
        spans += decimal(word.start) + "-" + decimal(word.end);
    return spans.join(" ");
}

}

void Suites::appleVoiceEnd()
{
    using enum AppleVoice::EndSignalTest;
    // Sets the test switch as if it came from the environment, so dev and release behaviour can
    // both be tried within one process.
    const auto mode = [](const QString& value, bool isRelease) {
        return AppleVoice::endSignalTest({ { "QUORVANE_TEST_IGNORE_EOB", value } }, isRelease);
    };
    constexpr double grace = AppleVoice::drainGrace;
    constexpr double limit = AppleVoice::drainLimit;
    constexpr double hold = AppleVoice::slowDeliveryHold;

    check("end-buffer test switch off by default", AppleVoice::endSignalTest({}, false) == Off);
    check("end-buffer test switch on in a dev build", mode("1", false) == IgnoreEndBuffer);
    check("late-delivery test switch in a dev build", mode("late", false) == DeliverLate);
    check("end-buffer test switch inert in the release build", mode("1", true) == Off && mode("late", true) == Off);
    // The cases below depend on these bounds: pieces 20 ms apart must fall within the grace, and
    // run() waits no longer than 5 seconds.
    check("the drain after the voice's end is short, and bounded",
        grace >= 0.03 && grace <= 0.2 && grace < limit && limit <= 5);
    check("slow late-delivery test switch in a dev build, inert in the release build",
        mode("late-slow", false) == DeliverLateSlow && mode("late-slow", true) == Off);
    // Sound held back for less than the grace would not show that the drain waits for a first
    // buffer, and sound held beyond the limit would be lost.
    check("the slow late delivery lands after the drain's grace, inside its limit", grace < hold && hold < limit);

    // The arguments are whether sound has come, the seconds since the last of it, and the seconds
    // since the voice's end.
    check("no audio yet: the drain keeps waiting", AppleVoice::keepsDraining(false, kNever, 0.06));
    check("audio, still arriving: the drain keeps waiting", AppleVoice::keepsDraining(true, 0.01, 0.5));
    // It is the quiet that ends the drain, not the time passed: 0.01 s of quiet goes on even half
    // a second after the end, while 0.06 s stops it.
    check("audio, then quiet: the drain ends", !AppleVoice::keepsDraining(true, 0.06, 0.06));
    check("the drain ends at its limit, whatever has come",
        !AppleVoice::keepsDraining(false, kNever, limit) && !AppleVoice::keepsDraining(true, 0, limit));

    const Outcome late = run({ 0.12 });
    check("a first buffer 120 ms after the voice's end is kept", late.frames == kPiece,
        [&] { return "got " + late.text(); });
    // The gaps of 20 ms are shorter than the smallest grace allowed above, so the drain must not
    // close between pieces: 3 × 2205 = 6615 frames.
    const Outcome trickling = run({ 0.12, 0.14, 0.16 });
    check("buffers trickling in after the voice's end are all kept", trickling.frames == 3 * kPiece,
        [&] { return "got " + trickling.framesText(); });
    const Outcome early = run({ -1 });
    check("buffers all in before the voice's end finish the run at once", early.frames == kPiece && early.seconds < 0.5,
        [&] { return "got " + early.text(); });
    const Outcome nothing = run({});
    // The upper bound of 4 seconds separates a failure the voice reports itself from run() giving
    // up after 5.
    check("a voice that produces nothing fails, after the drain's limit",
        !nothing.frames && nothing.seconds >= limit - 0.1 && nothing.seconds < 4, [&] { return nothing.text(); });
}

void Suites::appleVoiceAudio()
{
    const auto joined = AppleVoice::concatenate({ tone(2 * kPiece), tone(kPiece) });
    // Left empty when joining fails, so the length and peak checks fail too instead of reading a
    // missing result.
    const std::vector<float> samples = joined ? joined->samples : std::vector<float>();
    float peak = 0;
    for (const float sample : samples)
        peak = std::max(peak, std::abs(sample));
    check("Int16 buffers join into Float32", joined && joined->sampleRate == kRate,
        [&] { return joined ? QString::number(joined->sampleRate) + " Hz" : "nil"; });
    check("Int16 buffers keep their length", samples.size() == 3 * kPiece,
        [&] { return QString::number(samples.size()) + " frames"; });
    check("Int16 buffers are not silence", peak > 0.4F && peak < 0.6F, [&] { return "peak " + decimal(double(peak)); });

    // These values are exact in binary floating point, so the joined samples can be compared with
    // ==.
    const platform::Sound three { kRate, { 0.25F, 0, -0.5F } };
    const auto six = AppleVoice::concatenate({ three, three });
    check("Float32 buffers join unchanged",
        six && six->samples == std::vector { 0.25F, 0.0F, -0.5F, 0.25F, 0.0F, -0.5F });
}

void Suites::appleVoiceWords()
{
    // The fourth mark falls where the audio ends, which would leave its word no time at all. The
    // offset of 10 moves the ranges into a larger document.
    const std::vector<Word> atEnd = words({ 0, 0.3, 0.6, 1 }, 10);
    // The inner lambda keeps a reference, so the list handed in must outlive the check that uses
    // it.
    const auto allSpans = [](const std::vector<Word>& words) { return [&words] { return spans(words); }; };
    const bool hasLast = atEnd.size() == 4 && atEnd[3].end == 1;
    check("a last mark at the very end still gives the last word a span",
        hasLast && atEnd[3].end - atEnd[3].start >= RunSynthesizer::minLastWord - 1e-9,
        [&] { return "last word " + (atEnd.empty() ? "missing" : spans({ atEnd.back() })); });
    const auto late = lit(atEnd, 0.95);
    check("that last word is lit before the audio ends", late == 3,
        [&] { return "lit at 0.95 s: " + (late ? QString::number(*late) : "nothing"); });
    // The time for the last word is taken from the end of the third, whose start stays at 0.6.
    check("the word before it gives way, boundaries in order",
        atEnd.size() == 4 && isOrdered(atEnd) && atEnd[2].start == 0.6 && lit(atEnd, 0.7) == 2, allSpans(atEnd));
    // "four" begins at 14 in the run, and 14 + 10 = 24 in the document.
    check("the last word keeps its own range, offset into the document",
        !atEnd.empty() && atEnd.back().range == TextRange { 24, 4 });

    // The third word starts only 0.05 s before the end, so it has to make room as well; it is lit
    // at 0.96 and the fourth at 0.99.
    const std::vector<Word> twoAtEnd = words({ 0, 0.3, 0.95, 1 }, 0);
    check("two marks at the end share the last stretch, both lit",
        isOrdered(twoAtEnd) && twoAtEnd.size() == 4 && lit(twoAtEnd, 0.96) == 2 && lit(twoAtEnd, 0.99) == 3,
        allSpans(twoAtEnd));
    const std::vector<Word> alone = words({ 1 }, 0);
    check("a lone mark at the end is lit for the last stretch", alone.size() == 1 && lit(alone, 0.9) == 0,
        allSpans(alone));
    // From 0.7 to 1 there is time enough, so the mark stays put and the third word still ends
    // exactly there.
    const std::vector<Word> before = words({ 0, 0.3, 0.6, 0.7 }, 0);
    check("a last mark well before the end is left alone",
        before.size() == 4 && before[3].start == 0.7 && before[3].end == 1 && before[2].end == 0.7);
}

// espeak-ng runs short words together and leaves out the marks of others.
void Suites::systemVoiceWords()
{
    struct Case {
        const char* voice;
        QString text;
        // Words as they stand in the text, without the punctuation around them: "$1,250" is a
        // single word, and "it" comes without its question mark.
        QStringList expected;
    };
    const Case cases[] = {
        { "espeak.en-us", "One of the best, isn’t it?", { "One", "of", "the", "best", "isn’t", "it" } },
        { "espeak.en-us", "😀 It cost $1,250 in the end.", { "😀", "It", "cost", "$1,250", "in", "the", "end" } },
        { "espeak.ko", "내일 날씨가 좋습니다.", { "내일", "날씨가", "좋습니다" } },
        { "espeak.cmn-latn-pinyin", "今天很好。", { "今天", "很好" } },
    };
    for (const auto& [voice, text, expected] : cases) {
        const LanguagePref language { "", Provider::Apple, voice };
        const auto run = await([&, text = text] { return RunSynthesizer::synthesize(text, 0, language, true); });
        QStringList found;
        // Without a run the list stays empty and the comparison below fails before run->words is
        // reached.
        for (const Word& word : run ? run->words : std::vector<Word>())
            found += text.mid(word.range.at, word.range.length);
        check("every word has its time: " + text, found == expected && isOrdered(run->words),
            [&] { return found.join("|"); });
    }
    const auto mandarin = ProviderRegistry::bestAppleVoice("zh-CN");
    check("Chinese is read by a voice that knows its characters", mandarin == "espeak.cmn-latn-pinyin",
        [&] { return mandarin.value_or("none"); });
}
