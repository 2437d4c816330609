/*
 * Turns sound files into mono float samples with libsndfile, writes such samples out again, and
 * changes their rate with libsamplerate. Reading goes through three gates: the header's values,
 * the mixing block by block, and the file's error state after the last block. Only then is the
 * sound converted, if the caller named another rate. Nothing is kept between calls.
 */
#include "platform/sound/Sound.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include <samplerate.h>
#include <sndfile.h>

#include <QFile>

namespace platform {

namespace {

constexpr sf_count_t kBlock = 1 << 16;

// A rate beyond these comes from a damaged header, and converting the sound from it could take any amount of memory.
constexpr int kLowestRate = 1000;
constexpr int kHighestRate = 768000;

struct Close {
    void operator()(SNDFILE* file) const { sf_close(file); }
};

// Grows with what is really there: a damaged header may promise any length.
std::vector<float> readMono(SNDFILE* file, int channels)
{
    std::vector<float> mono;
    // Holds `kBlock` frames of all channels, interleaved: 131072 floats for stereo.
    std::vector<float> block(size_t(kBlock * channels));
    // Zero frames end the loop; a negative count is raised to zero, as it would become a huge size
    // in the cast below.
    while (const sf_count_t frames = std::max<sf_count_t>(0, sf_readf_float(file, block.data(), kBlock))) {
        const size_t before = mono.size();
        mono.resize(before + size_t(frames));
        for (size_t frame = 0; frame < size_t(frames); ++frame) {
            const float* samples = &block[frame * size_t(channels)];
            float sum = 0;
            for (int channel = 0; channel < channels; ++channel)
                sum += samples[channel];
            // The mean and not the sum, so that the mix stays within the range of its channels:
            // 0.5 and 0.25 give 0.375.
            mono[before + frame] = sum / float(channels);
        }
    }
    return mono;
}

}

std::optional<Sound> readSound(const QString& path, int sampleRate)
{
    SF_INFO info {};
    const std::unique_ptr<SNDFILE, Close> file(sf_open(QFile::encodeName(path).constData(), SFM_READ, &info));
    if (!file || info.channels < 1 || info.samplerate < kLowestRate || info.samplerate > kHighestRate)
        return std::nullopt;
    Sound sound { info.samplerate, readMono(file.get(), info.channels) };
    // A read that fails ends the loop in `readMono` just like the end of the file does. Only the
    // error state tells the two apart, so it is asked after reading.
    if (sf_error(file.get()) != SF_ERR_NO_ERROR)
        return std::nullopt;
    return sampleRate > 0 && sampleRate != sound.sampleRate ? resampled(sound, sampleRate) : std::move(sound);
}

bool writeSound(const QString& path, const Sound& sound)
{
    SF_INFO info {};
    info.samplerate = sound.sampleRate;
    info.channels = 1;
    info.format = SF_FORMAT_WAV | SF_FORMAT_FLOAT;
    SNDFILE* file = sf_open(QFile::encodeName(path).constData(), SFM_WRITE, &info);
    if (!file)
        return false;
    const auto frames = sf_count_t(sound.samples.size());
    const bool isWritten = sf_writef_float(file, sound.samples.data(), frames) == frames;
    // The file is closed by hand because closing can fail too, and its result counts. It stands
    // first in the condition, so the file is also closed after a short write.
    return sf_close(file) == 0 && isWritten;
}

Sound fromIntegers(std::span<const int16_t> samples, int sampleRate)
{
    // Maps -32768 to exactly -1, and 32767 to just below 1.
    constexpr float kFullScale = 32768;
    Sound sound { sampleRate, std::vector<float>(samples.size()) };
    std::ranges::transform(samples, sound.samples.begin(), [](int16_t sample) { return float(sample) / kFullScale; });
    return sound;
}

Sound resampled(const Sound& sound, int sampleRate)
{
    if (sound.sampleRate == sampleRate || sound.samples.empty())
        return { sampleRate, sound.samples };
    const double ratio = double(sampleRate) / sound.sampleRate;
    // The length follows the ratio: 441 samples at 44100 become 480 at 48000. The vector starts as
    // zeros, so whatever the converter doesn't fill is silence.
    Sound result { sampleRate, std::vector<float>(size_t(std::llround(double(sound.samples.size()) * ratio))) };
    SRC_DATA data {};
    data.data_in = sound.samples.data();
    data.input_frames = long(sound.samples.size());
    data.data_out = result.samples.data();
    data.output_frames = long(result.samples.size());
    data.src_ratio = ratio;
    src_simple(&data, SRC_SINC_FASTEST, 1);     // leaves at most the last few samples silent
    return result;
}

}
