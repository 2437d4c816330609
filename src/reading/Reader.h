#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include <QString>

#include "foundation/settings/Prefs.h"
#include "platform/tasks/Lifetime.h"
#include "platform/tasks/MainLoop.h"
#include "reading/ConnectPlayback.h"
#include "reading/language/ReadingVoices.h"
#include "reading/language/Sentence.h"
#include "reading/speech/RenderAhead.h"
#include "reading/speech/SpeechPlayer.h"

// One reading: has its sentences rendered a little ahead of the one that is heard, plays them in order and reports the
// word under the playhead. Main thread only. `onFinish` and `onError` may destroy the reading, no other callback may.
class Reader final : public ConnectPlayback, public ReadingVoices {
public:
    // Without languages the voice's own is read. `readAs` reads all that this declared language can. `builtInVoice` asks
    // for system voices only; left open, they stand in while the speech engine has no voice yet.
    Reader(std::vector<Sentence> sentences, const QString& voice, double speed,
        const std::vector<LanguagePref>& languages, const std::optional<QString>& readAs = std::nullopt,
        std::optional<bool> builtInVoice = std::nullopt);
    Reader(const QString& text, const QString& voice, double speed, const std::vector<LanguagePref>& languages,
        const std::optional<QString>& readAs = std::nullopt, std::optional<bool> builtInVoice = std::nullopt);
    ~Reader() override;

    std::function<void(std::optional<TextRange>)> onWord;     // at every tick while it plays; none between words

    // Something is read otherwise than asked for, or not at all, and the reading goes on. Each kind is told once.
    std::function<void(const QString& message)> onNote;

    // Why nothing is heard although the reading is under way; told at each change.
    enum class Silence { None, VoiceIsLate, NoOutput };
    std::function<void(Silence)> onSilence;

    bool isPlaying() const override { return m_isPlaying; }
    const std::vector<Sentence>& sentences() const override { return m_sentences; }
    size_t currentSentenceIndex() const override { return m_current; }
    const std::vector<LanguagePref>& languages() const override { return m_voicing.languages; }
    const std::optional<LanguagePref>& sharedVoice() const override { return m_voicing.held; }
    using ReadingVoices::sharedVoice;
    const std::optional<QString>& readAs() const { return m_voicing.readAs; }
    double speed() const { return m_speed; }
    bool usingBuiltInVoice() const { return m_voicing.builtInVoices; }
    bool isLive() const;     // playing, paused, waiting or rendering
    bool isUnderway() const;     // live and not paused
    SpeechPlayer* player() const { return m_player.get(); }

    void start();
    void start(qsizetype offset) override;
    void pause() override;     // also keeps what is still being rendered from starting
    void resume() override;
    void skip(int sentences);
    bool seek(qsizetype offset) override;
    void skipToEnd() override;
    void stop() override;
    void deleteAudio() override;

    void setSpeed(double speed) override;

    // These render the current sentence and all after it again. A voice counts for a reading without declared languages.
    void setVoice(const QString& voice);
    void setReadAs(const std::optional<QString>& code);
    void setLanguages(const std::vector<LanguagePref>& languages) override;

    void extend(const std::vector<Sentence>& sentences) override;
    void finishAppending() override;

    // Renders from that sentence on, as far ahead as is kept.
    void generate(size_t from);

    // For checks and command-line modes: system voices on or off for new readings, silent players, and rendering that
    // only notes where it would begin.
    static inline std::optional<bool> builtInVoiceOverride;
    static inline bool testMute = false;
    static inline bool testHoldGeneration = false;
    std::optional<size_t> testGeneratedFrom;

private:
    // Where a sentence goes on once that is rendered: at a word of the text, or at a second of the sentence's audio.
    struct Place {
        size_t sentence;
        std::optional<qsizetype> offset;
        double time = 0;
    };

    struct Told {
        bool undeclared = false;
        bool voiceMissing = false;
        bool refusal = false;
    };

    Hold decideHold();
    void voicesChanged();
    void rendered(const Shortfalls& shortfalls);
    void engineMissing();
    void watchWaiting();
    void setSilence(Silence silence);

    // Playback
    void startIfDue();
    void startCurrent();
    const Place* awaited() const;
    std::optional<double> startTime() const;
    bool isCurrentReady() const;
    double lasts(double audio) const;
    bool load(const Sentence& sentence, double time);
    bool play();
    void tick();
    void jump(size_t index, std::optional<double> time, std::optional<qsizetype> offset);
    void playerFinished();
    void reachedEnd();
    void stopPlayback();
    size_t firstEndingAfter(qsizetype offset) const;

    std::vector<Sentence> m_sentences;
    size_t m_current = 0;
    QString m_voice;
    double m_speed;
    Voicing m_voicing;
    RenderAhead m_rendering { m_sentences, m_current, m_voicing };
    size_t m_firstInThisVoice = 0;     // those before it were rendered before the voices changed
    Told m_told;

    std::unique_ptr<SpeechPlayer> m_player;     // of the current sentence
    std::unique_ptr<platform::RepeatingTimer> m_ticker;
    bool m_isPlaying = false;     // stays true from one sentence to the next
    bool m_stopped = false;     // by `stop`: over, until it is started, resumed or moved
    bool m_startsWhenRendered = true;     // nothing plays, and the current sentence shall as soon as it can
    bool m_held = false;     // by `pause`: nothing starts by itself then, not even the first sentence
    qsizetype m_startFloor = 0;     // text that is appended and ends before it is passed over
    std::optional<Place> m_awaited;     // what the current sentence waits for, if not for its beginning

    platform::Timer m_lateness;     // while it waits for the current sentence
    Silence m_silence = Silence::None;
    platform::Lifetime m_lifetime;
};
