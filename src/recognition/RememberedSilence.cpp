#include "recognition/RememberedSilence.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <utility>

#include <ggml.h>
#include <whisper.h>

// The library's header lacks what our patch adds to it.
extern "C" void* whisper_window_memory(whisper_context* context, int block, size_t* size);

namespace {

struct Block {
    std::span<char> memory;
    size_t layers = 0;     // of keys, and as many of values
};

std::array<Block, 2> blocks(whisper_context* context)
{
    const auto block = [context](int number, int layers) {
        size_t size = 0;
        char* const begin = static_cast<char*>(whisper_window_memory(context, number, &size));
        return Block { { begin, size }, size_t(2 * layers) };
    };
    return { block(0, whisper_model_n_audio_layer(context)), block(1, whisper_model_n_text_layer(context)) };
}

// The library measures all of a window by its loudest moment, so silence after speech is another input than silence alone:
// this one, where the speech is as loud as `RememberedSilence::kPeak`. The files that users keep do not tell the value that
// they were made with: they need another name when it changes.
constexpr float kBesideSpeech = -0.65F;

bool hearSilence(whisper_context* context, int threads)
{
    const int frames = 2 * whisper_n_audio_ctx(context), bands = whisper_model_n_mels(context);
    const std::vector<float> silence(size_t(frames) * size_t(bands), kBesideSpeech);
    return whisper_set_mel(context, silence.data(), frames, bands) == 0 && whisper_encode(context, 0, threads) == 0;
}

}

bool RememberedSilence::load(whisper_context* context, const DerivedFile& file, int threads)
{
    m_context = context;
    m_overwritten = whisper_n_audio_ctx(context);
    const auto [encoder, decoder] = blocks(context);
    const auto size = qint64(encoder.memory.size() + decoder.memory.size());
    const auto map = [&] {
        m_file.setFileName(file.path());
        if (file.size() == size && m_file.open(QIODevice::ReadOnly))
            m_silence = reinterpret_cast<const char*>(m_file.map(0, size));
        return m_silence != nullptr;
    };
    if (map())
        return true;
    if (!hearSilence(context, threads))
        return false;
    const bool isKept = file.write([&](QIODevice& kept) {
        return std::ranges::all_of(std::array { encoder, decoder }, [&](const Block& block) {
            return kept.write(block.memory.data(), qint64(block.memory.size())) == qint64(block.memory.size());
        });
    });
    if (isKept && map())
        return true;
    for (const Block& block : { encoder, decoder })
        m_copy.insert(m_copy.end(), block.memory.begin(), block.memory.end());
    m_silence = m_copy.data();
    return true;
}

void RememberedSilence::makeWay(int steps)
{
    const int before = std::exchange(m_overwritten, steps);
    if (steps >= before)
        return;
    const size_t step = size_t(whisper_model_n_audio_state(m_context)) * sizeof(ggml_fp16_t);
    const char* silence = m_silence;
    for (const Block& block : blocks(m_context)) {
        const size_t layer = block.memory.size() / block.layers;
        for (size_t at = 0; at < block.memory.size(); at += layer, silence += layer)
            std::memcpy(&block.memory[at + size_t(steps) * step], silence + size_t(steps) * step,
                size_t(before - steps) * step);
    }
}
