#include "recognition/SpeechModel.h"

#include <algorithm>
#include <cmath>

#include <whisper.h>

#include <QFile>
#include <QThread>

namespace {

constexpr size_t kShortest = WHISPER_SAMPLE_RATE * 11 / 10;     // the library refuses less than a second
constexpr int kStepsPerSecond = 50;     // of the model's view of the sound
constexpr int kMargin = 32;     // steps after the sound

// Without remembered silence the model needs some of its own.
constexpr int kOwnMargin = 64;
constexpr int kSmallestWindow = 256;

// Mean log-probabilities of a text: what the large model makes up in noise lies below the first.
constexpr float kNoise = -1;
constexpr float kUnsure = -0.8F;
constexpr double kFewest = 1.5;     // tokens in a second of speech

whisper_context* open(const QString& path, bool withFlashAttention)
{
    whisper_log_set([](ggml_log_level, const char*, void*) {}, nullptr);
    whisper_context_params params = whisper_context_default_params();
    params.flash_attn = withFlashAttention;
    return whisper_init_from_file_with_params(QFile::encodeName(path).constData(), params);
}

void makeAsLoud(std::vector<float>& samples, float peak)
{
    const auto [lowest, highest] = std::ranges::minmax(samples);
    if (const float loudest = std::max(-lowest, highest); loudest > 0)
        for (float& sample : samples)
            sample *= peak / loudest;
}

// Whether a phrase is said twice in a row. The copy may begin and end differently.
bool repeatsItself(const std::vector<whisper_token>& tokens)
{
    for (size_t phrase = 1; phrase < tokens.size(); ++phrase) {
        size_t repeated = 0;
        for (size_t at = phrase; at < tokens.size(); ++at) {
            repeated = tokens[at] == tokens[at - phrase] ? repeated + 1 : 0;
            if (repeated >= 4 && repeated + 2 >= phrase)
                return true;
        }
    }
    return false;
}

}

struct SpeechModel::Pass {
    Heard heard;
    bool isEmpty = false;
    bool isDoubtful = false;
};

// Asks after each window that gave text how sure the model is of silence there.
struct SpeechModel::SilenceWatch {
    SpeechModel* model;
    int segments = 0;
    float highest = 0;

    void windowEnds()
    {
        const int heard = whisper_full_n_segments(model->m_context);
        if (heard > segments)
            highest = std::max(highest, model->noSpeech());
        segments = heard;
    }
};

std::unique_ptr<SpeechModel> SpeechModel::load(const QString& path, std::optional<int> threads)
{
    // With flash attention it would read past the end of a short window.
    whisper_context* const context = open(path, false);
    return context ? std::unique_ptr<SpeechModel>(new SpeechModel(context, threads.value_or(halfOfTheCores())))
                   : nullptr;
}

std::unique_ptr<SpeechModel> SpeechModel::loadWithSilence(const QString& path, const DerivedFile& silence)
{
    whisper_context* const context = open(path, true);
    if (!context)
        return nullptr;
    std::unique_ptr<SpeechModel> model(new SpeechModel(context, halfOfTheCores()));
    return model->m_silence.emplace().load(context, silence, model->m_threads) ? std::move(model) : nullptr;
}

// The speech engine works at the same time with the other half. The library's threads wait for each other after every
// step, so one more than there are free cores makes it slower, not faster.
int SpeechModel::halfOfTheCores()
{
    return std::clamp(QThread::idealThreadCount() / 2, 1, 8);
}

SpeechModel::SpeechModel(whisper_context* context, int threads)
    : m_context(context)
    , m_threads(threads)
{
}

SpeechModel::~SpeechModel()
{
    whisper_free(m_context);
}

std::optional<SpeechModel::Heard> SpeechModel::listen(std::span<const float> samples, const Request& request)
{
    std::vector<float> prepared;
    if (m_silence || samples.size() < kShortest) {
        prepared.assign(samples.begin(), samples.end());
        prepared.resize(std::max(samples.size(), kShortest));
        samples = prepared;
    }
    if (m_silence)
        makeAsLoud(prepared, RememberedSilence::kPeak);
    const int fitting = window(samples.size());
    std::optional<Pass> pass = listenOnce(samples, request, fitting);
    if (pass && pass->isDoubtful && fitting < fullWindow()) {
        std::optional<Pass> again = listenOnce(samples, request, fullWindow());
        const bool isNoise = pass->isEmpty && again && again->heard.confidence < kNoise;
        if (!isNoise)
            pass = std::move(again);
    }
    return pass ? std::optional(std::move(pass->heard)) : std::nullopt;
}

// The model computes its whole window, 30 s, whatever it is given: a fitting one saves most of the time.
int SpeechModel::window(size_t samples) const
{
    const double seconds = double(samples) / WHISPER_SAMPLE_RATE;
    const double sound = std::ceil(seconds * kStepsPerSecond);
    const double steps = m_silence ? sound + kMargin : std::max<double>(sound + kOwnMargin, kSmallestWindow);
    return int(std::min<double>(steps, fullWindow()));
}

int SpeechModel::fullWindow() const
{
    return whisper_n_audio_ctx(m_context);
}

std::optional<SpeechModel::Pass> SpeechModel::listenOnce(
    std::span<const float> samples, const Request& request, int window)
{
    const bool isKnown = languageNumber(request.language).has_value();
    if (!isKnown && !setWindow(window))
        return std::nullopt;

    whisper_full_params params = parameters(window);
    params.language = isKnown ? request.language.constData() : "auto";
    params.initial_prompt = request.prompt.isEmpty() ? nullptr : request.prompt.constData();
    params.token_timestamps = request.wordByWord;
    params.max_len = request.wordByWord ? 1 : 0;
    params.split_on_word = request.wordByWord;
    // A doubtful text is better heard again with the full window than guessed at. There two guesses have to do: with more
    // the library may take minutes.
    params.temperature_inc = window < fullWindow() ? 0 : 0.5F;
    params.greedy.best_of = 1;
    params.abort_callback_user_data = const_cast<std::stop_token*>(&request.stop);
    params.abort_callback = [](void* stop) { return static_cast<const std::stop_token*>(stop)->stop_requested(); };
    SilenceWatch silence { this };
    if (!request.wordByWord) {
        params.encoder_begin_callback_user_data = &silence;
        params.encoder_begin_callback = [](whisper_context*, whisper_state*, void* watch) {
            static_cast<SilenceWatch*>(watch)->windowEnds();
            return true;
        };
    }
    if (whisper_full(m_context, params, samples.data(), int(samples.size())) != 0)
        return std::nullopt;

    Pass pass;
    Heard& heard = pass.heard;
    std::vector<whisper_token> words;
    double logProbabilities = 0;
    for (int segment = 0; segment < whisper_full_n_segments(m_context); ++segment) {
        heard.segments.push_back({ whisper_full_get_segment_text(m_context, segment),
            double(whisper_full_get_segment_t0(m_context, segment)) / 100,
            double(whisper_full_get_segment_t1(m_context, segment)) / 100 });
        for (int index = 0; index < whisper_full_n_tokens(m_context, segment); ++index) {
            const whisper_token_data token = whisper_full_get_token_data(m_context, segment, index);
            logProbabilities += token.plog;
            ++heard.tokens;
            if (token.id < whisper_token_eot(m_context))
                words.push_back(token.id);
        }
    }
    if (heard.tokens > 0)
        heard.confidence = float(logProbabilities / heard.tokens);
    const bool isUnsure = heard.confidence > kNoise && heard.confidence < kUnsure;
    const bool isShort = double(words.size()) < kFewest * double(samples.size()) / WHISPER_SAMPLE_RATE;
    pass.isEmpty = words.empty();
    pass.isDoubtful = pass.isEmpty || repeatsItself(words) || (isUnsure && isShort);
    if (!request.wordByWord) {
        silence.windowEnds();
        heard.noSpeech = silence.highest;
    }
    return pass;
}

std::vector<float> SpeechModel::languages(std::span<const float> samples)
{
    std::vector<float> probabilities(size_t(whisper_lang_max_id() + 1));
    const bool isDone = setWindow(window(samples.size()))
        && whisper_pcm_to_mel(m_context, samples.data(), int(samples.size()), m_threads) == 0
        && whisper_lang_auto_detect(m_context, 0, m_threads, probabilities.data()) >= 0;
    return isDone ? probabilities : std::vector<float>();
}

// Parameters for hearing so many steps of the window.
whisper_full_params SpeechModel::parameters(int window)
{
    if (m_silence)
        m_silence->makeWay(window);
    whisper_full_params params = whisper_full_default_params(WHISPER_SAMPLING_GREEDY);
    params.n_threads = m_threads;
    params.audio_ctx = window;
    params.no_context = true;
    params.print_progress = false;
    params.print_timestamps = false;
    // The library would drop text by its own no-speech figure, which is left over from the call before.
    params.no_speech_thold = INFINITY;
    return params;
}

// Language detection uses the window of the last full call. One of a tenth of a second ends before it computes anything.
bool SpeechModel::setWindow(int window)
{
    whisper_full_params params = parameters(window);
    params.language = "en";
    params.duration_ms = 100;
    return whisper_full(m_context, params, nullptr, 0) == 0;
}

// The library's own figure is right only when it detects the language in the same call. The window last listened to is
// still there, so one more step tells: what the model expects at the very beginning.
float SpeechModel::noSpeech()
{
    const whisper_token beginning = whisper_token_sot(m_context);
    if (whisper_decode(m_context, &beginning, 1, 0, m_threads) != 0)
        return 0;
    const std::span logits(whisper_get_logits(m_context), size_t(whisper_n_vocab(m_context)));
    const float highest = *std::max_element(logits.begin(), logits.end());
    double sum = 0;
    for (const float logit : logits)
        sum += std::exp(logit - highest);
    return float(std::exp(logits[size_t(whisper_token_nosp(m_context))] - highest) / sum);
}

std::optional<int> SpeechModel::languageNumber(const QString& code)
{
    const int number = whisper_lang_id(code.toUtf8().constData());
    return number < 0 ? std::nullopt : std::optional(number);
}

QString SpeechModel::languageCode(int number)
{
    return whisper_lang_str(number);
}

int SpeechModel::countTokens(const QString& text) const
{
    return std::abs(whisper_token_count(m_context, text.toUtf8().constData()));
}
