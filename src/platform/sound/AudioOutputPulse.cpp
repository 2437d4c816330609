/*
 * Plays through a PulseAudio stream that asks for samples when it has room. The request goes from
 * the server loop's thread to the feeder, which calls `fill` on its own thread and writes the
 * result into `Line` under the server's lock; an empty result drains the stream, and the end of
 * the drain leads to `onFinish` on the main thread. The stream starts corked and takes the last
 * wish of `play` or `pause` once it is ready. A stream that fails, or stops progressing while it
 * plays, ends in `onLost`.
 */
#include "platform/sound/AudioDevices.h"

#include <algorithm>
#include <chrono>

#include "platform/sound/AudioFeeder.h"
#include "platform/sound/PulseServer.h"
#include "platform/tasks/Lifetime.h"
#include "platform/tasks/MainLoop.h"
#include "platform/tasks/SerialQueue.h"

namespace platform {

namespace {

using Clock = std::chrono::steady_clock;

constexpr double kPatience = 1;
constexpr double kLongestSilence = 3;     // while it plays; some devices take seconds to wake up
constexpr double kAhead = 0.1;
constexpr double kBetweenTries = 0.1;

// When the server last took a stream and played nothing of it, as one without a device does. Main thread only.
std::optional<Clock::time_point> refused;

// What the feeder's thread shares with the output, and keeps when it hangs.
struct Line {
    pa_stream* stream = nullptr;     // under the lock, like everything here; none once closed
    PulseOperation drain;
    size_t written = 0;
    pa_stream_success_cb_t onDrained = nullptr;
    void* output = nullptr;

    void write(std::span<const float> samples)
    {
        // The feeder may still bring samples after the output has closed the line; they are
        // dropped here.
        if (!stream)
            return;
        if (samples.empty()) {
            // Empty samples mark the end of the sound. What was written before is still to be
            // played, so the end is reported by the drain and not from here.
            drain.reset(pa_stream_drain(stream, onDrained, output));
            return;
        }
        pa_stream_write(stream, samples.data(), samples.size_bytes(), nullptr, 0, PA_SEEK_RELATIVE);
        written += samples.size();
    }
};

class AudioOutputPulse : public AudioOutput {
public:
    AudioOutputPulse(int sampleRate, Fill fill)
        : m_sampleRate(sampleRate)
        , m_feeder(AudioFeeder::start(sampleRate, std::move(fill), [line = m_line](std::span<const float> samples) {
            const PulseServer::Lock lock;
            line->write(samples);
        }))
    {
        const PulseServer::Lock lock;
        if (pa_context* context = PulseServer::shared().readyContext())
            connect(context);
        // Posted and not called, because nobody can have set `onLost` while the constructor still
        // runs.
        if (!m_line->stream)
            onMain(losing());
    }

    ~AudioOutputPulse() override
    {
        m_feeder->close();
        const PulseServer::Lock lock;
        m_line->drain.reset();
        // Emptied under the lock, so that a write by the feeder's thread comes either before this
        // or finds no stream. The callbacks go first, because disconnecting changes the state and
        // would report a loss.
        if (pa_stream* stream = std::exchange(m_line->stream, nullptr)) {
            pa_stream_set_state_callback(stream, nullptr, nullptr);
            pa_stream_set_write_callback(stream, nullptr, nullptr);
            pa_stream_disconnect(stream);
            pa_stream_unref(stream);
        }
    }

    std::optional<QString> play() override
    {
        // The feeder is asked for samples by the write callback, which needs a ready stream.
        // Before that there is nothing to wait for, and `play` succeeds at once; `watch` then
        // deals with a stream that never gets ready.
        if (cork(false) && !m_feeder->answers(kPatience))
            return "the sound does not come";
        m_progressed = Clock::now();
        m_watch = std::make_unique<RepeatingTimer>(1, [this] { watch(); });
        return std::nullopt;
    }

    void pause() override
    {
        m_watch.reset();
        cork(true);
        m_heard = heard();
    }

    double heard() const override
    {
        const PulseServer::Lock lock;
        pa_usec_t latency = 0;
        int isNegative = 0;
        if (m_line->stream && pa_stream_get_latency(m_line->stream, &latency, &isNegative) == 0) {
            const double given = double(m_line->written) / m_sampleRate;
            const double ahead = isNegative ? 0 : double(latency) / PA_USEC_PER_SEC;
            // What was written less what is still on its way: 48000 samples at 24000 Hz are 2 s,
            // and with a latency of 0.3 s, 1.7 s have been heard. The estimate can waver, so the
            // maximum keeps the position from going back. Without a latency the last position
            // stands.
            m_heard = std::max(m_heard, given - ahead);
        }
        return m_heard;
    }

    bool isAudible() const override { return true; }

private:
    void connect(pa_context* context)
    {
        const pa_sample_spec format { PA_SAMPLE_FLOAT32NE, uint32_t(m_sampleRate), 1 };
        constexpr uint32_t kServerDecides = ~0U;
        // The second field of the buffer is how much the server tries to hold: 0.1 s at 24000 Hz
        // is 2400 samples, or 9600 bytes.
        const auto ahead = uint32_t(pa_usec_to_bytes(pa_usec_t(kAhead * PA_USEC_PER_SEC), &format));
        const pa_buffer_attr buffer { kServerDecides, ahead, kServerDecides, kServerDecides, kServerDecides };
        pa_stream* stream = pa_stream_new(context, "Reading", &format, nullptr);
        if (!stream)
            return;
        pa_stream_set_state_callback(
            stream, [](pa_stream*, void* self) { output(self).stateChanged(); }, this);
        pa_stream_set_write_callback(
            stream, [](pa_stream*, size_t bytes, void* self) { output(self).m_feeder->want(bytes / sizeof(float)); },
            this);
        // Set before the stream is connected, since `stateChanged` reads it and may run from
        // within that call.
        m_line->stream = stream;
        m_line->output = this;
        m_line->onDrained = [](pa_stream*, int, void* self) { onMain(output(self).finishing()); };
        // Corked at first, so that nothing is heard before `play`. The two timing flags keep the
        // latency that `heard` asks for up to date between the server's reports.
        pa_stream_connect_playback(stream, nullptr, &buffer,
            pa_stream_flags_t(PA_STREAM_START_CORKED | PA_STREAM_ADJUST_LATENCY | PA_STREAM_AUTO_TIMING_UPDATE
                | PA_STREAM_INTERPOLATE_TIMING),
            nullptr, nullptr);
    }

    static AudioOutputPulse& output(void* self) { return *static_cast<AudioOutputPulse*>(self); }

    void stateChanged()
    {
        const pa_stream_state_t state = pa_stream_get_state(m_line->stream);
        if (state == PA_STREAM_CREATING)
            return;
        m_isReady = state == PA_STREAM_READY;
        if (m_isReady)
            sendCorked();
        else
            onMain(losing());
    }

    // Gives up a device that hangs. The server is looked for in the background first: the next sound need not wait.
    void watch()
    {
        const double heardBefore = std::exchange(m_watched, heard());
        if (m_watched > heardBefore)
            m_progressed = Clock::now();
        if (Clock::now() - m_progressed < std::chrono::duration<double>(kLongestSilence))
            return;
        m_watch.reset();
        const PulseServer::Lock lock;
        // Disconnecting ends this stream too, and its state callback would report the loss at
        // once. Without it `onLost` comes a single time, after the new connection was tried.
        pa_stream_set_state_callback(m_line->stream, nullptr, nullptr);
        PulseServer::shared().disconnect();
        inBackground([lose = losing()] {
            PulseServer::shared().connect();
            onMain(lose);
        });
    }

    // Pauses the stream or lets it go on. False while it is not ready yet: then this happens as soon as it is.
    bool cork(bool corked)
    {
        const PulseServer::Lock lock;
        m_isCorked = corked;
        if (m_isReady)
            sendCorked();
        return m_isReady;
    }

    void sendCorked()
    {
        if (pa_operation* sent = pa_stream_cork(m_line->stream, m_isCorked, nullptr, nullptr))
            pa_operation_unref(sent);
    }

    // The callbacks are copied because they may end the output.
    Task finishing()
    {
        return m_lifetime.guard([this] {
            if (const std::function<void()> finish = onFinish)
                finish();
        });
    }

    Task losing()
    {
        return m_lifetime.guard([this] {
            // Nothing heard at all means that the server took the stream in vain. An owner that
            // opens a new output from `onLost`, within 0.1 s, then gets none from
            // `openPulseOutput` and so the silent one, instead of going round in circles.
            if (heard() == 0)
                refused = Clock::now();
            if (const std::function<void()> lose = onLost)
                lose();
        });
    }

    const int m_sampleRate;
    const std::shared_ptr<Line> m_line = std::make_shared<Line>();
    const std::shared_ptr<AudioFeeder> m_feeder;
    bool m_isReady = false;     // under the lock, like the next one
    bool m_isCorked = true;
    mutable double m_heard = 0;
    std::unique_ptr<RepeatingTimer> m_watch;     // while it plays
    double m_watched = 0;     // what it had heard when it last looked
    Clock::time_point m_progressed;
    Lifetime m_lifetime;
};

}

// Takes `fill` by reference and moves from it only on success: after a null result the caller
// still has it for the silent output.
std::unique_ptr<AudioOutput> openPulseOutput(int sampleRate, AudioOutput::Fill& fill)
{
    const bool justRefused = refused && Clock::now() - *refused < std::chrono::duration<double>(kBetweenTries);
    if (justRefused || !PulseServer::shared().connect())
        return nullptr;
    return std::make_unique<AudioOutputPulse>(sampleRate, std::move(fill));
}

}
