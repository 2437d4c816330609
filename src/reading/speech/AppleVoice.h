#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <utility>
#include <variant>
#include <vector>

#include <QHash>
#include <QString>

#include "foundation/Stopwatch.h"
#include "foundation/text/TextRange.h"
#include "platform/sound/Sound.h"
#include "platform/sound/SpeechSynthesis.h"
#include "platform/tasks/SerialQueue.h"

// A word of a spoken text and the second at which it begins.
struct WordMark {
    TextRange range;
    double start = 0;

    bool operator==(const WordMark&) const = default;
};

struct SpokenAudio {
    platform::Sound sound;
    std::vector<WordMark> words;

    double duration() const { return sound.seconds(); }
};

struct AppleVoiceError {
    enum class Kind { UnknownVoice, ProducedNothing };
    Kind kind = Kind::ProducedNothing;
    QString voice;

    QString description() const;

    bool operator==(const AppleVoiceError&) const = default;
};

// Renders one text with a system voice into memory. The end of the speech is an empty buffer, or the finish signal
// alone; buffers that come after that signal are waited for.
class AppleVoice : public std::enable_shared_from_this<AppleVoice> {
public:
    using Result = std::variant<SpokenAudio, AppleVoiceError>;
    using Completion = std::function<void(Result)>;

    // How a check has the synthesiser signal the end.
    enum class EndSignalTest { Off, IgnoreEndBuffer, DeliverLate, DeliverLateSlow };

    static constexpr double drainGrace = 0.05;
    static constexpr double drainLimit = 2.0;
    static constexpr double slowDeliveryHold = 0.12;
    static constexpr float ratePerSpeed = platform::speech::kSpeedPerRate;

    // Returns at once. The completion is called once, on a thread of its own, or before the return when the voice is
    // not installed.
    static void speak(const QString& text, const QString& voiceID, double speed, std::optional<EndSignalTest> endTest,
        Completion completion);

    static float rate(double speed);
    static bool keepsDraining(bool hasAudio, double quietFor, double waited);
    static EndSignalTest endSignalTest(const QHash<QString, QString>& environment, bool isRelease);
    static EndSignalTest environmentEndSignalTest();
    static qint64 framesAfterCompletion();

    // All sounds one after another at the rate of the first; none for an empty list.
    static std::optional<platform::Sound> concatenate(std::vector<platform::Sound> sounds);

    static std::shared_ptr<AppleVoice> make(std::optional<EndSignalTest> endTest = std::nullopt);

    // Holds itself until a second after the result.
    void run(const QString& text, const QString& voiceID, double speed, Completion completion);

    // The synthesiser; a check may put another in its place.
    static std::function<void(const QString& text, const QString& voice, float rate, platform::speech::Listener)>
        synthesize;

    // What the synthesiser calls, for checks that play its part.
    static std::shared_ptr<AppleVoice> byHand(Completion completion);
    void feed(platform::Sound buffer);
    void finishSynthesis();

private:
    explicit AppleVoice(EndSignalTest endTest);

    void inOrder(std::function<void()> task);
    void received(platform::Sound buffer);
    void wordBegins(const TextRange& range);
    void releaseHeldBack();
    void drain(const Stopwatch& waiting);
    void complete();
    void deliver(Result result);

    const EndSignalTest m_endTest;
    platform::SerialQueue& m_queue;     // shared by all; everything below changes only there
    std::unique_ptr<platform::SerialQueue> m_heldBack;
    std::vector<platform::Sound> m_buffers;
    qint64 m_frames = 0;
    std::vector<std::pair<TextRange, qint64>> m_marks;
    Stopwatch m_sinceSound;
    Completion m_finished;
    bool m_completed = false;
    bool m_draining = false;
    std::shared_ptr<AppleVoice> m_retainSelf;
};
