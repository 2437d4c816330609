#pragma once

#include <functional>
#include <memory>
#include <span>

namespace platform {

// Records mono sound from the user's microphone for as long as it lives. Made and ended on the main thread.
class AudioInput {
public:
    // Runs on the sound's own thread about fifty times a second, and never once the input has ended.
    using Deliver = std::function<void(std::span<const float> samples)>;

    // None without a microphone. Does not wait for the device.
    static std::unique_ptr<AudioInput> open(int sampleRate, Deliver deliver);

    virtual ~AudioInput() = default;

    std::function<void()> onLost;     // the device or the sound server went away, or refused; main thread
};

}
