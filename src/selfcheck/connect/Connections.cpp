// An admitted client's connection, and clients that misbehave.
#include <thread>

#include "selfcheck/connect/Groups.h"
#include "selfcheck/connect/ServerFixture.h"

namespace ConnectTestsA {

namespace {

// The server's end of the only client.
std::shared_ptr<ConnectConnection> serverSide(const Fixture& fixture)
{
    const ConnectServer::Connections open = fixture.server.connections();
    if (open.size() != 1)
        check("server: conn", false);
    // The failure is already recorded above. An unconnected object is returned instead of null, so
    // that callers can use the result without a test of their own.
    return open.empty() ? std::make_shared<ConnectConnection>(0, std::nullopt) : open.front();
}

}

void messaging()
{
    Fixture fixture({ .sink = false });
    RawTestClient& client = fixture.handshake("t.msg").client;
    // Takes the next message as the answer, so each request sent this way must get exactly one; a
    // stray message would shift all later answers by one.
    const auto answerTo = [&](const ConnectMessage& message) {
        client.send(message);
        return client.next();
    };
    // Compares the whole message, so the pong must have nothing besides type and id: x-extra may
    // not come back.
    const auto echoes = [&](const JSONValue& id) {
        return answerTo({ { "type", "ping" }, { "id", id }, { "x-extra", QJsonObject { { "a", 1 } } } })
            == ConnectMessage { { "type", "pong" }, { "id", id } };
    };
    check("server: ping → pong echoes id (string, int; unknown fields ignored)",
        echoes("p-1") && echoes(42) && echoes(JSONValue::Null) && echoes(QJsonArray { 1, "a" }));
    expect("server: unknown type with id → unknownType non-fatal", answerTo({ { "type", "frobnicate" }, { "id", 7 } }),
        { { "type", "error" }, { "code", "unknownType" }, { "fatal", false }, { "id", 7 } });
    // Sent without reading an answer. If the server did reply, the ping below would read that
    // reply instead of its pong and fail.
    client.send({ { "type", "frobnicate" } });
    check("server: unknown type without id ignored", echoes(8));
    const ConnectMessage voices = answerTo({ { "type", "listVoices" }, { "id", 3 } });
    check("server: listVoices → voices with the id",
        has(voices, { { "type", "voices" }, { "id", 3 } }) && voices.array(u"voices"));
    expect("server: readAccepted without a request → invalidArgument{requestId}",
        answerTo({ { "type", "readAccepted" }, { "id", 4 }, { "requestId", 1 } }),
        { { "code", "invalidArgument" }, { "field", "requestId" }, { "fatal", false }, { "id", 4 } });
    // This has to come last, because the fatal error ends the connection.
    client.send(Fixture::hello("t.msg"));
    expectFatal(client, "protocolError", "server: a second hello → protocolError fatal");
}

void hotkeyHooks()
{
    Fixture fixture;
    fixture.ui.mode = FakeConsentUI::Mode::Allow;
    RawTestClient& client = fixture.client(Fixture::hello("t.hk", { { "wakeRequestId", "wake-1" } }));
    // The reads are sent once the client is ready, so that their calls come after "ready" in the
    // list that is compared below.
    waitFor([&] { return !fixture.sink.ready.empty(); });
    client.send({ { "type", "readAccepted" }, { "requestId", "r1" } });
    client.send({ { "type", "readDecline" }, { "requestId", "r2" }, { "reason", "notFocused" }, { "detail", "x" } });
    client.send({ { "type", "readDecline" }, { "requestId", "r3" } });
    // Six calls are due: wake, pending, ready, one accepted and two declined. The comparison is of
    // the whole list, so their order counts too, and r3, which gives no reason, must arrive as
    // "other".
    waitFor([&] { return fixture.hot.calls.size() >= 6; });
    expectTexts("server: hello.wakeRequestId, consent, ready, readAccepted/readDecline go to hotkey routing",
        fixture.hot.calls,
        { "wake:wake-1", "pending", "ready", "accepted:r1", "declined:r2:notFocused", "declined:r3:other" });
    client.close();
    check("server: hotkey routing and router told when a connection closes",
        waitFor([&] { return fixture.hot.calls.contains("closed"); }) && fixture.sink.willClose.size() == 1);
    check("server: closed connections leave the list", fixture.server.connections().empty());
}

void coalescing()
{
    // One state for every 200 of 4000 words makes 20 states, with seq 0 to 19. The padding alone
    // of the words is 4000 × 150 = 600,000 bytes, well above the 262,144 at which words begin to
    // be dropped, and the client reads nothing until all is sent.
    constexpr int kWords = 4000, kWordsPerState = 200;
    Fixture fixture;
    RawTestClient& client = fixture.handshake("t.slow").client;
    const auto connection = serverSide(fixture);
    std::vector<qint64> queuedStates;
    for (int word = 0; word < kWords; ++word) {
        // The second argument is the key under which a later word may replace an earlier one that
        // still waits. State and ended are sent without a key.
        connection->send({ { "type", "word" }, { "sessionId", "s1" }, { "start", word }, { "end", word + 1 },
                             { "pad", QString(150, 'w') } },
            "word|s1");
        // emplace_back returns the number it has stored, so the seq that is sent and the one
        // expected later are the same value.
        if (word % kWordsPerState == 0)
            connection->send({ { "type", "state" }, { "sessionId", "s1" }, { "state", "playing" },
                { "seq", queuedStates.emplace_back(word / kWordsPerState) } });
    }
    connection->send({ { "type", "ended" }, { "sessionId", "s1" }, { "reason", "finished" } });

    std::vector<qint64> starts, states;
    ConnectMessage message = client.next();
    // Words carry start and states carry seq. The first message with neither ends the loop and
    // stays in message, where the check below expects it to be "ended".
    for (; message.contains("start") || message.contains("seq"); message = client.next())
        if (const auto start = message.integer(u"start"))
            starts.push_back(*start);
        else
            states.push_back(message["seq"].toInteger());
    // Received and dropped words must add up to 4000, so that none is lost uncounted. Word 3999
    // has to arrive, as no later word replaces it, and those that are left keep their order.
    check("server: coalescing drops superseded word events above 256 KiB",
        connection->droppedEvents() > 0 && std::ssize(starts) + connection->droppedEvents() == kWords && !starts.empty()
            && starts.back() == kWords - 1 && std::ranges::is_sorted(starts),
        [&] { return QString("dropped=%1 words=%2").arg(connection->droppedEvents()).arg(starts.size()); });
    check("server: coalescing never drops state/ended", states == queuedStates && message.messageType() == "ended",
        [&] { return QString("%1/%2").arg(states.size()).arg(queuedStates.size()); });
    check("server: connection survives coalescing", connection->isOpen() && connection->unsentBytes() == 0);
}

void slowConsumer()
{
    Fixture fixture;
    RawTestClient& client = fixture.handshake("t.slow2").client;
    const auto connection = serverSide(fixture);
    int sent = 0;
    // States have no key, so none of them can give way to a later one and the backlog has to grow.
    // The limit of 1000 ends the loop even if the connection stays open; by then 8 MB of padding
    // have been sent, nearly twice the 4 MiB allowed.
    for (; connection->isOpen() && sent < 1000; ++sent)
        connection->send(
            { { "type", "state" }, { "sessionId", "s1" }, { "state", "playing" }, { "pad", QString(8000, 's') } });
    const RawTestClient::Rest rest = client.readUntilClosed();
    check("server: > 4 MiB unsent → slowConsumer fatal + close",
        !connection->isOpen() && rest.closed && has(rest.last(), { { "code", "slowConsumer" }, { "fatal", true } })
            && !types(rest.messages).contains("unreadable"),
        [&] { return QString("sent=%1 got=%2").arg(sent).arg(rest.messages.size()); });
    check("server: router told the slow consumer is gone", fixture.sink.willClose.size() == 1);

    // Both frames have the same key, but two bytes of the first have gone out. Dropping its rest
    // would leave half a line in the stream, so only "second" may go: 1 frame dropped, and 6 - 2 =
    // 4 bytes, "rst\n", still to send.
    SendQueue queue;
    queue.push("first\n", "word|s1");
    queue.push("second\n", "word|s1");
    queue.advance(2);
    const int dropped = queue.dropSuperseded("word|s1") + queue.dropWaiting();
    check("server: a frame that is partly on the wire is always finished",
        dropped == 1 && queue.bytes() == 4 && queue.next().toByteArray() == "rst\n");
}

void welcomeLimits()
{
    Fixture fixture;
    const ConnectMessage welcome = fixture.handshake("t.welcome").welcome;
    // limits is a nested object and so must match in full; a limit that is added to the welcome
    // has to be added here as well.
    expect("server: welcome limits maxFrameBytes ≥ 1048576, maxTextBytes, rate.min ≤ 1 ≤ rate.max, version 1", welcome,
        { { "version", 1 },
            { "limits",
                QJsonObject { { "maxFrameBytes", 1'048'576 }, { "maxTextBytes", 8'388'608 },
                    { "rate", QJsonObject { { "min", 0.25 }, { "max", 4 } } } } } });
    const QStringList capabilities = welcome["capabilities"].toVariant().toStringList();
    // This is an exact comparison, in order. A new capability must be entered here at the same
    // place as in the welcome.
    expectTexts("server: welcome capabilities contain hotkey-routing and not panel", capabilities,
        { "word-events", "sentence-events", "progress", "seek", "rate", "chunking", "voices", "hotkey-routing" });
    check("server: welcome capabilities have no controls: the pill has them", !capabilities.contains("controls"));
    expect("server: welcome names Quorvane and this bundle id", welcome["server"].toObject(),
        { { "name", "Quorvane" }, { "bundleId", kBundleID } });
}

void silentCrowd()
{
    Fixture fixture;
    // With this one there are kMaxAwaitingHello + 1 silent clients, one too many. The reference is
    // used after the others are made, so the fixture must keep its clients where they are.
    RawTestClient& oldest = fixture.client();
    for (size_t more = 0; more < ConnectServer::kMaxAwaitingHello; ++more)
        fixture.client();
    expectFatal(oldest, "protocolError", "server: of too many that never say hello the oldest is closed");
    expect(
        "server: and one that does is still admitted", fixture.handshake("t.late").welcome, { { "type", "welcome" } });
}

void leavingClient()
{
    Fixture fixture;
    RawTestClient& client = fixture.handshake("t.leaves").client;
    const auto connection = serverSide(fixture);
    // No turn is given between close and send, so the server meets the closed socket while it
    // writes.
    client.close();
    connection->send({ { "type", "word" } });
    // The connection counts as closed at once, but the router hears of it later: the code that
    // called send may still be using the session that the news would end.
    check("server: a failed write ends no session under the hands of its sender",
        !connection->isOpen() && fixture.sink.willClose.empty());
    check("server: it ends on the next turn", waitFor([&] { return fixture.sink.willClose.size() == 1; }));
}

void costlyRequests()
{
    Fixture fixture;
    RawTestClient& client = fixture.handshake("t.costly").client;
    QStringList turns;
    // Each request notes itself, queues a piece of other work for the main thread and then takes
    // 10 ms. The order in turns shows whether that work got its chance before the next request.
    serverSide(fixture)->onMessage = [&](ConnectConnection&, const QString& type, const ConnectMessage&) {
        turns += type;
        platform::onMain([&] { turns += "others"; });
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    };
    // Both requests go out in one write and the client leaves right after, so the second is still
    // waiting when the close arrives. It must be handled all the same.
    client.sendRaw("{\"type\":\"a\"}\n{\"type\":\"b\"}\n");
    client.close();
    waitFor([&] { return turns.size() == 4 && !fixture.sink.willClose.empty(); });
    expectTexts("server: costly requests that came at once leave the program its turns, and none is lost", turns,
        { "a", "others", "b", "others" });
}

void logPrivacy()
{
    const QString sentinel = "Zq9-SENTINEL-Ω-text";
    // Declared before the fixture and so destroyed after it: the lines of the server's start and
    // end are caught too.
    const LogCapture log;
    Fixture fixture;
    fixture.ui.mode = FakeConsentUI::Mode::Allow;
    RawTestClient& client =
        fixture.client(Fixture::hello("t.log", { { "capabilities", QJsonArray { sentinel } } }, sentinel));
    client.next();
    // The first message was skipped above; the token comes with the second.
    const QString token = client.next()["token"].toString();
    client.send({ { "type", "read" }, { "id", 1 }, { "sessionId", "s" }, { "text", sentinel },
        { "meta", QJsonObject { { "title", sentinel } } } });
    client.send({ { "type", "frobnicate" }, { "id", 2 }, { "text", sentinel } });
    // The closing brace is left out, so this line is not valid JSON. The read that follows waits
    // for the server to close the connection over it.
    client.sendRaw(R"({"type":"ping","text":")" + sentinel.toUtf8() + "\"\n");
    client.readUntilClosed();
    // Now the token itself travels in a hello, which gives the log a chance to show it.
    fixture.client(Fixture::hello("t.log", { { "token", token } })).next();
    // The search is for the plain middle of the sentinel, so it is also found where the letters
    // around it were cut or escaped.
    expectTexts("log: no client text in Log.connect lines", log.lines.filter("SENTINEL") + log.lines.filter(token), {});
    const QString all = log.lines.join('\n');
    // Without this the check above would also pass if nothing at all were logged.
    check("log: hello, consent and close are logged with ids only",
        all.contains("hello client=t.log identity=") && all.contains("consent granted") && all.contains("closed"));
}

}
