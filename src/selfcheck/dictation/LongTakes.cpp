#include <cmath>

#include "dictation/take/LongTake.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/UnitTests.h"

using UnitTests::check;
using Decode = WhisperEngine::Decode;

namespace {

constexpr size_t kSecond = WhisperEngine::kSampleRate;

// Sound as loud and uneven as speech, with pauses of half a second.
std::vector<float> speech(size_t seconds, const std::vector<double>& pauses)
{
    std::vector<float> samples(seconds * kSecond);
    for (size_t at = 0; at < samples.size(); ++at) {
        const double time = WhisperEngine::seconds(at);
        const bool isPause =
            std::ranges::any_of(pauses, [time](double pause) { return time >= pause && time < pause + 0.5; });
        samples[at] = isPause ? 0.0005F : float(0.2 * std::sin(time * 900) * (1.1 + std::sin(time * 25)));
    }
    return samples;
}

// Hears how many seconds a stretch lasts, and notes what it was told.
struct Listener {
    std::vector<double> lengths;
    QStringList before;

    LongTake::Hear hear()
    {
        return [this](LongTake::Samples samples, const QString& text) {
            lengths.push_back(WhisperEngine::seconds(samples.size()));
            before += text;
            const QString said = lengths.size() % 2 == 0 ? "and goes on." : "It begins.";
            Decode decode;
            decode.text = said;
            decode.tokens = 3;
            return LongTake::Result(decode);
        };
    }
};

void cutsAtPauses()
{
    struct Case {
        const char* name;
        size_t seconds;
        std::vector<double> pauses;
        std::optional<double> expected;
    };
    const Case cases[] = {
        { "eleven seconds are one stretch", 11, { 8 }, std::nullopt },
        { "the stretch ends in the pause", 13, { 8 }, 8.25 },
        { "an early pause is left alone", 13, { 2 }, std::nullopt },
        { "a later pause is waited for", 18, { 2, 16 }, 16.25 },
    };
    for (const auto& [name, seconds, pauses, expected] : cases) {
        const std::optional<size_t> found = LongTake::stretch(speech(seconds, pauses));
        check(name,
            found.has_value() == expected.has_value()
                && (!found || std::abs(WhisperEngine::seconds(*found) - *expected) <= 0.11),
            [&] { return found ? QString::number(WhisperEngine::seconds(*found)) : "none"; });
    }
    const std::optional<size_t> unbroken = LongTake::stretch(speech(25, {}));
    check("without a pause it ends all the same", unbroken && *unbroken > 18 * kSecond && *unbroken <= 24 * kSecond);
}

void hearsEachStretchOnce()
{
    const std::vector<float> take = speech(35, { 10, 22 });
    const LongTake::Conditions english { "en", "style" };
    Listener atOnce, ahead;
    const LongTake::Result whole = LongTake().hear(take, true, english, atOnce.hear());
    const auto* decode = std::get_if<Decode>(&whole);
    check("the text goes on over the cuts",
        decode && decode->text == "It begins and goes on. It begins." && decode->tokens == 9,
        [&] { return decode ? decode->text : "failed"; });
    check("each stretch is told the text before it",
        atOnce.before == QStringList { "", "It begins.", "It begins and goes on." },
        [&] { return atOnce.before.join(" | "); });

    LongTake heard;
    for (size_t seconds = 5; seconds < 35; seconds += 5)
        heard.hear(std::span(take).first(seconds * kSecond), false, english, ahead.hear());
    const size_t before = ahead.lengths.size();
    heard.hear(take, true, english, ahead.hear());
    check("what was heard ahead is not heard again", before == 2 && ahead.lengths == atOnce.lengths);
    heard.hear(take, true, { "ko", "style" }, ahead.hear());
    check("another language hears all anew", ahead.lengths.size() == 6);
}

void leavesSilenceOut()
{
    std::vector<float> take = speech(11, {});
    take.resize(14 * kSecond, 0.0005F);
    Listener listener;
    LongTake().hear(take, true, {}, listener.hear());
    check("a silent end is not heard", listener.lengths.size() == 1);
    check("a short silence alone is, for the recogniser to judge",
        (LongTake().hear(std::vector<float>(kSecond), true, {}, listener.hear()), listener.lengths.size() == 2));
}

}

void Suites::longTakes()
{
    cutsAtPauses();
    hearsEachStretchOnce();
    leavesSilenceOut();
}
