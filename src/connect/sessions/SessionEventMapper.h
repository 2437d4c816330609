#pragma once

#include <optional>
#include <set>
#include <utility>
#include <vector>

#include "connect/ConnectModel.h"
#include "connect/protocol/ConnectMessage.h"
#include "foundation/text/TextRange.h"

// Keeps a session's phase, and says which events its client is sent for what happens: none for what changes nothing, none
// that it did not ask for, none after the end. Ranges count in the whole text.
class SessionEventMapper {
public:
    using Events = std::vector<ConnectMessage>;
    using Detail = std::optional<QString>;

    inline static const QString kWaitingDetail =
        QStringLiteral("Waiting for text…");     // on the wire: never translated

    SessionEventMapper(const QString& sessionId, const std::set<QString>& capabilities);

    Events accepted(const std::optional<JSONValue>& id, const Detail& detail, std::optional<double> rate);
    Events playing();
    Events pause();
    Events resume(bool playingNow, const Detail& engineDetail);
    Events engineDetail(const Detail& detail);
    Events waitingForText();
    Events sentence(TextRange range, const QString& text);
    Events word(TextRange range, size_t sentence, size_t index, const QString& text, Nanoseconds now);
    Events rate(double rate);
    Events error(const QString& code, const QString& message);
    Events end(const QString& reason, const std::optional<QString>& by = std::nullopt);
    void endSilently() { m_phase = SessionPhase::Ended; }

    SessionPhase phase() const { return m_phase; }
    int wordEvents() const { return m_wordEvents; }
    int sentenceEvents() const { return m_sentenceEvents; }

    // Without white space at its ends; none when nothing else is left.
    static std::optional<TextRange> trimmed(TextRange range, const QString& text);

private:
    ConnectMessage event(const char* type, ConnectMessage fields) const;
    ConnectMessage enter(SessionPhase phase, const Detail& detail = std::nullopt);
    std::optional<TextRange> wholeWord(TextRange range, const QString& text) const;
    bool isUnderway() const { return m_phase == SessionPhase::Loading || m_phase == SessionPhase::Playing; }

    QString m_sessionId;
    bool m_wantsWords;
    bool m_wantsSentences;
    bool m_wantsProgress;
    SessionPhase m_phase = SessionPhase::Loading;
    int m_wordEvents = 0;
    int m_sentenceEvents = 0;
    Detail m_loadingDetail;     // the one that was sent last
    bool m_waiting = false;     // for more text from the client
    std::optional<TextRange> m_sentence;     // trimmed
    std::vector<qsizetype> m_characters;     // where each character of that sentence begins
    std::optional<std::pair<size_t, size_t>> m_lastWord;
    std::optional<Nanoseconds> m_lastProgressAt;
};
