#pragma once

#include <condition_variable>
#include <memory>
#include <mutex>

#include "platform/sound/AudioOutput.h"

namespace platform {

// Calls an output's `fill` on a thread of its own, as often as the device wants samples. When `fill` hangs, the thread
// is left behind with what it holds.
class AudioFeeder : public std::enable_shared_from_this<AudioFeeder> {
public:
    // Hands samples to the device, none at the end of the sound. Called on the feeder's thread without a lock.
    using Write = std::function<void(std::span<const float> samples)>;

    static std::shared_ptr<AudioFeeder> start(int sampleRate, AudioOutput::Fill fill, Write write);

    // How many samples the device has room for now. Any thread, never waits for `fill`.
    void want(size_t samples);

    // Whether `fill` comes back once more, or has ended the sound, within that time.
    bool answers(double seconds);

    void close();

private:
    void run(const AudioOutput::Fill& fill, const Write& write, size_t blockSize);

    std::mutex m_mutex;
    std::condition_variable m_changed;
    size_t m_wanted = 0;
    unsigned m_asked = 0;
    unsigned m_answered = 0;
    bool m_ended = false;
    bool m_closed = false;
};

}
