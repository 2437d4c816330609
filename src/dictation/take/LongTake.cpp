#include "dictation/take/LongTake.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "dictation/field/TakeSpacing.h"

using Decode = WhisperEngine::Decode;

namespace {

constexpr size_t kSecond = WhisperEngine::kSampleRate;
constexpr size_t kLongest = 24 * kSecond;     // with room in the model's window of 30 s
constexpr size_t kLooked = 6 * kSecond;     // for a pause, back from the end

constexpr size_t kFrame = kSecond / 20;
constexpr size_t kPause = 6;     // frames
constexpr double kQuiet = 0.04;     // a pause has at most so much of the energy of the whole
constexpr float kAudible = 0.004F;
constexpr double kAboveRoom = 3;     // the loudest frame of speech over the quietest

std::vector<double> energies(LongTake::Samples samples)
{
    std::vector<double> frames;
    for (; samples.size() >= kFrame; samples = samples.subspan(kFrame))
        frames.push_back(std::inner_product(samples.begin(), samples.begin() + kFrame, samples.begin(), 0.0) / kFrame);
    return frames;
}

// Text that goes on in the middle of a sentence takes back the full stop that the model put at the cut.
void append(Decode& whole, const Decode& next)
{
    if (next.tokens == 0)
        return;
    const auto tokens = float(whole.tokens), more = float(next.tokens);
    whole.avgLogprob = (whole.avgLogprob * tokens + next.avgLogprob * more) / (tokens + more);
    whole.tokens += next.tokens;
    whole.noSpeechProb = std::max(whole.noSpeechProb, next.noSpeechProb);
    if (next.text.isEmpty())
        return;
    while (next.text.front().isLower() && (whole.text.endsWith('.') || whole.text.endsWith(u'…')))
        whole.text.chop(1);
    whole.text += TakeSpacing::lead(whole.text, next.text) + next.text;
}

}

LongTake::Result LongTake::hear(Samples take, bool isEnded, const Conditions& conditions, const Hear& hear)
{
    Decode whole;
    size_t length = 0;
    for (size_t begin = 0; begin < take.size(); begin += length) {
        const Samples rest = take.subspan(begin);
        const std::optional<size_t> ended = stretch(rest);
        if (!ended && !isEnded)
            break;
        length = ended.value_or(rest.size());
        const Samples samples = rest.first(length);
        const QString with = conditions.all + (whole.text.isEmpty() ? conditions.beginning : QString());

        const std::lock_guard lock(m_mutex);
        const auto known = std::ranges::find_if(m_heard, [&](const Stretch& stretch) {
            return stretch.begin == begin && stretch.length == length && stretch.conditions == with;
        });
        const bool isNew = known == m_heard.end();
        const bool isPart = begin > 0 || ended;
        const Result result = !isNew          ? known->decode
            : isPart && !holdsSpeech(samples) ? Decode()
                                              : hear(samples, whole.text);
        const Decode* const decode = std::get_if<Decode>(&result);
        if (!decode)
            return result;
        if (begin == 0)
            whole = *decode;
        else
            append(whole, *decode);
        if (isNew)
            m_heard.push_back({ begin, length, with, *decode });
        if (isNew && !isEnded)
            break;
    }
    return whole;
}

// At each full second the same is asked, so that a take is cut alike whether it is heard while it is spoken or later.
std::optional<size_t> LongTake::stretch(Samples samples)
{
    for (size_t end = kShortest; end <= samples.size() && end <= kLongest; end += kSecond) {
        const std::vector<double> frames = energies(samples.first(end));
        const double all = std::reduce(frames.begin(), frames.end()) / double(frames.size());
        size_t quietest = 0;
        double lowest = INFINITY;
        for (size_t at = frames.size() - kLooked / kFrame; at + kPause <= frames.size(); ++at) {
            const double energy = std::reduce(&frames[at], &frames[at] + kPause) / kPause;
            if (energy < lowest)
                std::tie(quietest, lowest) = std::pair(at, energy);
        }
        if (lowest <= kQuiet * all || end == kLongest)
            return (quietest + kPause / 2) * kFrame;
    }
    return std::nullopt;
}

// In silence the model would hear a sentence of its own.
bool LongTake::holdsSpeech(Samples samples)
{
    const std::vector<double> frames = energies(samples);
    if (samples.size() < WhisperEngine::kShortestDecoded)
        return false;
    const auto [quietest, loudest] = std::ranges::minmax(frames);
    return loudest >= kAudible * kAudible && loudest >= kAboveRoom * kAboveRoom * quietest;
}
