/*
 * Collects the pieces and word signals of a speech synthesiser and hands them over as one sound
 * with word times, or as an error. The listener's calls pass through `inOrder` to a serial queue
 * shared by all voices, where the state changes. An empty piece completes the result at once;
 * after a finish signal alone, `drain` looks again and again until the sound has gone quiet or the
 * time is up. The voice holds itself meanwhile and lets go a second after the result.
 */
#include "reading/speech/AppleVoice.h"

#include <algorithm>
#include <atomic>
#include <limits>

#include "foundation/AppPaths.h"
#include "foundation/Log.h"
#include "foundation/text/L10n.h"
#include "foundation/voices/SystemVoices.h"
#include "reading/speech/Stitcher.h"

namespace {

constexpr const char* kEndSignalVariable = "QUORVANE_TEST_IGNORE_EOB";

// Summed over all voices and never reset; atomic because it may be read off the queue.
std::atomic<qint64> lateFrames = 0;

// Never destroyed: speech may still run when the process ends.
platform::SerialQueue& sharedQueue()
{
    static platform::SerialQueue& queue = *new platform::SerialQueue("com.quorvane.applevoice");
    return queue;
}

}

decltype(AppleVoice::synthesize) AppleVoice::synthesize = platform::speech::speak;

QString AppleVoiceError::description() const
{
    return kind == Kind::UnknownVoice ? L("The voice %@ is not installed.", voice) : L("The voice produced no audio.");
}

void AppleVoice::speak(const QString& text, const QString& voiceID, double speed, std::optional<EndSignalTest> endTest,
    Completion completion)
{
    make(endTest)->run(text, voiceID, speed, std::move(completion));
}

std::shared_ptr<AppleVoice> AppleVoice::make(std::optional<EndSignalTest> endTest)
{
    const EndSignalTest chosen = endTest.value_or(environmentEndSignalTest());
    return std::shared_ptr<AppleVoice>(new AppleVoice(kIsReleaseVariant ? EndSignalTest::Off : chosen));
}

AppleVoice::AppleVoice(EndSignalTest endTest)
    : m_endTest(endTest)
    , m_queue(sharedQueue())
{
    // Starts suspended, so that the pieces pile up until releaseHeldBack.
    if (endTest == EndSignalTest::DeliverLate || endTest == EndSignalTest::DeliverLateSlow)
        m_heldBack = std::make_unique<platform::SerialQueue>(
            "com.quorvane.applevoice.late", platform::SerialQueue::Start::Suspended);
}

void AppleVoice::run(const QString& text, const QString& voiceID, double speed, Completion completion)
{
    // The listener holds the voice only weakly, so without this it could vanish before the result.
    m_retainSelf = shared_from_this();
    m_finished = std::move(completion);
    if (!ProviderRegistry::installedAppleVoice(voiceID)) {
        deliver(AppleVoiceError { AppleVoiceError::Kind::UnknownVoice, voiceID });
        return;
    }
    const std::weak_ptr<AppleVoice> weak = weak_from_this();
    platform::speech::Listener listener;
    listener.onSound = [weak](platform::Sound piece) {
        const auto self = weak.lock();
        if (self)
            self->feed(std::move(piece));
        return self != nullptr;
    };
    listener.onWord = [weak](platform::unicode::Span word) {
        if (const auto self = weak.lock())
            self->inOrder([self, word] { self->wordBegins({ word.at, word.length }); });
    };
    listener.onFinish = [weak] {
        if (const auto self = weak.lock()) {
            // With EndSignalTest::Off the empty piece completes the result, and finishSynthesis
            // then finds nothing to do. In the other modes it is ignored and draining brings the
            // end.
            self->feed({});
            self->finishSynthesis();
        }
    };
    synthesize(text, voiceID, rate(speed), std::move(listener));
}

float AppleVoice::rate(double speed)
{
    using namespace platform::speech;
    // Speed 1 gives kNormalRate; other speeds shift it by their distance from 1, within the
    // allowed rates.
    return std::clamp(float(speed - 1) / ratePerSpeed + kNormalRate, kMinimumRate, kMaximumRate);
}

bool AppleVoice::keepsDraining(bool hasAudio, double quietFor, double waited)
{
    // With audio, 0.03 s of quiet goes on and 0.06 s ends it. Without audio only the limit of 2 s
    // ends the wait.
    return waited < drainLimit && (quietFor < drainGrace || !hasAudio);
}

AppleVoice::EndSignalTest AppleVoice::endSignalTest(const QHash<QString, QString>& environment, bool isRelease)
{
    static const QHash<QString, EndSignalTest> modes {
        { "1", EndSignalTest::IgnoreEndBuffer },
        { "late", EndSignalTest::DeliverLate },
        { "late-slow", EndSignalTest::DeliverLateSlow },
    };
    // An unset or unknown value also means Off.
    return isRelease ? EndSignalTest::Off : modes.value(environment.value(kEndSignalVariable), EndSignalTest::Off);
}

AppleVoice::EndSignalTest AppleVoice::environmentEndSignalTest()
{
    return endSignalTest({ { kEndSignalVariable, qEnvironmentVariable(kEndSignalVariable) } }, kIsReleaseVariant);
}

qint64 AppleVoice::framesAfterCompletion()
{
    return lateFrames;
}

std::optional<platform::Sound> AppleVoice::concatenate(std::vector<platform::Sound> sounds)
{
    if (sounds.empty())
        return std::nullopt;
    const int sampleRate = sounds.front().sampleRate;
    size_t frames = 0;
    for (platform::Sound& sound : sounds) {
        const int before = sound.sampleRate;
        auto converted = Stitcher::convert(std::move(sound), sampleRate);
        // One piece that cannot be converted voids the whole, and `complete` then reports an
        // error.
        if (!converted) {
            Log::write(QString("system voice: cannot convert %1 Hz to Float32").arg(before));
            return std::nullopt;
        }
        sound = std::move(*converted);
        frames += sound.samples.size();
    }
    platform::Sound joined = std::move(sounds.front());
    joined.samples.reserve(frames);
    for (size_t next = 1; next < sounds.size(); ++next)
        joined.samples.insert(joined.samples.end(), sounds[next].samples.begin(), sounds[next].samples.end());
    return joined;
}

std::shared_ptr<AppleVoice> AppleVoice::byHand(Completion completion)
{
    const auto voice = make();
    voice->m_retainSelf = voice;
    voice->m_finished = std::move(completion);
    return voice;
}

void AppleVoice::feed(platform::Sound buffer)
{
    // The task moves its piece out, so it may run only once.
    inOrder([self = shared_from_this(), buffer = std::move(buffer)]() mutable { self->received(std::move(buffer)); });
}

void AppleVoice::finishSynthesis()
{
    // Goes straight to m_queue, not through `inOrder`, so in the late modes the signal overtakes
    // the pieces held back.
    m_queue.async([self = shared_from_this()] {
        // Only the first signal starts draining; a second would start another chain of timers.
        if (self->m_completed || std::exchange(self->m_draining, true))
            return;
        if (self->m_endTest == EndSignalTest::DeliverLate)
            self->releaseHeldBack();
        // The hold of 0.12 s outlasts two checks of 0.05 s, so draining must go on while there is
        // no audio yet.
        if (self->m_endTest == EndSignalTest::DeliverLateSlow)
            self->m_queue.after(slowDeliveryHold, [self] { self->releaseHeldBack(); });
        self->drain(Stopwatch());
    });
}

// Runs the tasks one at a time in the order in which the synthesiser called, and has it wait for each.
void AppleVoice::inOrder(std::function<void()> task)
{
    // With m_heldBack the caller does not wait; the tasks keep their order there and enter m_queue
    // one by one after the release.
    if (m_heldBack)
        m_heldBack->async([self = shared_from_this(), task = std::move(task)] { self->m_queue.sync(task); });
    else
        m_queue.sync(task);
}

void AppleVoice::received(platform::Sound buffer)
{
    const auto frames = qint64(buffer.samples.size());
    if (frames == 0) {
        if (m_endTest == EndSignalTest::Off)
            complete();
        return;
    }
    if (m_completed) {
        lateFrames += frames;
        Log::write(QString("system voice: %1 frames after completion, dropped").arg(frames));
        return;
    }
    m_buffers.push_back(std::move(buffer));
    m_frames += frames;
    m_sinceSound = Stopwatch();
}

void AppleVoice::wordBegins(const TextRange& range)
{
    // A word begins where the sound received so far ends, so its signal must keep its place among
    // the pieces: after 12000 frames at 24000 Hz it starts at 0.5 s.
    if (!m_completed)
        m_marks.emplace_back(range, m_frames);
}

void AppleVoice::releaseHeldBack()
{
    if (m_heldBack)
        m_heldBack->resume();
}

void AppleVoice::drain(const Stopwatch& waiting)
{
    // `waiting` is handed on unchanged, so the limit counts from the finish signal and not from
    // the last check.
    m_queue.after(drainGrace, [self = shared_from_this(), waiting] {
        if (self->m_completed)
            return;
        const bool hasAudio = !self->m_buffers.empty();
        // Before the first piece m_sinceSound measures nothing of use.
        const double quietFor = hasAudio ? self->m_sinceSound.seconds() : std::numeric_limits<double>::infinity();
        if (keepsDraining(hasAudio, quietFor, waiting.seconds()))
            self->drain(waiting);
        else
            self->complete();
    });
}

void AppleVoice::complete()
{
    // Both an empty piece and `drain` may come here; the first one wins.
    if (std::exchange(m_completed, true) || !m_finished)
        return;
    std::optional<platform::Sound> joined = concatenate(std::exchange(m_buffers, {}));
    if (!joined) {
        deliver(AppleVoiceError {});
        return;
    }
    SpokenAudio audio { std::move(*joined), {} };
    for (const auto& [range, frames] : m_marks)
        audio.words.push_back({ range, double(frames) / audio.sound.sampleRate });
    deliver(std::move(audio));
}

void AppleVoice::deliver(Result result)
{
    std::exchange(m_finished, nullptr)(std::move(result));
    // Lives on for a second, to count sound that comes too late.
    m_queue.after(1, [self = shared_from_this()] {
        // Tasks held back own the voice, and the voice owns their queue. They must run before it
        // can go, even if no finish signal came.
        self->releaseHeldBack();
        self->m_retainSelf.reset();
    });
}
