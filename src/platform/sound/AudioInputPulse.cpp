/*
 * Records from the sound server through one PulseAudio stream. `open` makes the object on the main
 * thread and `connect` gives it the stream, whose callbacks run on the server loop's own thread:
 * samples go straight to `m_deliver` there, while a loss is sent over to the main thread before
 * `onLost` is called. The stream is set up and torn down under the server's lock, so that the
 * destructor can cut the callbacks off before the object goes.
 */
#include "platform/sound/AudioInput.h"

#include "platform/sound/Microphone.h"
#include "platform/sound/PulseServer.h"
#include "platform/tasks/Lifetime.h"
#include "platform/tasks/MainLoop.h"

namespace platform {

namespace {

class AudioInputPulse : public AudioInput {
public:
    explicit AudioInputPulse(Deliver deliver)
        : m_deliver(std::move(deliver))
    {
    }

    ~AudioInputPulse() override
    {
        const PulseServer::Lock lock;
        if (!m_stream)
            return;
        pa_stream_set_state_callback(m_stream, nullptr, nullptr);
        pa_stream_set_read_callback(m_stream, nullptr, nullptr);
        // One that the server has not answered yet cannot be disconnected, and would go on recording.
        if (pa_stream_get_state(m_stream) == PA_STREAM_CREATING)
            pa_stream_set_state_callback(m_stream, disconnectWhenReady, nullptr);
        else
            pa_stream_disconnect(m_stream);
        pa_stream_unref(m_stream);
    }

    bool connect(int sampleRate)
    {
        constexpr uint32_t kServerDecides = ~0U;
        constexpr pa_usec_t kPortion = 20 * PA_USEC_PER_MSEC;
        const pa_sample_spec format { PA_SAMPLE_FLOAT32NE, uint32_t(sampleRate), 1 };
        // Asks for portions of 20 ms, which sets how often samples arrive: at 16000 Hz that is 320
        // samples, or 1280 bytes.
        const pa_buffer_attr buffer { kServerDecides, kServerDecides, kServerDecides, kServerDecides,
            uint32_t(pa_usec_to_bytes(kPortion, &format)) };

        const PulseServer::Lock lock;
        pa_context* context = PulseServer::shared().readyContext();
        m_stream = context ? pa_stream_new(context, "Dictation", &format, nullptr) : nullptr;
        if (!m_stream)
            return false;
        pa_stream_set_state_callback(
            m_stream,
            [](pa_stream* stream, void* self) {
                if (!PA_STREAM_IS_GOOD(pa_stream_get_state(stream)))
                    onMain(input(self).m_tellLost);
            },
            this);
        pa_stream_set_read_callback(
            m_stream, [](pa_stream*, size_t, void* self) { input(self).read(); }, this);
        return pa_stream_connect_record(m_stream, nullptr, &buffer, PA_STREAM_ADJUST_LATENCY) == 0;
    }

private:
    static AudioInputPulse& input(void* self) { return *static_cast<AudioInputPulse*>(self); }

    static void disconnectWhenReady(pa_stream* stream, void*)
    {
        if (pa_stream_get_state(stream) == PA_STREAM_READY)
            pa_stream_disconnect(stream);
    }

    // Several portions may be waiting, so it reads until the size is zero. A gap has a size but no
    // data: nothing is delivered, yet it has to be dropped like the rest, or the next peek would
    // return it again.
    void read()
    {
        const void* data = nullptr;     // none for a gap
        size_t bytes = 0;
        while (pa_stream_peek(m_stream, &data, &bytes) == 0 && bytes > 0) {
            if (data)
                m_deliver({ static_cast<const float*>(data), bytes / sizeof(float) });
            pa_stream_drop(m_stream);
        }
    }

    const Deliver m_deliver;
    pa_stream* m_stream = nullptr;
    Lifetime m_lifetime;
    const Task m_tellLost = m_lifetime.guard([this] {
        if (const Task lost = onLost)
            lost();
    });
};

}

std::unique_ptr<AudioInput> AudioInput::open(int sampleRate, Deliver deliver)
{
    expectMainThread();
    if (!PulseServer::shared().connect() || !microphone::isPresent())
        return nullptr;
    auto input = std::make_unique<AudioInputPulse>(std::move(deliver));
    // An input that fails to connect is destroyed here, and its destructor gives back a stream
    // that was already made.
    return input->connect(sampleRate) ? std::move(input) : nullptr;
}

}
