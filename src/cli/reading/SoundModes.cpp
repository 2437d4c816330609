/*
 * Holds two command-line checks of speech sound. The first records a system voice once for each
 * speed, plays the recording through AppleVoice under two ways of announcing the end, and compares
 * lengths and word times. The second joins artificial tones of known length and compares the
 * result with times worked out by hand. Both add up their failures and let finish() turn the sum
 * into a message and an exit code.
 */
#include <algorithm>
#include <cmath>
#include <cstdio>

#include "cli/Modes.h"
#include "cli/Print.h"
#include "foundation/AppPaths.h"
#include "foundation/text/Numbers.h"
#include "foundation/voices/SystemVoices.h"
#include "platform/sound/SpeechSynthesis.h"
#include "platform/tasks/MainLoop.h"
#include "reading/speech/AppleVoice.h"
#include "reading/speech/Stitcher.h"

namespace Modes {

namespace {

using EndSignalTest = AppleVoice::EndSignalTest;

// Both endings of one speed must give the same sound.
constexpr qint64 appleVoiceLengthToleranceFrames = 0;

using Listener = platform::speech::Listener;
using Speech = std::vector<std::function<void(const Listener&)>>;

// No two renderings of a voice are equally long, because its pitch flutters. So the speech is rendered once and played
// back for both ways in which its end can be announced.
Speech recorded(const QString& text, const QString& voice, double speed)
{
    // The speech is kept as a list of steps, each of which passes one piece of sound or one word
    // to whichever listener it is given. Running them in order repeats the original callbacks, as
    // often as needed.
    Speech speech;
    platform::Signal ended;
    Listener recorder;
    recorder.onSound = [&](platform::Sound piece) {
        // The step owns its piece, since it is played long after the callback that delivered it.
        speech.push_back([piece = std::move(piece)](const Listener& listener) { listener.onSound(piece); });
        return true;
    };
    recorder.onWord = [&](platform::unicode::Span word) {
        speech.push_back([word](const Listener& listener) { listener.onWord(word); });
    };
    recorder.onFinish = [&] { ended.raise(); };
    platform::speech::speak(text, voice, AppleVoice::rate(speed), std::move(recorder));
    // The recorder's callbacks hold speech and ended by reference, so this function must not
    // return before the voice has finished.
    ended.wait();
    // Added after the wait, so the end is the last step, behind all recorded sound and words.
    speech.push_back([](const Listener& listener) { listener.onFinish(); });
    return speech;
}

// What one run through AppleVoice gave: no result at all if it timed out, otherwise audio or an
// error, and the number of frames that came too late.
struct Rendering {
    std::optional<AppleVoice::Result> result;
    qint64 late = 0;

    // Null after a timeout as well as after an error. The pointer leads into this object and must
    // not outlive it.
    const SpokenAudio* audio() const { return result ? std::get_if<SpokenAudio>(&*result) : nullptr; }
};

// Speaks once and turns the main loop until the result is there or the time is up.
Rendering once(const QString& text, const QString& voice, double speed, EndSignalTest ends)
{
    // The count runs on from one rendering to the next, so only the growth since here belongs to
    // this one.
    const qint64 lateBefore = AppleVoice::framesAfterCompletion();
    // Shared with the callback, which may still arrive after a timeout, when this function has
    // already returned.
    const auto result = std::make_shared<std::optional<AppleVoice::Result>>();
    AppleVoice::speak(text, voice, speed, ends, [result](AppleVoice::Result given) {
        // The result is stored on the main thread, where the waiting loop reads it, so no lock is
        // needed.
        platform::onMain([result, given = std::move(given)] { *result = given; });
    });
    platform::turnUntil([&] { return result->has_value(); }, 30);
    platform::turnFor(0.5);     // time for sound after the end, which is counted
    return { *result, AppleVoice::framesAfterCompletion() - lateBefore };
}

// Gives 0, 1 or 2, because missing audio and late frames are counted separately.
int failures(const Rendering& rendering, const QString& speed, const char* ending)
{
    int failed = 0;
    const QString where = "speed " + speed + ", " + ending + ": ";
    if (!rendering.audio()) {
        const QString reason = rendering.result ? std::get<AppleVoiceError>(*rendering.result).description()
                                                : "timed out with no callback";
        print("  FAIL " + where + reason);
        ++failed;
    }
    if (rendering.late > 0) {
        print("       FAIL " + where + QString::number(rendering.late) + " frames arrived after completion");
        ++failed;
    }
    return failed;
}

// Compares two renderings of the same recording. The word checks use the one ended by didFinish;
// the end buffer's is the measure for the length.
int compare(const SpokenAudio& endBuffer, const SpokenAudio& didFinish, double speed, double normalDuration)
{
    const std::vector<WordMark>& words = didFinish.words;
    const double duration = didFinish.duration();
    const bool isMonotonic = std::ranges::is_sorted(words, {}, &WordMark::start);
    const bool isInRange = std::ranges::all_of(words, [&](const WordMark& word) { return word.start <= duration; });
    // Time from the start of the last word to the end of the sound; a value near zero hints at a
    // cut ending. Without words it is the whole duration.
    const double lastWord = duration - (words.empty() ? 0 : words.back().start);
    // Negative when didFinish lost sound: 23520 samples against 24000 give -480 frames, which is
    // -20 ms at 24000 Hz.
    const qint64 difference = qint64(didFinish.sound.samples.size()) - qint64(endBuffer.sound.samples.size());
    // The measured speed is the length at normal speed divided by this one, so 3.0 s against 2.0 s
    // prints 1.50x. It prints 0 if there was no rendering at normal speed.
    std::printf(
        "  speed %.2f  %.2fs  %2d words  rate=%.3f  monotonic=%s  in-range=%s  measured=%.2fx  last word %.0f ms  "
        "didFinish %+d frames\n",
        speed, duration, int(words.size()), double(AppleVoice::rate(speed)), isMonotonic ? "yes" : "NO",
        isInRange ? "yes" : "NO", normalDuration > 0 ? normalDuration / endBuffer.duration() : 0, lastWord * 1000,
        int(difference));

    int failed = 0;
    if (std::abs(difference) > appleVoiceLengthToleranceFrames) {
        std::printf("       FAIL: ended by didFinish the run is %+d frames (%+.1f ms) against the end buffer's %.3fs — "
                    "audio was "
                    "cut or lost\n",
            int(difference), double(difference) / endBuffer.sound.sampleRate * 1000, endBuffer.duration());
        ++failed;
    }
    if (!isMonotonic || !isInRange) {
        std::puts("       FAIL: word timings are not usable for highlighting");
        ++failed;
    }
    // An empty list counts as sorted and in range, so it passes the check above and needs one of
    // its own.
    if (words.empty()) {
        std::puts("       FAIL: no word marks — word-level highlighting impossible");
        ++failed;
    }
    return failed;
}

// The ending that is compared with the end buffer, as the environment chooses it.
EndSignalTest announcedEnding()
{
    const EndSignalTest chosen = AppleVoice::environmentEndSignalTest();
    if (chosen == EndSignalTest::DeliverLate) {
        std::puts("end:   didFinish alone, buffers delivered after it (QUORVANE_TEST_IGNORE_EOB=late)");
        return chosen;
    }
    if (chosen == EndSignalTest::DeliverLateSlow) {
        std::printf("end:   didFinish alone, buffers delivered %.0f ms after it (QUORVANE_TEST_IGNORE_EOB=late-slow)\n",
            AppleVoice::slowDeliveryHold * 1000);
        return chosen;
    }
    std::puts("end:   didFinish alone (QUORVANE_TEST_IGNORE_EOB=1, or nothing)");
    // Also taken when the environment chooses nothing, because comparing the end buffer with
    // itself would prove nothing.
    return EndSignalTest::IgnoreEndBuffer;
}

int finish(int failed, const char* passed)
{
    if (failed > 0)
        std::printf("\n%d checks FAILED\n", failed);
    else
        std::printf("\n%s\n", passed);
    return failed == 0 ? 0 : 1;
}

// The wave moves on by a fixed step per sample, so its pitch depends on the sample rate. Its
// height of 0.5 lies well above the 0.1 that stitchTest() asks for.
platform::Sound tone(double seconds, int sampleRate)
{
    platform::Sound sound { sampleRate, std::vector<float>(size_t(seconds * sampleRate)) };
    for (size_t sample = 0; sample < sound.samples.size(); ++sample)
        sound.samples[sample] = std::sin(0.05F * float(sample)) * 0.5F;
    return sound;
}

}

int appleVoiceTest(const Arguments& arguments)
{
    const QString flag = "--applevoice-test";
    const QString voice = arguments.text(flag).value_or(ProviderRegistry::bestAppleVoice("ko-KR").value_or(QString()));
    const QString text = arguments.text(flag, 2).value_or("임대료는 금요일까지 내야 합니다.");
    print("voice: " + voice);
    print("text:  " + text);
    const EndSignalTest ending = announcedEnding();
    std::puts("       each against the same run ended by the end buffer\n");

    int failed = 0;
    double normalDuration = 0;
    // Normal speed has to come first, because its duration is the measure for the speeds after it.
    for (const double speed : { 1.0, 1.2, 1.25, 1.5, 2.0 }) {
        // Puts the recording in the place of the real synthesizer. The text, voice and rate passed
        // in are ignored, as the recording was already made with them. recorded() calls the
        // platform directly, so the replacement from the round before does not affect it.
        AppleVoice::synthesize = [speech = recorded(text, voice, speed)](
                                     auto&&, auto&&, float, const Listener& listener) {
            // Takes copies of the steps and the listener, since the background work may outlast
            // this call.
            platform::inBackground([speech, listener] {
                for (const auto& step : speech)
                    step(listener);
            });
        };
        const Rendering endBuffer = once(text, voice, speed, EndSignalTest::Off);
        const Rendering didFinish = once(text, voice, speed, ending);
        failed += failures(endBuffer, decimal(speed), "end buffer") + failures(didFinish, decimal(speed), "didFinish");
        // Without both sounds there is nothing to compare, and failures() has already counted the
        // missing one.
        if (!endBuffer.audio() || !didFinish.audio())
            continue;
        if (speed == 1)
            normalDuration = endBuffer.audio()->duration();
        failed += compare(*endBuffer.audio(), *didFinish.audio(), speed, normalDuration);
    }
    return finish(failed, "system voice ok");
}

int stitchTest(const Arguments&)
{
    constexpr double kTolerance = 0.02;
    const auto isNear = [](double value, double wanted) { return std::abs(value - wanted) < kTolerance; };
    int failed = 0;
    // Counts a failed check and goes on; the detail is printed only on failure.
    const auto check = [&](const QString& name, bool passed, const QString& detail) {
        print(passed ? "  ok   " + name : "  FAIL " + name + " " + detail);
        failed += passed ? 0 : 1;
    };

    // The runs last 1, 2 and 1.5 s, together 4.5 s. The middle one has a lower rate, so joining
    // them needs a conversion. Word times count from the start of their own run.
    const std::vector<AudioRun> runs {
        { tone(1, 24000), { { { 0, 4 }, 0, 0.4 }, { { 5, 3 }, 0.5, 0.9 } } },
        { tone(2, 22050), { { { 9, 6 }, 0, 0.9 }, { { 16, 4 }, 1, 1.9 } } },
        { tone(1.5, 24000), { { { 21, 5 }, 0.25, 1.4 } } },
    };
    const std::optional<int> rate = Stitcher::commonFormat(runs);
    if (!rate) {
        std::puts("  FAIL no common format");
        return 1;
    }
    check("stitches into the highest rate present", rate == 24000, "got " + decimal(*rate));

    const std::optional<AudioRun> joined = Stitcher::stitch(runs, *rate);
    if (!joined) {
        std::puts("  FAIL stitch returned nil");
        return 1;
    }
    const double duration = joined->sound.seconds();
    check("total duration equals the sum of the runs", isNear(duration, 4.5),
        QString::asprintf("got %.3fs, want 4.500s", duration));
    check("every word survives", joined->words.size() == 5, "got " + QString::number(joined->words.size()));

    // The starts after joining: the second run moves by 1 s and the third by 1 + 2 = 3 s, which
    // takes its word from 0.25 to 3.25.
    constexpr double kStarts[] = { 0, 0.5, 1, 2, 3.25 };
    // Stops at the shorter list, so a lost word is reported by the count above and not read past
    // the end.
    for (size_t word = 0; word < std::min(joined->words.size(), std::size(kStarts)); ++word) {
        const double start = joined->words[word].start;
        check(QString::asprintf("word %d at %.2fs", int(word), kStarts[word]), isNear(start, kStarts[word]),
            QString::asprintf("got %.3fs", start));
    }
    check("word times are monotonic", std::ranges::is_sorted(joined->words, {}, &Word::start), {});
    check("word end always follows its start",
        std::ranges::all_of(joined->words, [](const Word& word) { return word.end >= word.start; }), {});

    float peak = 0;
    for (const float sample : joined->sound.samples)
        peak = std::max(peak, std::abs(sample));
    check("output is audio, not silence", peak > 0.1F, QString::asprintf("peak %.3f", double(peak)));

    // Tests the conversion alone, without the joining. A failed conversion gives a length of 0,
    // which fails the check against 1 s.
    const std::optional<platform::Sound> converted = Stitcher::convert(tone(1, 22050), *rate);
    const double length = converted ? converted->seconds() : 0;
    check("resampling preserves duration", isNear(length, 1), QString::asprintf("got %.3fs", length));
    return finish(failed, "stitcher ok");
}

}
