#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "connect/server/ConnectConnection.h"
#include "connect/sessions/ChunkAssembler.h"
#include "connect/sessions/SessionEventMapper.h"
#include "platform/tasks/Notifications.h"
#include "reading/ConnectPlayback.h"

// One client's reading: drives its playback and tells the client what is heard. It ends exactly once, and does nothing
// afterwards. Always owned by a shared pointer. Main thread only.
class ConnectSessionController : public std::enable_shared_from_this<ConnectSessionController> {
public:
    ConnectSessionController(const QString& sessionId, ConnectConnection& owner, ChunkAssembler assembler,
        std::shared_ptr<ConnectPlayback> playback, double rate);

    const QString sessionId;     // the client's free text: the log gets `token`
    const QString token;
    const QDateTime startedAt = QDateTime::currentDateTimeUtc();

    std::function<void(ConnectSessionController&, const QString& reason)> onEnded;     // the last thing it does
    std::function<void(bool speaking)> onSpeaking;
    std::function<void(ConnectSessionController&)> onChange;     // of phase, rate, position or voice

    std::function<Nanoseconds()> now = uptime;
    std::function<std::optional<QString>()> engineDetail;     // what the speech engine is busy with
    std::function<bool()> engineDown;

    // Answers the read and starts the playback.
    void begin(const std::optional<JSONValue>& id, std::optional<double> askedRate, qsizetype startOffset);

    void append(const QString& chunk, bool more);
    void pause();
    void resume();
    void setRate(double rate);
    void seek(qsizetype offset);
    void skipSentence(int by);

    // It replaces the voice of its language; false when that changes nothing.
    bool setVoice(const LanguagePref& voice);

    void end(const QString& reason, const std::optional<QString>& by = std::nullopt);
    void fail(const QString& code, const QString& message);
    void endSilently();     // its client is gone

    ConnectConnection& owner() const { return *m_owner; }
    const ChunkAssembler& assembler() const { return m_assembler; }
    SessionPhase phase() const { return m_mapper.phase(); }
    bool isEnded() const { return phase() == SessionPhase::Ended; }
    double rate() const { return m_rate; }
    qsizetype position() const { return m_position; }     // how far the text was heard
    int wordEvents() const { return m_mapper.wordEvents(); }
    bool moreExpected() const { return m_assembler.moreExpected(); }
    const std::vector<LanguagePref>& languages() const { return m_playback->languages(); }
    size_t sentenceCount() const { return m_playback->sentences().size(); }
    size_t currentSentence() const;

    // The declared language whose voice reads this text.
    std::optional<LanguagePref> voiceLanguage();

    // Logs a line about this session.
    void log(const QString& text) const;

private:
    template <typename... Arguments> auto whileAlive(void (ConnectSessionController::*handler)(Arguments...));

    void playbackState(bool playing);
    void playbackSentence(std::optional<TextRange> range);
    void playbackWord(TextRange range, size_t sentence, size_t word);
    void playbackWaits();
    void playbackFinished();
    void playbackError(const QString& message);
    void engineChanged();

    void report(const SessionEventMapper::Events& events);
    void moveTo(qsizetype position);
    void changed();
    void conclude(const SessionEventMapper::Events& events, const QString& reason);
    QString sample() const;

    const std::shared_ptr<ConnectConnection> m_owner;
    ChunkAssembler m_assembler;
    const std::shared_ptr<ConnectPlayback> m_playback;
    SessionEventMapper m_mapper;
    double m_rate;
    qsizetype m_position = 0;
    bool m_speaking = false;
    std::optional<QString> m_voiceCode;
    platform::Observation m_engineObservation;
};
