/*
 * Each timer tick compares the recorder's sample count with what has been looked at and starts at
 * most one detection: a pass over the take from its beginning or, when none is due, a reading of
 * one window further along. Both hand a copy of the sound to the small model on a serial queue,
 * and the guess comes back to the main thread, where it joins the evidence. m_isBusy is set for
 * that whole trip, so ticks in between do nothing.
 */
#include "dictation/take/LanguageWatch.h"

#include "engine/Supervisor.h"
#include "foundation/Tell.h"
#include "platform/tasks/SerialQueue.h"

namespace {

constexpr double kTick = 0.25;
constexpr size_t kSecond = WhisperEngine::kSampleRate;
constexpr size_t kFirstPass = 9 * kSecond / 10;
constexpr size_t kTellingPass = 2 * kSecond;     // a shorter one is repeated, however sure it was

platform::SerialQueue& queue()
{
    // Never destroyed, so no destructor runs at exit while a job may still be on the queue.
    static platform::SerialQueue& queue = *new platform::SerialQueue("com.quorvane.dictation.detect");
    return queue;
}

}

bool LanguageWatch::isOfUse(const QStringList& declared)
{
    return declared.size() > 1 && WhisperModel::isInstalled(WhisperModel::Size::Small);
}

LanguageWatch::LanguageWatch(const AudioRecorder& recorder, QStringList declared)
    : m_recorder(recorder)
    , m_declared(std::move(declared))
    , m_timer(kTick, [this] { tick(); })
{
    m_evidence.watched = LanguageSwitch::applies(m_declared);
}

void LanguageWatch::tick()
{
    if (m_isBusy)
        return;
    const size_t samples = m_recorder.count();
    if (isPassDue(samples))
        pass(std::min(samples, TakeLanguage::kLongestPass));
    else if (const auto end = LanguageSwitch::gridEnd(samples, m_readUpTo); end && m_evidence.watched)
        read(*end);
}

bool LanguageWatch::isPassDue(size_t samples) const
{
    if (m_passedUpTo == 0)
        return samples >= kFirstPass;
    // A sure pass at 0.9 s does not settle it, being under 2 s, nor does one at 1.9 s; the next,
    // at 2.9 s, does if it is sure. Unsure ones are followed by another a second later, until the
    // longest pass is reached.
    const bool isSettled = m_evidence.latest && m_evidence.latest->isConfident() && m_passedUpTo >= kTellingPass;
    return !isSettled && m_passedUpTo < TakeLanguage::kLongestPass && samples >= m_passedUpTo + kSecond;
}

void LanguageWatch::pass(size_t samples)
{
    // Set before the answer is known, so a pass that finds nothing also waits for another second
    // of sound.
    m_passedUpTo = samples;
    detect(m_recorder.peek(0, samples), false, [this, samples](const TakeLanguage::Pass& guess) {
        tell(onPass, guess, WhisperEngine::seconds(samples));
        if (!guess)
            return;
        m_evidence.latest = guess;
        m_evidence.seenSamples = samples;
    });
}

void LanguageWatch::read(double end)
{
    m_readUpTo = end;
    const auto at = [](double seconds) { return size_t(seconds * kSecond); };
    detect(m_recorder.peek(at(end - LanguageSwitch::kWindow), at(end)), true,
        [this, end](const TakeLanguage::Pass& guess) {
            if (!guess)
                return;
            m_evidence.readings.push_back({ end, guess->code, guess->share });
            tell(onReading);
        });
}

void LanguageWatch::detect(std::vector<float> samples, bool quiet, std::function<void(const TakeLanguage::Pass&)> found)
{
    m_isBusy = true;
    const auto done = m_lifetime.guard([this, found = std::move(found)](const TakeLanguage::Pass& guess) {
        m_isBusy = false;
        found(guess);
    });
    // The job gets copies and the guarded callback, since this object may be gone before the model
    // answers.
    queue().async([samples = std::move(samples), declared = m_declared, quiet, done] {
        const TakeLanguage::Pass guess = Supervisor::shared().smallWhisper().detectLanguage(samples, declared, quiet);
        platform::onMain([done, guess] { done(guess); });
    });
}
