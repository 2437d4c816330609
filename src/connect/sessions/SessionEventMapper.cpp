/*
 * Holds the phase of a session as a small state machine and turns what happens into the messages
 * to send, without sending them. Phase changes pass through enter, except for the end, which is
 * final. sentence must come before the words it contains: it stores the trimmed range and the
 * character boundaries that word uses to clip and widen what it is given.
 */
#include "connect/sessions/SessionEventMapper.h"

#include <algorithm>

#include "platform/text/Unicode.h"

using Events = SessionEventMapper::Events;

SessionEventMapper::SessionEventMapper(const QString& sessionId, const std::set<QString>& capabilities)
    : m_sessionId(sessionId)
    , m_wantsWords(capabilities.contains("word-events"))
    , m_wantsSentences(capabilities.contains("sentence-events"))
    , m_wantsProgress(capabilities.contains("progress"))
{
}

// The order is ok, state, rate, so a client that gave an id sees its answer first.
Events SessionEventMapper::accepted(
    const std::optional<JSONValue>& id, const Detail& detail, std::optional<double> rate)
{
    Events events;
    if (id)
        events.push_back(event("ok", { { "id", *id } }));
    events.push_back(enter(SessionPhase::Loading, detail));
    if (rate)
        events.push_back(event("rate", { { "rate", *rate } }));
    return events;
}

Events SessionEventMapper::playing()
{
    // A start while already Playing gives nothing, so the state is not sent twice.
    if (m_phase != SessionPhase::Loading && m_phase != SessionPhase::Paused)
        return {};
    m_waiting = false;
    return { enter(SessionPhase::Playing) };
}

Events SessionEventMapper::pause()
{
    return isUnderway() ? Events { enter(SessionPhase::Paused) } : Events();
}

Events SessionEventMapper::resume(bool playingNow, const Detail& engineDetail)
{
    if (m_phase != SessionPhase::Paused)
        return {};
    // m_waiting outlasts a pause, so a session paused while it waited for text goes back to that
    // detail and not to the engine's.
    return playingNow ? playing() : Events { enter(SessionPhase::Loading, m_waiting ? kWaitingDetail : engineDetail) };
}

Events SessionEventMapper::engineDetail(const Detail& detail)
{
    // Waiting for text outranks the engine's detail, and a detail equal to the one sent last is
    // dropped.
    if (m_phase != SessionPhase::Loading || m_waiting || !detail || detail == m_loadingDetail)
        return {};
    return { enter(SessionPhase::Loading, detail) };
}

Events SessionEventMapper::waitingForText()
{
    if (!isUnderway())
        return {};
    m_waiting = true;
    return { enter(SessionPhase::Loading, kWaitingDetail) };
}

Events SessionEventMapper::sentence(TextRange range, const QString& text)
{
    if (m_phase == SessionPhase::Ended)
        return {};
    // Forgotten so that a sentence heard again, as after a seek, reports its word even if the
    // numbers match the last one.
    m_lastWord.reset();
    m_sentence = trimmed(range, text);
    if (!m_sentence)
        return {};
    // Worked out before the check for sentence events, because word needs the boundaries in either
    // case.
    m_characters = platform::unicode::characterBoundaries(text.sliced(m_sentence->at, m_sentence->length));
    if (!m_wantsSentences)
        return {};
    ++m_sentenceEvents;
    return { event("sentence", { { "start", m_sentence->at }, { "end", m_sentence->end() } }) };
}

Events SessionEventMapper::word(TextRange range, size_t sentence, size_t index, const QString& text, Nanoseconds now)
{
    // Told apart by number, not by range: one written token may be spoken as several words.
    if (m_phase == SessionPhase::Ended || !m_sentence || m_lastWord == std::pair(sentence, index))
        return {};
    m_lastWord = { sentence, index };
    const std::optional<TextRange> word = wholeWord(range, text);
    if (!word)
        return {};

    Events events;
    if (m_wantsWords) {
        ++m_wordEvents;
        events.push_back(event("word", { { "start", word->at }, { "end", word->end() } }));
    }
    // At most one a second: after progress at 5.0 s, a word at 5.9 s sends none and one at 6.0 s
    // does.
    if (m_wantsProgress && (!m_lastProgressAt || now - *m_lastProgressAt >= kNanosecondsPerSecond)) {
        m_lastProgressAt = now;
        events.push_back(event("progress", { { "offset", word->end() } }));
    }
    return events;
}

Events SessionEventMapper::rate(double rate)
{
    return m_phase == SessionPhase::Ended ? Events() : Events { event("rate", { { "rate", rate } }) };
}

Events SessionEventMapper::error(const QString& code, const QString& message)
{
    // Ending first lets the phase decide, so a failure after the end yields nothing. The error
    // then goes in front, and "ended" stays the last message.
    Events events = end("error");
    if (!events.empty())
        events.insert(
            events.begin(), ConnectError { .code = code, .message = message, .sessionId = m_sessionId }.toMessage());
    return events;
}

Events SessionEventMapper::end(const QString& reason, const std::optional<QString>& by)
{
    if (std::exchange(m_phase, SessionPhase::Ended) == SessionPhase::Ended)
        return {};
    return { event("ended", { { "reason", reason } }).with(u"by", by) };
}

std::optional<TextRange> SessionEventMapper::trimmed(TextRange range, const QString& text)
{
    const TextRange inside = range.intersection({ 0, text.size() });
    if (inside.isEmpty())
        return std::nullopt;
    const QStringView kept = QStringView(text).sliced(inside.at, inside.length).trimmed();
    // The view points into the text, so the distance between the pointers is the new start: "  Hi
    // " with the range 0 to 5 gives start 2, length 2.
    return kept.isEmpty() ? std::nullopt : std::optional(TextRange { kept.data() - text.constData(), kept.size() });
}

// The part of the range that lies in the sentence, widened to whole characters.
std::optional<TextRange> SessionEventMapper::wholeWord(TextRange range, const QString& text) const
{
    const TextRange inside = range.intersection(*m_sentence);
    if (inside.isEmpty())
        return std::nullopt;
    // Boundaries count from the sentence's start. With the sentence at 10 and boundaries 0, 1, 3,
    // 4, a range of 12 to 13 becomes 2 to 3, widens to 1 to 3 and gives 11 to 13. The list must
    // begin with 0 and end with the sentence's length, or these lookups would leave it.
    const qsizetype start = *std::prev(std::ranges::upper_bound(m_characters, inside.at - m_sentence->at));
    const qsizetype end = *std::ranges::lower_bound(m_characters, inside.end() - m_sentence->at);
    return trimmed({ m_sentence->at + start, end - start }, text);
}

ConnectMessage SessionEventMapper::enter(SessionPhase phase, const Detail& detail)
{
    m_phase = phase;
    m_loadingDetail = detail;
    return event("state", { { "state", rawValue(phase) } }).with(u"detail", detail);
}

ConnectMessage SessionEventMapper::event(const char* type, ConnectMessage fields) const
{
    fields["type"] = type;
    fields["sessionId"] = m_sessionId;
    return fields;
}
