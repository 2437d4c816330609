/*
 * Checks each client message, then starts a reading or passes the command to the live session. A
 * read goes from didReceive() through read() and startRead(), which parses it, ends whatever else
 * is reading, builds the session and begins it. Other commands go through command(), which demands
 * the right session id and the owning connection. m_active is shared by all of this and by the
 * methods for the program's own controls; they reach it through activeSession() or ownedBy(), so
 * that an ended session counts as none.
 */
#include "connect/sessions/ConnectRouter.h"

#include <algorithm>
#include <cmath>

#include "connect/protocol/ClientText.h"
#include "connect/protocol/ReadRequest.h"
#include "connect/sessions/SessionCommands.h"
#include "engine/VoiceCatalog.h"
#include "foundation/text/Numbers.h"
#include "reading/Reader.h"

namespace {

// Answers the request with the error; it names the session if the request did.
void refuse(ConnectConnection& connection, const ConnectMessage& request, ConnectError error)
{
    error.id = request.id();
    // An error about the session id itself doesn't repeat that id as if it named a session.
    if (error.extra.string(u"field") != "sessionId")
        error.sessionId = request.string(u"sessionId");
    connection.sendError(error);
}

std::optional<LanguagePref> catalogVoice(const QString& id)
{
    const auto found = VoiceCatalog::shared().lookup(id);
    return found ? std::optional(LanguagePref { found->first, found->second.provider, id }) : std::nullopt;
}

// Commands that the rate limit never drops: without one of them a reading would lack text, or never end.
bool isNeverDropped(const QString& type)
{
    return type == "append" || type == "stop";
}

// The client's choice replaces the declared voice of its language. A language that is not declared comes first.
void prefer(ReaderPrefs& prefs, const LanguagePref& chosen)
{
    // With en and de declared, a chosen de voice replaces the one of de in its place, while a fr
    // voice is put before en.
    const auto same = std::ranges::find(prefs.languages, chosen.code, &LanguagePref::code);
    if (same != prefs.languages.end())
        *same = chosen;
    else
        prefs.languages.insert(prefs.languages.begin(), chosen);
    prefs.voice = chosen.voice;
}

}

ConnectRouter& ConnectRouter::shared()
{
    static ConnectRouter& one = *new ConnectRouter;
    return one;
}

ConnectRouter::ConnectRouter()
    : resolveVoice(catalogVoice)
    , makePlayback([](std::vector<Sentence> sentences, const QString& voice, double speed, const auto& languages) {
        return std::make_shared<Reader>(std::move(sentences), voice, speed, languages);
    })
{
}

ConnectRouter::Session ConnectRouter::activeSession() const
{
    // A session may have ended while m_active still holds it, so the pointer alone doesn't tell.
    return m_active && !m_active->isEnded() ? m_active : nullptr;
}

ConnectRouter::Session ConnectRouter::ownedBy(const ConnectConnection& connection) const
{
    // Without a live session the left side is empty and equals no id. A result that isn't null
    // therefore means that m_active is live and belongs to this connection.
    return activeOwnerConnectionId() == connection.id ? m_active : nullptr;
}

double ConnectRouter::clamp(double rate)
{
    return std::clamp(rate, ConnectLimits::kMinRate, ConnectLimits::kMaxRate);
}

// What clients ask for

void ConnectRouter::didReceive(ConnectConnection& connection, const QString& type, const ConnectMessage& message)
{
    // Unknown types are sorted out first and use up none of the budget. A message without an id
    // gets no answer here or when it is over the limit.
    if (type != "read" && !SessionCommands::isCommand(type)) {
        if (message.id())
            connection.sendError(
                { "unknownType", "Unknown message type " + firstCharacters(type, 40) + '.', message.id() });
    } else if (!isNeverDropped(type) && !isWithinBudget(connection)) {
        if (message.id())
            refuse(connection, message, { "rateLimited", "Too many commands; slow down." });
    } else if (type == "read") {
        read(connection, message);
    } else if (const auto error = command(connection, type, message)) {
        // A refused command leaves the session running, except after limitExceeded, which ends it
        // once the error has been sent.
        refuse(connection, message, *error);
        // Without the refused text the reading would stop in the middle of a text and count as finished.
        if (error->code == "limitExceeded")
            endSession(connection, "error", std::nullopt);
    }
}

bool ConnectRouter::isWithinBudget(const ConnectConnection& connection)
{
    const Nanoseconds time = now();
    // Makes a budget at the first command of a connection and otherwise finds the one it has.
    Budget& budget = m_budgets.try_emplace(connection.id, Budget { time }).first->second;
    if (time - budget.windowStart >= kNanosecondsPerSecond)
        budget = { time };
    // The window is fixed, not sliding: the 51st command is refused until a second has passed
    // since the window began, and then the count starts again at 1.
    return ++budget.count <= kControlsPerSecond;
}

std::optional<ConnectError> ConnectRouter::command(
    const ConnectConnection& connection, const QString& type, const ConnectMessage& message)
{
    const std::optional<QString> sessionId = message.string(u"sessionId");
    const Session session = activeSession();
    if (!sessionId)
        return ReadRequest::noSessionId();
    // Checked before the owner, so a wrong id gives noSession on whichever connection it comes.
    if (!session || session->sessionId != sessionId)
        return ConnectError { "noSession", "No live session with that id." };
    if (!ownedBy(connection))
        return ConnectError { "notOwner", "This connection does not own that session." };
    return SessionCommands::carryOut(*session, type, message);
}

void ConnectRouter::read(ConnectConnection& connection, const ConnectMessage& message)
{
    if (!message.gives(u"requestId")) {
        startRead(connection, message, false);
        return;
    }
    const std::optional<QString> requestId = message.string(u"requestId");
    // A request id that is no string, or that the hotkey side doesn't claim, refuses the read. It
    // is not treated as an ordinary read, which could start without the key press it refers to.
    if (!requestId || !hotkey || !hotkey->claimsRead(connection, *requestId)) {
        refuse(connection, message,
            { "unknownRequest", "No pending hotkey request with that id; the read was not started." });
        return connection.log("read for a dead hotkey request; not started");
    }
    // The read answers a key press, so it takes over even if the client didn't ask for that.
    const bool started = startRead(connection, message, true);
    // Reported in both cases; a read that failed to start gives no session id.
    hotkey->readOutcome(*requestId, started ? message.string(u"sessionId") : std::nullopt);
}

bool ConnectRouter::startRead(ConnectConnection& connection, const ConnectMessage& message, bool forcePreempt)
{
    const auto reject = [&](const ConnectError& error) {
        refuse(connection, message, error);
        connection.log("read rejected code=" + error.code);
        return false;
    };
    // Lets the parser ask whether an id is that of this connection's own live session.
    auto parsed = ReadRequest::parse(
        message, [&](const QString& sessionId) { return ownedBy(connection) && m_active->sessionId == sessionId; });
    if (const auto* error = std::get_if<ConnectError>(&parsed))
        return reject(*error);
    auto& request = std::get<ReadRequest>(parsed);
    request.preempt = request.preempt || forcePreempt;
    // Without preempt, a live session of any connection is in the way, the sender's own included,
    // and so is the panel's reading.
    if (!request.preempt && (activeSession() || (host && host->panelIsReading())))
        return reject({ "busy", "Quorvane is reading something else." });
    if (!host || !host->isLaunched()) {
        reject({ "internal", "Quorvane is still starting." });
        // Sent after the error, so that the client also gets an end for the session it named.
        connection.send({ { "type", "ended" }, { "sessionId", request.sessionId }, { "reason", "error" } });
        return false;
    }

    // The old session must end before m_active is replaced, or it would go on without anything
    // here that could reach it.
    clearTheWay(connection);
    // Live before onSessionStart runs, and begun only after that, so that the callback can still
    // set things up before the first event.
    const Session session = m_active = makeSession(connection, request);
    if (onSessionStart)
        onSessionStart(*session);
    session->log(QString("read len=%1 utf8=%2 more=%3 start=%4 preempt=%5 client=%6 conn#%7")
                     .arg(request.text.size())
                     .arg(session->assembler().utf8Bytes())
                     .arg(truth(request.more))
                     .arg(request.startOffset)
                     .arg(truth(request.preempt), connection.clientId)
                     .arg(connection.id));
    session->begin(message.id(), request.rate, request.startOffset);
    return true;
}

void ConnectRouter::clearTheWay(const ConnectConnection& connection)
{
    // The local pointer keeps the session alive although its end may clear m_active.
    if (const Session session = activeSession()) {
        connection.log("preempts session " + session->token);
        session->end("preempted", connection.clientName);
    }
    // Relies on startRead() having checked that there is a host.
    if (host->panelIsReading())
        host->stopPanelReading();
}

ConnectRouter::Session ConnectRouter::makeSession(ConnectConnection& connection, const ReadRequest& request)
{
    ReaderPrefs prefs = host->readerPrefs();
    // An unknown voice is no error: the user's own choice stays in force.
    if (const auto chosen = request.voice ? resolveVoice(*request.voice) : std::nullopt)
        prefer(prefs, *chosen);
    // The user's saved speed is brought into the allowed range; a rate from the request is taken
    // as parsed.
    const double speed = request.rate.value_or(clamp(prefs.speed));

    ChunkAssembler assembler;
    // The first text is appended before the assembler moves into the session, which then continues
    // with the held back text and the right offsets.
    const auto playback =
        makePlayback(assembler.append(request.text, request.more), prefs.voice, speed, prefs.languages);
    playback->expectsMore = request.more;

    const auto session = std::make_shared<ConnectSessionController>(
        request.sessionId, connection, std::move(assembler), playback, speed);
    // The host is looked up at each call, so one that is set or cleared later is respected.
    session->onSpeaking = m_lifetime.guard([this](bool speaking) {
        if (host)
            host->connectSpeaking(speaking);
    });
    session->onEnded = m_lifetime.guard([this](const ConnectSessionController& ended, const QString&) {
        // Another session may have taken the place by then and must not be cleared.
        if (m_active.get() == &ended)
            m_active.reset();
    });
    if (configureSession)
        configureSession(*session);
    return session;
}

// What the server asks for

void ConnectRouter::connectionWillClose(ConnectConnection& connection)
{
    // Without this the map would keep an entry for every connection there ever was.
    m_budgets.erase(connection.id);
    if (const Session session = ownedBy(connection))
        session->endSilently();
}

void ConnectRouter::endSession(ConnectConnection& owner, const QString& reason, const std::optional<QString>& by)
{
    // Does nothing if the live session belongs to another connection.
    if (const Session session = ownedBy(owner))
        session->end(reason, by);
}

// What the user does in the program itself

std::optional<int> ConnectRouter::activeOwnerConnectionId() const
{
    return activeSession() ? std::optional(m_active->owner().id) : std::nullopt;
}

std::optional<SessionPhase> ConnectRouter::activePhase() const
{
    return activeSession() ? std::optional(m_active->phase()) : std::nullopt;
}

void ConnectRouter::toggleActive()
{
    // A live session in any phase but Paused is paused.
    if (activePhase() == SessionPhase::Paused)
        activeSession()->resume();
    else if (const Session session = activeSession())
        session->pause();
}

void ConnectRouter::preemptByQuorvane()
{
    if (const Session session = activeSession())
        session->end("preempted", "Quorvane");
}

bool ConnectRouter::endActiveSession()
{
    if (!activeSession())
        return false;
    // Logged first, since ending the session may clear m_active.
    m_active->log("stopped by the voice key");
    preemptByQuorvane();
    return true;
}

bool ConnectRouter::endSession(const QDateTime& startedSince)
{
    // Only a session that began at or after the given time is cancelled: with 12:00:05, one from
    // 12:00:03 reads on.
    if (!activeSession() || m_active->startedAt < startedSince)
        return false;
    m_active->log("cancelled by a triple-tap");
    preemptByQuorvane();
    return true;
}

ConnectRouter::Session ConnectRouter::pauseForDictation()
{
    // One that is already paused is not given back, so the caller can't mistake it for its own
    // pause and resume it.
    const Session session = activePhase() == SessionPhase::Paused ? nullptr : activeSession();
    if (session)
        session->pause();
    return session;
}

void ConnectRouter::skipActiveSentence(int by)
{
    if (const Session session = activeSession()) {
        session->log(by < 0 ? "previous sentence from Quorvane" : "next sentence from Quorvane");
        session->skipSentence(by);
    }
}

void ConnectRouter::setActiveRate(double rate)
{
    const Session session = activeSession();
    // Clamping wouldn't catch these: NaN passes through it, and zero or less would become the
    // slowest rate.
    if (!session || !std::isfinite(rate) || rate <= 0)
        return;
    session->log("setRate from Quorvane");
    session->setRate(clamp(rate));
    // The clamped rate is saved, so that the setting matches what is heard.
    if (host)
        host->saveSpeed(clamp(rate));
}

void ConnectRouter::setActiveVoice(const QString& id)
{
    const Session session = activeSession();
    // Without a live session the id isn't even looked up, and no setting changes.
    const std::optional<LanguagePref> voice = session ? resolveVoice(id) : std::nullopt;
    if (!voice)
        return;
    session->log("voice from Quorvane");
    // Saved only if the session took the voice.
    if (session->setVoice(*voice) && host)
        host->saveVoice(id);
}

void ConnectRouter::stopActive()
{
    if (const Session session = activeSession()) {
        session->log("stopped from Quorvane");
        // The reason differs from the "preempted" of the voice key, and no one is named as the
        // cause.
        session->end("stopped");
    }
}
