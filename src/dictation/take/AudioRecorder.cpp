/*
 * Collects the sound of one take, from the microphone or from a file played at its own pace, and
 * measures how loud it is. Either source ends in `deliver`, which under the mutex stores the
 * samples, hands them to the listener and sends levels to the main thread. `stop` shuts the source
 * before it takes the samples away, and `start` begins with it. A changed input is reopened a
 * limited number of times.
 */
#include "dictation/take/AudioRecorder.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "foundation/Log.h"
#include "foundation/Stopwatch.h"
#include "foundation/Tell.h"
#include "foundation/text/L10n.h"
#include "platform/sound/Microphone.h"
#include "recognition/WhisperEngine.h"

namespace {

constexpr size_t kSampleRate = WhisperEngine::kSampleRate;
constexpr size_t kMeasured = kSampleRate / 20;     // the samples of one level
constexpr int kMostRestarts = 3;

// Room that is not used takes no memory, and a take that grows within it is never moved.
constexpr size_t kReserved = 10 * 60 * kSampleRate;

// From 60 dB below the loudest possible sound up to that.
float level(std::span<const float> samples)
{
    // The mean power of silence is 0, whose logarithm is minus infinity, and the clamp turns that
    // into 0. A power of 0.001 is -30 dB and gives 0.5.
    const double power =
        std::inner_product(samples.begin(), samples.end(), samples.begin(), 0.0) / double(samples.size());
    return float(std::clamp((10 * std::log10(power) + 60) / 60, 0.0, 1.0));
}

}

AudioRecorder::~AudioRecorder()
{
    stop();
}

std::optional<QString> AudioRecorder::start(const std::optional<QString>& simulatedFile)
{
    platform::expectMainThread();
    stop();
    m_samples.reserve(kReserved);
    m_peak = 0;
    m_restarts = 0;
    m_simulatedDelivered = false;
    m_tellLevel = m_recording.guard([this](float level) { tell(onLevel, level); });

    if (simulatedFile) {
        std::optional<std::vector<float>> sound = WhisperEngine::pcm16k(*simulatedFile);
        if (!sound)
            return "Cannot read " + *simulatedFile;
        play(std::move(*sound));
        return std::nullopt;
    }
    if (!openInput())
        return L("No microphone input (permission not granted?)");
    m_devices = platform::observe(platform::microphone::kChanged, [this] { inputChanged(); });
    return std::nullopt;
}

std::vector<float> AudioRecorder::stop()
{
    m_devices = nullptr;
    m_input = nullptr;
    m_simulation = nullptr;
    // Levels still on their way to the main thread belong to the old take and are dropped.
    m_recording.renew();

    // No lock is needed: nothing delivers sound any more.
    m_listener = nullptr;
    m_measured = 0;
    return std::exchange(m_samples, {});
}

size_t AudioRecorder::count() const
{
    const std::lock_guard lock(m_mutex);
    return m_samples.size();
}

std::vector<float> AudioRecorder::peek(size_t from, size_t to) const
{
    const std::lock_guard lock(m_mutex);
    to = std::min(to, m_samples.size());
    // Bounds past the end are cut: of 1000 samples, 900 to 2000 gives the last 100, and 1200 to
    // 2000 none.
    return { m_samples.data() + std::min(from, to), m_samples.data() + to };
}

float AudioRecorder::peakLevel() const
{
    const std::lock_guard lock(m_mutex);
    return m_peak;
}

void AudioRecorder::stream(Listener listener)
{
    const std::lock_guard lock(m_mutex);
    m_listener = std::move(listener);
    // Catching up under the same lock as `deliver` leaves no gap and no repeat between the old
    // sound and the new.
    if (m_listener && !m_samples.empty())
        m_listener(m_samples);
}

bool AudioRecorder::openInput()
{
    m_input = nullptr;
    m_input = platform::AudioInput::open(kSampleRate, [this](std::span<const float> samples) { deliver(samples); });
    if (m_input)
        m_input->onLost = [this] {
            m_input = nullptr;
            inputChanged();
        };
    return m_input != nullptr;
}

void AudioRecorder::inputChanged()
{
    platform::expectMainThread();
    // Not set while a file is played or after `stop`, when a late change must not open the
    // microphone.
    if (!m_devices)
        return;
    const bool isPresent = platform::microphone::isPresent();
    // Only a successful opening counts as a restart. A failed one leaves `m_input` empty and so
    // ends in the loss below.
    if (isPresent && m_restarts < kMostRestarts && openInput())
        return Log::write(QString("recorder: the input changed, restart %1").arg(++m_restarts));
    if (isPresent && m_input)
        return;
    m_input = nullptr;     // without a microphone the server would go on with what the speakers play
    m_devices = nullptr;
    Log::write("recorder: the microphone is gone, keeping what was recorded");
    tell(onLost);
}

void AudioRecorder::play(std::vector<float> sound)
{
    static constexpr double kTick = 0.1;
    static constexpr size_t kPortion = kSampleRate / 10;
    m_simulation =
        std::make_unique<platform::RepeatingTimer>(kTick, [this, sound = std::move(sound), clock = Stopwatch()] {
            // Goes by the clock, so a late tick catches up: at 0.34 seconds three portions are
            // due, and if one was delivered two follow.
            const size_t due = std::min(size_t(std::lround(clock.seconds() / kTick)) * kPortion, sound.size());
            for (size_t at = count(); at < due; at += kPortion)
                deliver(std::span(sound).subspan(at, std::min(kPortion, due - at)));
            m_simulatedDelivered = due == sound.size();
        });
}

void AudioRecorder::deliver(std::span<const float> samples)
{
    const std::lock_guard lock(m_mutex);
    m_samples.insert(m_samples.end(), samples.begin(), samples.end());
    if (m_listener)
        m_listener(samples);
    // What does not fill a window waits for the next delivery: one and a half windows give one
    // level now, and the half is measured later.
    for (; m_measured + kMeasured <= m_samples.size(); m_measured += kMeasured) {
        const float found = level(std::span(m_samples).subspan(m_measured, kMeasured));
        m_peak = std::max(m_peak, found);
        platform::onMain([tellLevel = m_tellLevel, found] { tellLevel(found); });
    }
}
