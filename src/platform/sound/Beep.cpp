/*
 * Plays a fading sine tone that is computed sample by sample. The server is looked for in the
 * background, then the output is opened and started on the main thread, where a static pointer
 * keeps it until it finishes, is lost or cannot play.
 */
#include "platform/sound/Beep.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/sound/AudioOutput.h"
#include "platform/tasks/MainLoop.h"
#include "platform/tasks/SerialQueue.h"

namespace platform {

namespace {

constexpr int kSampleRate = 24000;
// 4320 samples, or 0.18 s. Once `next` gets there the count is 0, which ends the sound.
constexpr size_t kLength = kSampleRate * 18 / 100;
constexpr double kPitch = 660;
constexpr double kLoudness = 0.15;

// Swells and fades, because an edge would click.
float sample(size_t index)
{
    constexpr double kSwelling = 0.05;
    const double share = double(index) / kLength;
    // Rises over the first twentieth and falls to zero with the square: at a share of 0.05 it is
    // 0.95 * 0.95, about 0.9.
    const double envelope = std::min(1.0, share / kSwelling) * (1 - share) * (1 - share);
    return float(kLoudness * envelope * std::sin(2 * std::numbers::pi * kPitch * double(index) / kSampleRate));
}

void play()
{
    static std::unique_ptr<AudioOutput>& output = *new std::unique_ptr<AudioOutput>;
    output = AudioOutput::open(kSampleRate, [next = size_t(0)](std::span<float> samples) mutable {
        const size_t count = std::min(samples.size(), kLength - next);
        std::ranges::generate(samples.first(count), [&] { return sample(next++); });
        return count;
    });
    output->onFinish = output->onLost = [] { output.reset(); };
    if (output->play())
        output.reset();
}

}

// The X11 bell is silent on most desktops.
void beep()
{
    inBackground([] {
        AudioOutput::prepare();
        onMain(play);
    });
}

}
