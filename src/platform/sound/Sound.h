#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include <QString>

namespace platform {

// Mono sound.
struct Sound {
    int sampleRate = 0;
    std::vector<float> samples;

    double seconds() const { return sampleRate > 0 ? double(samples.size()) / sampleRate : 0; }
};

// Any common sound file, its channels mixed to one; converted when a sample rate is given.
// None for a file that is missing, damaged or no sound file; a sound without samples is a sound.
std::optional<Sound> readSound(const QString& path, int sampleRate = 0);

// 32-bit float WAV.
bool writeSound(const QString& path, const Sound& sound);

Sound fromIntegers(std::span<const int16_t> samples, int sampleRate);

Sound resampled(const Sound& sound, int sampleRate);

}
