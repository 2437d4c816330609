#include <algorithm>

#include <whisper.h>

#include <QStringDecoder>

#include "recognition/SpeechModel.h"

namespace {

constexpr int kWindow = 384;     // holds five seconds, and silence enough for the model to see their end
constexpr size_t kLongestPrompt = 32;     // tokens; each costs time in every glance

using Tokens = std::vector<whisper_token>;

// The tokens that come before the text: the prompt, or only the end of a long one, and then the language.
Tokens opening(whisper_context* context, const SpeechModel::Request& request)
{
    Tokens tokens(size_t(request.prompt.size()));
    tokens.resize(size_t(std::max(0, whisper_tokenize(context, request.prompt, tokens.data(), int(tokens.size())))));
    if (tokens.size() > kLongestPrompt)
        tokens.erase(tokens.begin(), tokens.end() - kLongestPrompt);
    if (!tokens.empty())
        tokens.insert(tokens.begin(), whisper_token_prev(context));
    tokens.insert(tokens.end(),
        { whisper_token_sot(context), whisper_token_lang(context, whisper_lang_id(request.language)),
            whisper_token_transcribe(context), whisper_token_not(context) });
    return tokens;
}

// In a short window the model may miss the end and start over. Then only the first copy stays.
bool dropRepetition(Tokens& tokens)
{
    for (size_t phrase = 1;; ++phrase) {
        const size_t repeated = std::max<size_t>(phrase, 4);
        if (phrase + repeated > tokens.size())
            return false;
        const auto copy = tokens.end() - std::ptrdiff_t(repeated);
        if (std::equal(copy, tokens.end(), copy - std::ptrdiff_t(phrase))) {
            tokens.erase(copy, tokens.end());
            return true;
        }
    }
}

// A character whose bytes are not all there is left out.
QString textOf(whisper_context* context, const Tokens& tokens)
{
    QByteArray bytes;
    for (const whisper_token token : tokens)
        bytes += whisper_token_to_str(context, token);
    return QString(QStringDecoder(QStringDecoder::Utf8)(bytes)).remove(QChar::ReplacementCharacter).trimmed();
}

}

// Most of the time goes into the model's view of the sound, which is the same for all languages.
std::optional<QStringList> SpeechModel::glance(
    std::span<const float> samples, const std::vector<Request>& requests, const std::atomic<bool>& isCancelled)
{
    if (!setWindow(std::min(kWindow, fullWindow()))
        || whisper_pcm_to_mel(m_context, samples.data(), int(samples.size()), m_threads) != 0 || isCancelled
        || whisper_encode(m_context, 0, m_threads) != 0 || isCancelled)
        return std::nullopt;

    const size_t most = 8 + samples.size() * 15 / WHISPER_SAMPLE_RATE;
    const whisper_token end = whisper_token_eot(m_context);
    QStringList texts;
    for (const Request& request : requests) {
        Tokens next = opening(m_context, request), said;
        for (int past = 0; said.size() < most && !dropRepetition(said);) {
            if (isCancelled || whisper_decode(m_context, next.data(), int(next.size()), past, m_threads) != 0)
                return std::nullopt;
            const float* logits =
                whisper_get_logits(m_context) + (next.size() - 1) * size_t(whisper_n_vocab(m_context));
            const auto likeliest = whisper_token(std::max_element(logits, logits + end + 1) - logits);
            if (likeliest == end)
                break;
            past += int(next.size());
            said.push_back(likeliest);
            next = { likeliest };
        }
        texts += textOf(m_context, said);
    }
    return texts;
}
