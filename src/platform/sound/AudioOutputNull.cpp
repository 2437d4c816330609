/*
 * Stands in for a device: a feeder produces the samples, which are counted and thrown away, and
 * the clock decides how many of them have been heard. While it plays, a timer on the main thread
 * moves the position on, asks the feeder for more and notices the end. The feeder's thread and the
 * main thread share nothing but the two atomics in `Given`.
 */
#include "platform/sound/AudioDevices.h"

#include <algorithm>
#include <atomic>
#include <chrono>

#include "platform/sound/AudioFeeder.h"
#include "platform/sound/PulseServer.h"
#include "platform/tasks/MainLoop.h"
#include "platform/tasks/Notifications.h"

namespace platform {

namespace {

using Clock = std::chrono::steady_clock;

constexpr double kTick = 0.01;
constexpr double kAhead = 0.1;

// Silence that takes as long as the sound would.
class AudioOutputNull : public AudioOutput {
public:
    AudioOutputNull(int sampleRate, Fill fill, double delay)
        : m_sampleRate(sampleRate)
        , m_earliest(Clock::now() + std::chrono::duration_cast<Clock::duration>(std::chrono::duration<double>(delay)))
        , m_feeder(AudioFeeder::start(sampleRate, std::move(fill), [given = m_given](std::span<const float> samples) {
            given->samples += samples.size();
            given->ended = samples.empty();
        }))
    {
    }

    ~AudioOutputNull() override { m_feeder->close(); }

    std::optional<QString> play() override
    {
        if (m_timer)
            return std::nullopt;
        if (!m_feeder->answers(1))
            return "the sound does not come";
        m_since = std::max(Clock::now(), m_earliest);
        m_timer = std::make_unique<RepeatingTimer>(kTick, [this] { tick(); });
        return std::nullopt;
    }

    void pause() override
    {
        // Read before the timer goes: without a timer `heard` returns `m_before` alone, and the
        // time since the last tick would be lost.
        m_before = heard();
        m_timer.reset();
    }

    double heard() const override
    {
        const double passed = m_timer ? std::chrono::duration<double>(Clock::now() - m_since).count() : 0;
        // Before `m_earliest` the time passed is negative and counts as zero. Sound that was not
        // given cannot be heard: 0.50 s before plus 0.02 s passed is 0.52 s, but 0.51 s if no more
        // was given.
        return std::min(m_before + std::max(0.0, passed), given());
    }

    bool isAudible() const override { return false; }

private:
    struct Given {
        std::atomic<size_t> samples = 0;
        std::atomic<bool> ended = false;
    };

    double given() const { return double(m_given->samples) / m_sampleRate; }

    void tick()
    {
        // Time does not pass while there is nothing to hear.
        m_before = heard();
        m_since = std::max(Clock::now(), m_earliest);
        if (m_before < given() || !m_given->ended) {
            // Keeps `kAhead` in store: with 0.5 s heard and 0.55 s given, 0.05 s is missing, which
            // is 1200 samples at 24000 Hz.
            m_feeder->want(size_t(std::max(0.0, m_before + kAhead - given()) * m_sampleRate));
            return;
        }
        m_timer.reset();
        if (const std::function<void()> finish = onFinish)     // which may end this output
            finish();
    }

    // Here `onLost` means that a real server is ready, so the owner can open an audible output and
    // go on from `heard()`.
    void serverChanged()
    {
        const auto hasServer = [] {
            const PulseServer::Lock lock;
            return PulseServer::shared().readyContext() != nullptr;
        };
        if (const std::function<void()> lose = onLost; lose && hasServer())
            lose();
    }

    const int m_sampleRate;
    const Clock::time_point m_earliest;
    // Has to stand before `m_feeder`, whose callback copies this pointer while the feeder is being
    // made.
    const std::shared_ptr<Given> m_given = std::make_shared<Given>();
    const std::shared_ptr<AudioFeeder> m_feeder;
    std::unique_ptr<RepeatingTimer> m_timer;     // while it plays
    Clock::time_point m_since;
    double m_before = 0;
    const Observation m_server = observe(kSoundServerChanged, [this] { serverChanged(); });
};

}

std::unique_ptr<AudioOutput> openNullOutput(int sampleRate, AudioOutput::Fill fill, double delay)
{
    return std::make_unique<AudioOutputNull>(sampleRate, std::move(fill), delay);
}

}
