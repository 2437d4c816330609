// The voice helper: espeak-ng in a process of its own, because some texts crash that library. It ends with the program.

#include <algorithm>
#include <csignal>
#include <cstring>
#include <string>

#include <espeak-ng/speak_lib.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/uio.h>
#include <unistd.h>

#include "platform/sound/helper/Wire.h"

using namespace platform::espeak::wire;

namespace {

// The length of sound asked for per call of `onSpeech`; at 22050 Hz that is 11025 samples.
constexpr int kBlockMilliseconds = 500;

// Waits for all the bytes. Fewer mean that the other end has closed or the socket failed, and the
// helper ends quietly.
void receive(void* data, size_t size)
{
    if (size > 0 && recv(STDIN_FILENO, data, size, MSG_WAITALL) != ssize_t(size))
        _exit(0);
}

std::string receiveText(size_t size)
{
    std::string text(size, '\0');
    receive(text.data(), size);
    return text;
}

// Header and content leave in one call. A write that fails or falls short ends the process, since
// the reader could no longer tell where the next frame begins.
void sendFrame(Frame::Kind kind, const void* data, size_t size)
{
    const Frame frame { kind, uint32_t(size) };
    iovec parts[] = { { const_cast<Frame*>(&frame), sizeof frame }, { const_cast<void*>(data), size } };
    if (writev(STDIN_FILENO, parts, 2) != ssize_t(sizeof frame + size))
        _exit(0);
}

void listVoices()
{
    for (const espeak_VOICE** voice = espeak_ListVoices(nullptr); *voice; ++voice) {
        std::string fields = std::string((*voice)->identifier) + '\0' + (*voice)->name + '\0';
        // Its languages stand one after another, each behind a byte of priority.
        for (const char* entry = (*voice)->languages; *entry; entry += std::strlen(entry) + 1)
            fields += std::string(++entry) + '\0';
        sendFrame(Frame::Kind::Voice, fields.data(), fields.size());
    }
}

// The library calls this for each block during `espeak_Synth`. The words of a block go out before
// its samples, and returning 0 lets the synthesis go on.
int onSpeech(short* samples, int count, espeak_EVENT* event)
{
    int& sent = *static_cast<int*>(event->user_data);
    // The library may call without samples, for instance at the end; the count must then be 0.
    count = samples ? count : 0;
    for (; event->type != espeakEVENT_LIST_TERMINATED; ++event) {
        if (event->type != espeakEVENT_WORD)
            continue;
        // Event samples count from the start of the text, as `sent` does. With 11025 sent and a
        // block of 11025, a word is held between 11025 and 22050, so it never points outside the
        // block that follows it.
        const Word word { event->text_position, event->length, std::clamp(event->sample, sent, sent + count) };
        sendFrame(Frame::Kind::Word, &word, sizeof word);
    }
    sendFrame(Frame::Kind::Samples, samples, size_t(count) * sizeof *samples);
    sent += count;
    return 0;
}

bool speak(const Request& request)
{
    // Voice and text are both read before anything can fail. Otherwise their bytes would stay in
    // the socket and be taken for the next request.
    const std::string voice = receiveText(request.voiceSize);
    const std::string text = receiveText(request.textSize);
    if (espeak_SetVoiceByName(voice.c_str()) != EE_OK)
        return false;
    espeak_SetParameter(espeakRATE, request.wordsPerMinute, 0);
    const unsigned flags = espeakCHARS_UTF8 | (request.endsWithPause ? espeakENDPAUSE : 0);
    int sent = 0;
    // The size includes the closing zero. The synthesis is synchronous, so `sent` outlives all the
    // callbacks that get its address.
    return espeak_Synth(text.c_str(), text.size() + 1, 0, POS_CHARACTER, 0, flags, nullptr, &sent) == EE_OK;
}

}

int main()
{
    prctl(PR_SET_PDEATHSIG, SIGKILL);     // also while it hangs
    prctl(PR_SET_DUMPABLE, 0);     // a core file would keep the user's text

    espeak_SetSynthCallback(onSpeech);
    // With this option a failed start is returned as a value instead of ending the process inside
    // the library.
    const int sampleRate =
        espeak_Initialize(AUDIO_OUTPUT_SYNCHRONOUS, kBlockMilliseconds, nullptr, espeakINITIALIZE_DONT_EXIT);
    if (sampleRate <= 0)
        return 1;
    // Left only through `_exit` in `receive` or `sendFrame`.
    for (;;) {
        Request request;
        receive(&request, sizeof request);
        int32_t rate = sampleRate;
        if (request.kind == Request::Kind::ListVoices)
            listVoices();
        else if (!speak(request))
            rate = 0;
        // Sent after every request, also a failed one, because the program reads frames until this
        // one comes.
        sendFrame(Frame::Kind::Done, &rate, sizeof rate);
    }
}
