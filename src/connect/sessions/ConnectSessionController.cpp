/*
 * Ties one playback to one client connection: what the playback reports becomes protocol events,
 * and what the client asks becomes calls on the playback. Reports arrive through the callbacks set
 * in begin, go to the event mapper, which holds the phase and decides which messages are due, and
 * leave through report. begin must wait until a shared pointer owns the object, because the
 * callbacks hold weak pointers to it. end, fail and endSilently meet in conclude, which detaches
 * the callbacks and stops the playback.
 */
#include "connect/sessions/ConnectSessionController.h"

#include <algorithm>

#include "connect/protocol/ClientText.h"
#include "engine/Supervisor.h"
#include "foundation/Log.h"
#include "foundation/Tell.h"
#include "reading/language/ReadingVoices.h"

namespace {

constexpr qsizetype kVoiceSample = 20'000;     // of the text, to tell its language

// An engine that is still installing counts as down, so an error in that time is reported as
// engineUnavailable and not as engineError.
bool isEngineDown()
{
    const EngineState::Kind kind = Supervisor::shared().reading().kind;
    return kind == EngineState::Kind::Installing || kind == EngineState::Kind::Failed;
}

}

// The owner must already be held by a shared pointer; the session shares it, so the connection
// object lives at least as long as the session.
ConnectSessionController::ConnectSessionController(const QString& sessionId, ConnectConnection& owner,
    ChunkAssembler assembler, std::shared_ptr<ConnectPlayback> playback, double rate)
    : sessionId(sessionId)
    , token(safeToken(sessionId))
    , engineDetail([] { return Supervisor::shared().reading().message(); })
    , engineDown(isEngineDown)
    , m_owner(owner.shared_from_this())
    , m_assembler(std::move(assembler))
    , m_playback(std::move(playback))
    , m_mapper(sessionId, owner.capabilities)
    , m_rate(rate)
{
}

// The session stays until the handler returns, also when that ends it.
template <typename... Arguments>
auto ConnectSessionController::whileAlive(void (ConnectSessionController::*handler)(Arguments...))
{
    return [weak = weak_from_this(), handler](Arguments... arguments) {
        if (const auto self = weak.lock(); self && !self->isEnded())
            ((*self).*handler)(arguments...);
    };
}

void ConnectSessionController::begin(
    const std::optional<JSONValue>& id, std::optional<double> askedRate, qsizetype startOffset)
{
    if (isEnded())
        return;
    const auto self = shared_from_this();
    report(m_mapper.accepted(id, engineDetail(), askedRate));
    // Sending the answer also runs callbacks, which may have ended the session; the playback must
    // not start then.
    if (isEnded())
        return;
    // Set before start, so that nothing reported during it is lost.
    m_playback->onState = whileAlive(&ConnectSessionController::playbackState);
    m_playback->onSentence = whileAlive(&ConnectSessionController::playbackSentence);
    m_playback->onTimedWord = whileAlive(&ConnectSessionController::playbackWord);
    m_playback->onWaitingForText = whileAlive(&ConnectSessionController::playbackWaits);
    m_playback->onFinish = whileAlive(&ConnectSessionController::playbackFinished);
    m_playback->onError = whileAlive(&ConnectSessionController::playbackError);
    m_engineObservation = platform::observe(kEngineStateChanged, whileAlive(&ConnectSessionController::engineChanged));
    m_playback->start(startOffset);
}

// Controls. The playback may finish inside any of them.

void ConnectSessionController::append(const QString& chunk, bool more)
{
    if (isEnded())
        return;
    const auto self = shared_from_this();
    m_playback->extend(m_assembler.append(chunk, more));
    // Extending the playback may end the session through a callback, hence the second look before
    // it is told that no more text comes.
    if (!more && !isEnded())
        m_playback->finishAppending();
}

void ConnectSessionController::pause()
{
    if (phase() != SessionPhase::Loading && phase() != SessionPhase::Playing)
        return;
    const auto self = shared_from_this();
    m_playback->pause();
    // If the playback has just ended the session, the mapper is past its end and gives no events
    // here.
    report(m_mapper.pause());
}

void ConnectSessionController::resume()
{
    if (phase() != SessionPhase::Paused)
        return;
    const auto self = shared_from_this();
    m_playback->resume();
    // Whether the playback runs at once decides the next phase: Playing if it does, otherwise
    // Loading with a detail.
    report(m_mapper.resume(m_playback->isPlaying(), engineDetail()));
}

void ConnectSessionController::setRate(double rate)
{
    if (isEnded())
        return;
    m_rate = rate;
    m_playback->setSpeed(rate);
    report(m_mapper.rate(rate));
}

// When the playback's seek returns false, the outcome depends on the text: while more is expected
// the playback skips to the end of what it has, and with the text complete the session finishes.
void ConnectSessionController::seek(qsizetype offset)
{
    const auto self = shared_from_this();
    if (isEnded() || m_playback->seek(offset))
        return;
    if (moreExpected())
        m_playback->skipToEnd();
    else
        end("finished");
}

// Counts from the current sentence and stops at the first: from sentence 1, -3 gives target 0. A
// target past the last sentence, or a text without sentences, does nothing.
void ConnectSessionController::skipSentence(int by)
{
    const auto target = size_t(std::max<qsizetype>(0, qsizetype(currentSentence()) + by));
    if (target < sentenceCount())
        seek(m_playback->sentences()[target].offset);
}

// An index past the last sentence is held to the last one: index 5 of 5 sentences gives 4.
size_t ConnectSessionController::currentSentence() const
{
    return sentenceCount() == 0 ? 0 : std::min(m_playback->currentSentenceIndex(), sentenceCount() - 1);
}

bool ConnectSessionController::setVoice(const LanguagePref& voice)
{
    if (isEnded())
        return false;
    const auto self = shared_from_this();
    const std::vector<LanguagePref> changedLanguages = withVoice(languages(), voice);
    // Kept even when the languages stay as they are, because voiceLanguage looks for this code
    // first.
    m_voiceCode = voice.code;
    if (changedLanguages == languages())
        return false;
    m_playback->setLanguages(changedLanguages);
    changed();
    return true;
}

// Tries the cheap answers first: the remembered voice code, then a sole declared language, then
// the voice the playback shares. Only after those is the language told from the text. That result
// is remembered, so later calls take no new sample while its code stays declared. Without
// sentences the first language is returned but not remembered, since text may still come.
std::optional<LanguagePref> ConnectSessionController::voiceLanguage()
{
    const std::vector<LanguagePref>& declared = languages();
    if (const LanguagePref* known = ReadingVoices::declared(declared, m_voiceCode))
        return *known;
    if (declared.empty())
        return std::nullopt;
    if (declared.size() == 1 || sentenceCount() == 0)
        return declared.front();

    const std::optional<LanguagePref>& shared = m_playback->sharedVoice();
    const LanguagePref* held = shared ? ReadingVoices::declared(declared, shared->code) : nullptr;
    const LanguagePref language = held ? *held : ReadingVoices::pickerLanguage(sample(), declared);
    m_voiceCode = language.code;
    return language;
}

QString ConnectSessionController::sample() const
{
    QStringList texts;
    qsizetype length = 0;
    for (const Sentence& sentence : m_playback->sentences()) {
        texts += sentence.text;
        // The sentence that crosses the limit is kept whole, so the sample can run longer: 19,990
        // and then 50 give 20,040, plus the joining space.
        if ((length += sentence.text.size()) >= kVoiceSample)
            break;
    }
    return texts.join(' ');
}

// What the playback reports

// Only a start is reported: the playback also stops for a moment whenever it seeks.
void ConnectSessionController::playbackState(bool playing)
{
    if (playing)
        report(m_mapper.playing());
}

void ConnectSessionController::playbackSentence(std::optional<TextRange> range)
{
    if (!range)
        return;
    report(m_mapper.sentence(*range, m_assembler.full()));
    moveTo(range->at);
}

void ConnectSessionController::playbackWord(TextRange range, size_t sentence, size_t word)
{
    report(m_mapper.word(range, sentence, word, m_assembler.full(), now()));
    moveTo(range.end());
}

void ConnectSessionController::playbackWaits()
{
    report(m_mapper.waitingForText());
}

void ConnectSessionController::playbackFinished()
{
    // all_of is true for an empty list, so without the count a text with no sentences would end as
    // a failure. One sentence that did not fail is enough for "finished".
    if (sentenceCount() > 0 && std::ranges::all_of(m_playback->sentences(), &Sentence::failed))
        fail("engineError", "Speech synthesis failed.");
    else
        end("finished");
}

void ConnectSessionController::playbackError(const QString& message)
{
    // Recognised by its text alone, so this wording must stay equal to what the playback reports.
    // The session goes on after it; other errors end it.
    if (message == L("Some text is in a language you have not added — skipped."))
        log("skipped text in an undeclared language");
    else if (engineDown())
        fail("engineUnavailable", "The speech engine is not available.");
    else
        fail("engineError", "Speech synthesis failed.");
}

void ConnectSessionController::engineChanged()
{
    report(m_mapper.engineDetail(engineDetail()));
}

// Telling others

void ConnectSessionController::report(const SessionEventMapper::Events& events)
{
    bool isNews = false;
    for (const ConnectMessage& event : events) {
        const QString type = *event.messageType();
        const bool isPosition = type == "word" || type == "sentence" || type == "progress";
        // Position events carry a key made of type and session, such as "word|abc" for session
        // abc; other events go without one.
        m_owner->send(event, isPosition ? std::optional(type + '|' + sessionId) : std::nullopt);
        isNews = isNews || type == "state" || type == "rate" || type == "ended";
    }
    // The new value is stored before the callback runs, so a report nested inside it does not
    // announce the same change twice.
    if (const bool speaking = phase() == SessionPhase::Playing; std::exchange(m_speaking, speaking) != speaking)
        tell(onSpeaking, speaking);
    if (isNews)
        changed();
}

void ConnectSessionController::moveTo(qsizetype position)
{
    if (std::exchange(m_position, position) != position)
        changed();
}

void ConnectSessionController::changed()
{
    // A copy is called, so the callback may replace or clear onChange while it runs.
    if (const auto callback = onChange)
        callback(*this);
}

void ConnectSessionController::log(const QString& text) const
{
    Log::connect("session " + token + ' ' + text);
}

// The end

void ConnectSessionController::end(const QString& reason, const std::optional<QString>& by)
{
    if (!isEnded())
        conclude(m_mapper.end(reason, by), reason);
}

void ConnectSessionController::fail(const QString& code, const QString& message)
{
    if (!isEnded())
        conclude(m_mapper.error(code, message), "error");
}

void ConnectSessionController::endSilently()
{
    if (isEnded())
        return;
    m_mapper.endSilently();
    conclude({}, "disconnected");
}

// The phase is already Ended here, set by the mapper call that came before, so a callback that
// tries to end the session again has no effect.
void ConnectSessionController::conclude(const SessionEventMapper::Events& events, const QString& reason)
{
    // onEnded may drop the last outside pointer to the session; this one keeps it until the
    // return.
    const auto self = shared_from_this();
    report(events);
    // Detached before stop, so that whatever the playback reports while stopping goes nowhere.
    m_playback->onState = {};
    m_playback->onSentence = {};
    m_playback->onTimedWord = {};
    m_playback->onWaitingForText = {};
    m_playback->onFinish = {};
    m_playback->onError = {};
    m_engineObservation.reset();
    m_playback->stop();
    m_playback->deleteAudio();
    changed();
    log(QString("ended reason=%1 words=%2 sentences=%3 utf16=%4 after %5s")
            .arg(reason)
            .arg(m_mapper.wordEvents())
            .arg(m_mapper.sentenceEvents())
            .arg(m_assembler.utf16Length())
            .arg(double(startedAt.msecsTo(QDateTime::currentDateTimeUtc())) / 1000, 0, 'f', 1));
    if (const auto ended = onEnded)
        ended(*this, reason);
}
