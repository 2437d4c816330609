/*
 * Runs a speech model on one thread of its own and turns what it hears into text, timed words or a
 * language. The public methods check their input, pass a task to `Worker::run` and block until it
 * is done, which is why the tasks may capture local variables by reference. The model is loaded by
 * the first task that needs it and is touched on that thread only. Nothing that runs there, such
 * as the context function of a prompt, may call a blocking method of the same engine: it would
 * wait for itself.
 */
#include "recognition/WhisperEngine.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <deque>
#include <mutex>

#include <QFile>
#include <QThread>

#include "foundation/Log.h"
#include "foundation/text/L10n.h"
#include "platform/sound/Sound.h"
#include "platform/system/Load.h"
#include "platform/tasks/SerialQueue.h"
#include "recognition/DerivedFile.h"
#include "recognition/MixedSpeech.h"
#include "recognition/ModelConversion.h"
#include "recognition/SpeechModel.h"

namespace {

using Failure = WhisperEngine::Failure;

// In samples, so just over a tenth of a second; the next is just over 0.8 s.
constexpr size_t kShortestAligned = 1601;
constexpr size_t kShortestDetected = 12801;
constexpr size_t kDetected = 30 * WhisperEngine::kSampleRate;
constexpr float kPlaced = 0.75F;     // the probability from which the small model's share is believed

// A take is waited for, so it gets more than half of the cores, but never all, and fewer beside other programs: each of
// thousands of steps ends with the slowest thread. While the user still speaks, others need the processor more.
int threadsForTake(bool isAhead)
{
    const int cores = QThread::idealThreadCount();
    // Of 8 cores a take gets at most 6, of 16 it gets 12. At least two threads are asked for even
    // when no core is idle, but this limit still holds, so a machine with two cores uses one.
    const int most = isAhead ? SpeechModel::halfOfTheCores() : std::clamp(cores - std::max(cores / 4, 1), 1, 12);
    return std::min(most, std::max(platform::idleCores(), 2));
}

// The model puts the first word into the first second, however long the silence before it. So most of that is left out.
size_t silenceToSkip(std::span<const float> samples)
{
    constexpr float kQuiet = 0.005F;
    constexpr std::ptrdiff_t kKept = WhisperEngine::kSampleRate / 4;
    const auto sound =
        std::find_if(samples.begin(), samples.end(), [](float sample) { return std::abs(sample) > kQuiet; });
    // With the first sound at sample 20000, 16000 are skipped and a quarter of a second stays
    // before it. A sound without anything above the threshold is kept whole, so the result never
    // covers all samples.
    return sound == samples.end() ? 0 : size_t(std::max<std::ptrdiff_t>(sound - samples.begin() - kKept, 0));
}

// The model's words as parts of the sound, of which it did not get the first `skipped` seconds.
std::vector<TimedText> timedWords(const SpeechModel::Heard& heard, double skipped, double duration)
{
    std::vector<TimedText> words;
    for (const SpeechModel::Segment& segment : heard.segments) {
        const QString text = QString::fromUtf8(segment.text).trimmed();
        if (text.isEmpty())
            continue;
        // The model's times count from where its sound began, so the skipped part is added. Both
        // ends stay within the file, and the end never precedes the start: with 1 s skipped and
        // 1.5 s in all, 0.3 to 0.6 becomes 1.3 to 1.5.
        const double start = std::clamp(skipped + segment.start, 0.0, duration);
        words.push_back({ text, start, std::clamp(skipped + segment.end, start, duration) });
    }
    return words;
}

DerivedFile fastWeights(const QString& model)
{
    return { model + ".fast", model };
}

// What the large model is loaded from, and what it makes of silence.
std::pair<QString, DerivedFile> bestFiles(const QString& model)
{
    // The silence file is derived from the weights that are really loaded, not from the model in
    // general. So the choice of weights has to come first.
    const DerivedFile fast = fastWeights(model);
    const QString weights = fast.size() ? fast.path() : model;
    return { weights, { model + ".silence", weights } };
}

std::unique_ptr<SpeechModel> loadLarge(const QString& path)
{
    const auto [weights, silence] = bestFiles(path);
    return SpeechModel::loadWithSilence(weights, silence);
}

// Makes the files that speed the model up. False when they were there already, or could not be made.
bool makeFaster(const QString& path)
{
    bool isFaster = false;
    if (const DerivedFile fast = fastWeights(path); !fast.size()) {
        QFile model(path);
        // The check may have moved the position in the file, and the conversion has to begin at
        // the start.
        if (model.open(QIODevice::ReadOnly) && ModelConversion::isOfUse(model) && model.seek(0)) {
            isFaster = fast.write([&](QIODevice& file) { return ModelConversion::convert(model, file); });
            Log::write(isFaster ? "whisper: weights converted" : "whisper: the converted weights could not be kept");
        }
    }
    // `bestFiles` is asked only now, because the conversion above can change which weights it
    // names.
    if (const DerivedFile silence = bestFiles(path).second; !silence.size())
        isFaster = (loadLarge(path) && silence.size()) || isFaster;
    return isFaster;
}

WhisperEngine::Decode decoded(const SpeechModel::Heard& heard)
{
    QByteArray text;
    // The bytes are joined before they are read as UTF-8, so a character that is split between two
    // segments stays whole.
    for (const SpeechModel::Segment& segment : heard.segments)
        text += segment.text;
    WhisperEngine::Decode result;
    result.text = QString::fromUtf8(text).trimmed();
    result.noSpeechProb = heard.noSpeech;
    result.avgLogprob = heard.confidence;
    result.tokens = heard.tokens;
    return result;
}

// The likeliest of the languages, and the one that is spoken instead when none of them is.
WhisperEngine::LanguageGuess guessed(const std::vector<float>& probabilities, const QStringList& among)
{
    WhisperEngine::LanguageGuess guess;
    // Needs at least one code, and a probability for each language of the model. The first code
    // stands when none of them has any probability, and it also wins a tie.
    guess.code = among.first();
    guess.declaredP = 0;
    for (const QString& code : among) {
        const std::optional<int> number = SpeechModel::languageNumber(code);
        // A code that the model does not know counts as zero.
        const float probability = number ? probabilities[size_t(*number)] : 0;
        guess.declaredP += probability;
        if (probability > guess.probability) {
            guess.code = code;
            guess.probability = probability;
        }
    }
    // With 0.6 for one declared language and 0.1 for another, the share is about 0.86, although
    // the probability is only 0.6.
    guess.share = guess.declaredP > 0 ? guess.probability / guess.declaredP : 0;

    const auto top = std::max_element(probabilities.begin(), probabilities.end());
    const QString spoken = SpeechModel::languageCode(int(top - probabilities.begin()));
    // Another language is named only when it is almost certain and the declared ones have next to
    // nothing, such as 0.95 against 0.01 together.
    if (!among.contains(spoken) && WhisperEngine::LanguageGuess::isUndeclared(*top, guess.declaredP)) {
        guess.undeclared = spoken;
        guess.undeclaredP = *top;
    }
    return guess;
}

void log(const WhisperEngine::LanguageGuess& guess, size_t samples)
{
    QString line = QString::asprintf("whisper: language %s (p=%.2f share=%.2f) over %.2fs", qUtf8Printable(guess.code),
        double(guess.probability), double(guess.share), WhisperEngine::seconds(samples));
    if (guess.undeclared)
        line +=
            QString::asprintf("; undeclared %s p=%.2f", qUtf8Printable(*guess.undeclared), double(guess.undeclaredP));
    Log::write(line);
}

}

// The engine's thread with the model on it.
class WhisperEngine::Worker {
public:
    enum class For { Dictation, Reading };

    explicit Worker(WhisperModel::Size size)
        : m_size(size)
    {
    }

    bool isSmall() const { return m_size == WhisperModel::Size::Small; }

    // Waits until the task has run. Each turn of the queue takes what a dictation waits for first.
    void run(For purpose, const std::function<void()>& task)
    {
        platform::Signal done;
        {
            const std::lock_guard lock(m_mutex);
            // Holding `task` by reference is enough, because `run` does not return before it has
            // been called.
            m_waiting[size_t(purpose)].push_back([&task, done]() mutable {
                task();
                done.raise();
            });
        }
        // Each task put in brings one turn of the queue, and is put in before it, so a turn finds
        // something waiting. It need not be the same task: if a dictation arrives while one
        // reading runs and another waits, the next turn takes the dictation, and the turn after
        // that the reading. A task that already runs is not interrupted.
        m_queue.async([this] { next()(); });
        done.wait();
    }

    // This function and all below run on the engine's thread.
    std::optional<Failure> load()
    {
        // Cheap when the model is there, so each task calls it first. After a failure the model
        // stays empty and the next task tries again.
        if (model)
            return std::nullopt;
        const QString path = WhisperModel::path(m_size);
        if (!QFile::exists(path))
            return Failure { Failure::Kind::ModelMissing, path };
        model = isSmall() ? SpeechModel::load(path, 1) : loadLarge(path);
        isLoaded = model != nullptr;
        return isLoaded ? std::nullopt : std::optional(Failure { Failure::Kind::LoadFailed, path });
    }

    void unload()
    {
        if (!model)
            return;
        model.reset();
        isLoaded = false;
        Log::write("whisper: model unloaded (idle)");
    }

    void reload()
    {
        // A model that is not loaded needs no reload, as the next load picks the faster files by
        // itself.
        if (!model)
            return;
        // Released before the new one is loaded, so that the two are not in memory together.
        model.reset();
        load();
    }

    std::variant<Decode, Failure> decode(std::span<const float> samples, const QString& language, const Prompt& prompt);

    std::unique_ptr<SpeechModel> model;
    // Atomic because `isWarm` reads it from other threads without waiting for a turn.
    std::atomic<bool> isLoaded = false;

private:
    std::function<void()> next()
    {
        // The lock ends with this function, before the task is run, so others can add tasks during
        // a long decode.
        const std::lock_guard lock(m_mutex);
        auto& waiting =
            m_waiting[m_waiting[size_t(For::Dictation)].empty() ? size_t(For::Reading) : size_t(For::Dictation)];
        std::function<void()> task = std::move(waiting.front());
        waiting.pop_front();
        return task;
    }

    const WhisperModel::Size m_size;
    std::mutex m_mutex;
    std::array<std::deque<std::function<void()>>, 2> m_waiting;
    platform::SerialQueue m_queue { "com.quorvane.whisper" };
};

QString WhisperEngine::Failure::localizedDescription() const
{
    switch (kind) {
    case Kind::ModelMissing:
        return L("Speech model not found at %@", path);
    case Kind::LoadFailed:
        return L("Could not load the speech model at %@", path);
    case Kind::DecodeFailed:
        return L("Transcription failed");
    case Kind::TooShort:
        return L("Recording too short");
    }
    return {};
}

QString WhisperEngine::Failure::caseName() const
{
    switch (kind) {
    case Kind::ModelMissing:
        return "modelMissing(" + path + ")";
    case Kind::LoadFailed:
        return "loadFailed(" + path + ")";
    case Kind::DecodeFailed:
        return "decodeFailed";
    case Kind::TooShort:
        return "tooShort";
    }
    return {};
}

WhisperEngine::WhisperEngine(WhisperModel::Size size)
    : m_worker(std::make_unique<Worker>(size))
{
}

// Defined here because `Worker` is incomplete in the header, and the pointer to it can be
// destroyed only where it is known.
WhisperEngine::~WhisperEngine() = default;

bool WhisperEngine::isWarm() const
{
    return m_worker->isLoaded;
}

std::optional<Failure> WhisperEngine::warm()
{
    std::optional<Failure> failure;
    m_worker->run(Worker::For::Dictation, [&] { failure = m_worker->load(); });
    return failure;
}

void WhisperEngine::unload()
{
    // Goes behind waiting dictations.
    m_worker->run(Worker::For::Reading, [&] { m_worker->unload(); });
}

void WhisperEngine::speedUp()
{
    // The files are made on the caller's thread, so the engine goes on answering; only the reload
    // takes a turn. It is left out when nothing new was made.
    if (makeFaster(WhisperModel::path()))
        m_worker->run(Worker::For::Reading, [this] { m_worker->reload(); });
}

std::optional<std::vector<float>> WhisperEngine::pcm16k(const QString& file)
{
    std::optional<platform::Sound> sound = platform::readSound(file, kSampleRate);
    return sound ? std::optional(std::move(sound->samples)) : std::nullopt;
}

std::variant<std::vector<TimedText>, Failure> WhisperEngine::align(
    const QString& file, const QString& language, const std::stop_token& stop)
{
    // Read and checked before the task is queued, so that a slow or bad file does not hold up the
    // engine.
    const std::optional<std::vector<float>> samples = pcm16k(file);
    if (!samples)
        return Failure { Failure::Kind::DecodeFailed, {} };
    if (samples->size() < kShortestAligned)
        return Failure { Failure::Kind::TooShort, {} };

    // Stands when the call is stopped or the model hears nothing usable, as neither sets a result.
    std::variant<std::vector<TimedText>, Failure> result = Failure { Failure::Kind::DecodeFailed, {} };
    m_worker->run(Worker::For::Reading, [&] {
        // May have been stopped while it waited; then not even the model is loaded.
        if (stop.stop_requested())
            return;
        if (const std::optional<Failure> failure = m_worker->load()) {
            result = *failure;
            return;
        }
        // When something is cut off, more than 4000 samples are left, so the sound does not fall
        // below the shortest length again.
        const std::span<const float> speech = std::span(*samples).subspan(silenceToSkip(*samples));
        m_worker->model->setThreads(SpeechModel::halfOfTheCores());     // the speech engine speaks on with the others
        const std::optional<SpeechModel::Heard> heard =
            m_worker->model->listen(speech, { language.toUtf8(), {}, true, stop });
        // The difference in length is what was skipped; the duration is that of the whole file.
        if (heard)
            result = timedWords(*heard, seconds(samples->size() - speech.size()), seconds(samples->size()));
    });
    return result;
}

std::variant<WhisperEngine::Decode, Failure> WhisperEngine::decode(
    std::span<const float> samples, const QString& language, const Prompt& prompt)
{
    if (samples.size() < kShortestDecoded)
        return Failure { Failure::Kind::TooShort, {} };
    std::variant<Decode, Failure> result;
    m_worker->run(Worker::For::Dictation, [&] { result = m_worker->decode(samples, language, prompt); });
    return result;
}

std::variant<WhisperEngine::Decode, Failure> WhisperEngine::Worker::decode(
    std::span<const float> samples, const QString& language, const Prompt& prompt)
{
    // Comes first, because counting tokens needs the model too.
    if (const std::optional<Failure> failure = load())
        return *failure;

    const auto count = [this](const QString& text) { return model->countTokens(text); };
    QString sent = MixedSpeech::glossary(prompt.vocabulary);
    if (!sent.isEmpty())
        sent += " ";
    // The glossary is served first and the context gets the rest: after 40 tokens of terms, 183 of
    // the 223 remain.
    const std::optional<QString> context =
        prompt.context ? prompt.context(kPromptWindow - (sent.isEmpty() ? 0 : count(sent)), count) : std::nullopt;
    // The style is used only if there is no context at all; an empty one still displaces it.
    // Trimming removes the space after the glossary when nothing follows.
    sent = (sent + (context ? *context : prompt.style.value_or(QString()))).trimmed();

    // Set before each decode, since an `align` call on the same model may have left another
    // number.
    model->setThreads(threadsForTake(prompt.isAhead));
    const std::optional<SpeechModel::Heard> heard = model->listen(samples, { language.toUtf8(), sent.toUtf8() });
    if (!heard)
        return Failure { Failure::Kind::DecodeFailed, {} };
    Decode result = decoded(*heard);
    result.promptTokens = prompt.countTokens && !sent.isEmpty() ? count(sent) : 0;
    result.context = context;
    result.contextTokens = context ? count(*context) : 0;
    return result;
}

std::optional<WhisperEngine::LanguageGuess> WhisperEngine::detectLanguage(
    std::span<const float> samples, const QStringList& among, bool quiet)
{
    if (among.isEmpty() || samples.size() < kShortestDetected)
        return std::nullopt;
    // With a single candidate there is nothing to decide, so the model is neither loaded nor
    // asked.
    if (among.size() == 1)
        return LanguageGuess { among.first(), 1, 1 };

    std::vector<float> probabilities;
    m_worker->run(Worker::For::Dictation, [&] {
        // `load` returns a failure, so nothing means success. Otherwise the list stays empty and
        // the answer is none.
        if (!m_worker->load())
            probabilities = m_worker->model->languages(samples.first(std::min(samples.size(), kDetected)));
    });
    if (probabilities.empty())
        return std::nullopt;
    LanguageGuess guess = guessed(probabilities, among);
    // What the small model cannot place, silence too, it gives mostly to English, whose share then looks sure.
    if (m_worker->isSmall() && guess.probability < kPlaced)
        guess.share = guess.probability;
    // Logged after the correction, so the line shows the share that the caller gets.
    if (!quiet)
        log(guess, samples.size());
    return guess;
}
