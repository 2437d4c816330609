/*
 * Once a second, copies the new sound of a long enough take whose language is sure, and has it
 * decoded on a serial queue. The main thread and the queue share the samples without a lock; the
 * busy flag keeps them apart.
 */
#include "dictation/take/WritingAhead.h"

#include "dictation/take/TakeDecoding.h"
#include "platform/tasks/SerialQueue.h"

namespace {

constexpr double kTick = 1;

platform::SerialQueue& queue()
{
    // Held by a reference to a heap object, so that it is not destroyed at exit while work may
    // still run.
    static platform::SerialQueue& queue = *new platform::SerialQueue("com.quorvane.dictation.ahead");
    return queue;
}

}

WritingAhead::WritingAhead(const AudioRecorder& recorder, const Prefs& prefs, std::optional<QString> sticky,
    std::function<TakeLanguage::Evidence()> evidence)
    : m_recorder(recorder)
    , m_prefs(prefs)
    , m_sticky(std::move(sticky))
    , m_evidence(std::move(evidence))
    , m_timer(kTick, [this] { tick(); })
{
}

void WritingAhead::tick()
{
    if (m_isBusy || m_recorder.count() < LongTake::kShortest)
        return;
    const std::optional<QString> language = TakeDecoding::sureLanguage(m_evidence(), m_sticky, m_prefs);
    if (!language)
        return;
    // Starts where the copy ends, so each tick adds just the new sound.
    const std::vector<float> more = m_recorder.peek(m_samples->size());
    m_samples->insert(m_samples->end(), more.begin(), more.end());
    m_isBusy = true;
    // The guard is made here, on the main thread, and run there again; until then tick leaves the
    // samples alone.
    const auto done = m_lifetime.guard([this] { m_isBusy = false; });
    queue().async([heard = m_heard, samples = m_samples, language = *language, prefs = m_prefs, done] {
        TakeDecoding::hearAhead(*heard, *samples, language, prefs);
        platform::onMain(done);
    });
}
