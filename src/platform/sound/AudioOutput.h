#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>

#include <QString>

namespace platform {

// Plays mono sound and knows, at any moment, how much of it has been heard.
// Made on the main thread; `fill` runs on the output's own thread, everything else on the main thread.
class AudioOutput {
public:
    // Writes the next samples and says how many; 0 means that the sound has ended. A call that never returns is left
    // behind with all that `fill` holds.
    using Fill = std::function<size_t(std::span<float> samples)>;

    // Finds the sound server, which may take a second, so that `open` need not. Any thread.
    static void prepare();

    // The sound server when one answers, else silence that takes as long as the sound would.
    static std::unique_ptr<AudioOutput> open(int sampleRate, Fill fill);

    virtual ~AudioOutput() = default;

    // Gives the reason when `fill` does not answer within a second. Never waits for the device.
    virtual std::optional<QString> play() = 0;
    virtual void pause() = 0;

    // Seconds heard since the output was opened; stands still while paused.
    virtual double heard() const = 0;

    // False for the silence that stands in for a device.
    virtual bool isAudible() const = 0;

    std::function<void()> onFinish;     // heard to the end
    std::function<void()> onLost;     // the device went, hangs or is back: a new output can go on from `heard()`
};

}
