#pragma once

#include <functional>
#include <limits>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <vector>

#include <QString>

#include "platform/sound/AudioInput.h"
#include "platform/tasks/Lifetime.h"
#include "platform/tasks/MainLoop.h"
#include "platform/tasks/Notifications.h"

// Records one take at a time as the recogniser wants it, and goes on when the microphone is exchanged meanwhile.
// Main thread only.
class AudioRecorder {
public:
    using Listener = std::function<void(std::span<const float> samples)>;

    AudioRecorder() = default;
    ~AudioRecorder();

    std::function<void(float level)> onLevel;     // 0 to 1, twenty times a second
    std::function<void()> onLost;     // no more sound will come; what was recorded is kept

    // Gives the reason, for the user, when it cannot. A file is heard in place of the microphone, at its own pace.
    [[nodiscard]] std::optional<QString> start(const std::optional<QString>& simulatedFile = {});

    // Closes the microphone and hands over all samples.
    std::vector<float> stop();

    size_t count() const;
    std::vector<float> peek(size_t from = 0, size_t to = std::numeric_limits<size_t>::max()) const;
    float peakLevel() const;     // of the running recording, or the last one

    // The one listener gets all samples so far at once, then each new portion on the sound's own thread, where it must
    // not wait. None removes it, and so does `stop`: it is not called once they have returned.
    void stream(Listener listener);

    void simulateInputChange() { inputChanged(); }
    bool simulatedDelivered() const { return m_simulatedDelivered; }

private:
    bool openInput();
    void inputChanged();
    void play(std::vector<float> sound);
    void deliver(std::span<const float> samples);

    mutable std::mutex m_mutex;
    std::vector<float> m_samples;     // this and the next three are guarded by the mutex
    size_t m_measured = 0;     // the samples whose level is known
    float m_peak = 0;
    Listener m_listener;

    std::function<void(float)> m_tellLevel;
    platform::Lifetime m_recording;
    std::unique_ptr<platform::AudioInput> m_input;
    platform::Observation m_devices;     // while the microphone is recorded
    int m_restarts = 0;
    std::unique_ptr<platform::RepeatingTimer> m_simulation;
    bool m_simulatedDelivered = false;
};
