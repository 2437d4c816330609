#include "recognition/LiveRecognizer.h"

#include <algorithm>
#include <mutex>

#include <QThread>

#include "platform/system/Load.h"
#include "platform/tasks/SerialQueue.h"
#include "recognition/MixedSpeech.h"
#include "recognition/SpeechModel.h"
#include "recognition/WhisperEngine.h"
#include "recognition/WhisperModel.h"

namespace {

using Kind = WhisperEngine::Failure::Kind;

// Never destroyed: they may be at work when the program ends.
struct Shared {
    platform::SerialQueue queue { "com.quorvane.whisper.stream" };
    std::unique_ptr<SpeechModel> model;     // belongs to the queue
};

Shared& shared()
{
    static auto* const shared = new Shared;
    return *shared;
}

// The library's threads wait for each other after every step: on a busy computer one is many times faster than four. A
// core is left for the take's language checks.
int threads()
{
    return std::clamp(std::min(QThread::idealThreadCount() / 2, platform::idleCores() - 1), 1, 4);
}

QStringList codesOf(const std::vector<LiveRecognizer::Language>& languages)
{
    QStringList codes;
    for (const LiveRecognizer::Language& language : languages)
        codes += language.code;
    return codes;
}

}

class LiveRecognizer::Work {
public:
    Work(const std::vector<Language>& languages, SpeechStream::Report onWords,
        std::function<void(const QString&)> onFailure)
        : m_onFailure(std::move(onFailure))
        , m_stream(codesOf(languages), std::bind_front(&Work::decode, this),
              [this, onWords = std::move(onWords)](const QString& language, const std::vector<LiveWord>& words) {
                  const std::lock_guard lock(m_telling);
                  if (!m_isClosed)
                      onWords(language, words);
              })
    {
        for (const auto& [code, vocabulary] : languages)
            m_requests.push_back({ code.toUtf8(), MixedSpeech::glossary(vocabulary).toUtf8() });
    }

    void load()
    {
        if (!shared().model)
            shared().model = SpeechModel::load(WhisperModel::path(WhisperModel::Size::Small));
        if (!shared().model)
            fail(Kind::LoadFailed);
    }

    // True when these are the first to wait, so that `hearWaiting` is due.
    bool add(std::span<const float> samples)
    {
        const std::lock_guard lock(m_adding);
        if (m_isClosed || samples.empty())
            return false;
        m_waiting.insert(m_waiting.end(), samples.begin(), samples.end());
        return m_waiting.size() == samples.size();
    }

    // A guess is made only once all sound is heard, so a slow computer guesses less often and never falls behind for it.
    void hearWaiting()
    {
        for (std::vector<float> samples; !(samples = takeWaiting()).empty();)
            m_stream.hear(samples);
        m_stream.guess();
    }

    void close()
    {
        const std::lock_guard lock(m_telling);
        m_isClosed = true;
    }

private:
    std::vector<float> takeWaiting()
    {
        const std::lock_guard lock(m_adding);
        return std::exchange(m_waiting, {});
    }

    std::optional<QStringList> decode(std::span<const float> samples)
    {
        if (m_isClosed)
            return std::nullopt;
        shared().model->setThreads(threads());
        auto texts = shared().model->glance(samples, m_requests, m_isClosed);
        if (!texts)
            fail(Kind::DecodeFailed);
        return texts;
    }

    void fail(Kind kind)
    {
        const std::lock_guard lock(m_telling);
        if (!m_isClosed.exchange(true))
            m_onFailure(
                WhisperEngine::Failure { kind, WhisperModel::path(WhisperModel::Size::Small) }.localizedDescription());
    }

    const std::function<void(const QString&)> m_onFailure;
    std::vector<SpeechModel::Request> m_requests;
    SpeechStream m_stream;

    std::mutex m_adding;
    std::vector<float> m_waiting;
    std::mutex m_telling;
    std::atomic<bool> m_isClosed = false;
};

LiveRecognizer::LiveRecognizer(
    const std::vector<Language>& languages, SpeechStream::Report onWords, std::function<void(const QString&)> onFailure)
    : m_work(std::make_shared<Work>(languages, std::move(onWords), std::move(onFailure)))
{
    shared().queue.async([work = m_work] { work->load(); });
}

LiveRecognizer::~LiveRecognizer()
{
    m_work->close();
}

void LiveRecognizer::accept(std::span<const float> samples)
{
    if (m_work->add(samples))
        shared().queue.async([work = m_work] { work->hearWaiting(); });
}
