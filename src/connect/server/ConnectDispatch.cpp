// What a message leads to in each phase of its connection.
#include "connect/server/ConnectServer.h"

#include <set>

#include "engine/VoiceCatalog.h"

// The phase is looked at before the type, so a connection that has not said hello gets nothing but
// the handshake, not even an answer to a ping.
void ConnectServer::dispatch(ConnectConnection& connection, const QString& type, const ConnectMessage& message)
{
    if (connection.phase == ConnectConnection::Phase::AwaitingHello) {
        if (type == "hello")
            handleHello(connection, message);
        else
            connection.closeFatal({ "protocolError", "The first message must be hello." });
        return;
    }
    // A pong is accepted without an answer in both later phases, also while the user is still
    // being asked.
    if (type == "pong")
        return;
    // The order of these cases matters: a ping is answered even while consent is pending, but a
    // request sent that early ends the connection. The reply carries the ping's own id, so the
    // client can match the two.
    if (type == "ping")
        connection.send(ConnectMessage { { "type", "pong" } }.with(u"id", message.id()));
    else if (type == "hello")
        connection.closeFatal({ "protocolError", "hello was already sent on this connection." });
    else if (connection.isConsentPending())
        connection.closeFatal(ConnectError::unauthorized("pending", "Consent is still pending."));
    else
        serve(connection, type, message);
}

// Reached only once the phase is Ready. Voices and hotkey answers are dealt with here, also
// without a sink; the sink gets all other types. With no sink, a message that has an id gets an
// error, and one without is dropped silently.
void ConnectServer::serve(ConnectConnection& connection, const QString& type, const ConnectMessage& message)
{
    if (type == "listVoices")
        connection.send(voiceList().with(u"id", message.id()));
    else if (type == "readAccepted" || type == "readDecline")
        hotkeyAnswer(connection, type == "readAccepted", message);
    else if (sink)
        sink->didReceive(connection, type, message);
    else if (message.id())
        connection.sendError({ "unknownType", "Unknown message type.", message.id() });
}

void ConnectServer::hotkeyAnswer(ConnectConnection& connection, bool accepted, const ConnectMessage& message)
{
    const std::optional<QString> requestId = message.string(u"requestId");
    // The error is sent only when the message has an id to tie it to. Without one, a bad answer is
    // ignored.
    if (!requestId && message.id()) {
        ConnectError error = ConnectError::invalidArgument("requestId", "requestId must be a string.");
        error.id = message.id();
        connection.sendError(error);
    }
    // Covers both a missing request id, whether or not it was reported above, and a server that
    // has no hotkey routing.
    if (!requestId || !hotkey)
        return;
    if (accepted)
        hotkey->readAccepted(connection, *requestId);
    else
        hotkey->readDeclined(
            connection, *requestId, message.string(u"reason").value_or("other"), message.string(u"detail"));
}

ConnectMessage ConnectServer::voiceList() const
{
    QJsonArray voices;
    // A voice that serves several languages is listed once, under the first language that offers
    // it.
    std::set<QString> listed;
    for (const LanguageCapability& language : VoiceCatalog::shared().capabilities())
        for (const VoiceOption& voice : language.usableVoices())
            if (listed.insert(voice.id).second)
                voices.append(QJsonObject { { "id", voice.id }, { "name", voice.name }, { "lang", language.code } });

    ConnectMessage list { { "type", "voices" }, { "voices", voices } };
    const ReaderPrefs prefs = host ? host->readerPrefs() : ReaderPrefs();
    // With languages set, the first one's voice counts, even when it is empty: `prefs.voice` is
    // not tried then. An empty result leaves "default" out of the message.
    if (const QString usual = prefs.languages.empty() ? prefs.voice : prefs.languages.front().voice; !usual.isEmpty())
        list["default"] = usual;
    return list;
}
