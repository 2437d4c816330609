// Frames and messages, by themselves and on a connection.
#include <cmath>

#include "selfcheck/connect/Groups.h"
#include "selfcheck/connect/ServerFixture.h"

namespace ConnectTestsA {

namespace {

using ConnectLimits::kMaxFrameBytes;
using ConnectWire::CodingError;
using Lines = NDJSONFramer::Lines;

// None when a frame was too large.
std::optional<Lines> linesOf(qsizetype limit, const Lines& reads)
{
    // One framer takes all the reads of a call, so a line begun in one read and ended in the next
    // comes out whole, and no leftover bytes reach the next case.
    NDJSONFramer framer(limit);
    Lines lines;
    for (const QByteArray& bytes : reads) {
        const auto pushed = framer.push(bytes);
        // The first refused push ends the run and drops the lines already collected. An unfinished
        // line is no refusal: the result is then an empty list, which still counts as true when
        // tested as an optional.
        if (!std::holds_alternative<Lines>(pushed))
            return std::nullopt;
        std::ranges::copy(std::get<Lines>(pushed), std::back_inserter(lines));
    }
    return lines;
}

// A failed decode gives a default message, so the case fails on its own comparison instead of on
// an exception from std::get.
ConnectMessage decoded(const QByteArray& line)
{
    const auto outcome = ConnectWire::decode(line);
    return outcome.index() == 0 ? std::get<ConnectMessage>(outcome) : ConnectMessage();
}

template <typename Outcome> bool failsWith(const Outcome& outcome, CodingError error)
{
    return outcome.index() == 1 && std::get<CodingError>(outcome) == error;
}

QByteArray pingOf(qsizetype bytes)
{
    // The fixed text takes 33 bytes: 30 before the padding and 3 after it, the newline included.
    // The frame is therefore exactly as long as asked, provided that at least 33 bytes are asked
    // for.
    return R"({"type":"ping","id":11,"pad":")" + QByteArray(bytes - 33, 'x') + "\"}\n";
}

void framing()
{
    // One byte short of the limit, because the newline counts as part of the frame: with it the
    // frame is exactly at the limit, and one more letter puts it over.
    const QByteArray longest(kMaxFrameBytes - 1, 'a');
    check("wire: 1 MiB frame accepted", linesOf(kMaxFrameBytes, { longest + '\n' }) == Lines { longest });
    check("wire: 1 MiB + 1 rejected", !linesOf(kMaxFrameBytes, { longest + "a\n" }));
    // At limit - 1 bytes a newline could still fit. One more byte without a newline fills the
    // limit, so the push must fail then and not buffer on in the hope of an end.
    check("wire: a line that cannot end in time is rejected before its end",
        linesOf(kMaxFrameBytes, { longest }) && !linesOf(kMaxFrameBytes, { longest, "a" }));
    const QByteArray ping = R"({"type":"ping","id":1})";
    // The second CRLF makes an empty line, which must yield no frame of its own.
    check("wire: CRLF tolerated", linesOf(1024, { ping + "\r\n\r\n" }) == Lines { ping });
    check("wire: a frame split across reads is joined",
        linesOf(1024, { "{\"a\":" }) == Lines() && linesOf(1024, { "{\"a\":", "2}\n" }) == Lines { "{\"a\":2}" });
}

void coding()
{
    const auto survives = [](const JSONValue& id) {
        return decoded(std::get<QByteArray>(ConnectWire::encode({ { "type", "pong" }, { "id", id } }))).id() == id;
    };
    // The last id is 2^53 + 1, which a double cannot hold, so it survives only if integers are
    // kept as 64-bit values all the way.
    check("wire: id string and int round-trip", survives("p-1") && survives(42) && survives(qint64(9007199254740993)));
    // The newline inside the text must leave as an escape, or the reader would split the frame
    // there. The expected bytes also fix the key order, text before type although given the other
    // way round, and an unescaped slash.
    check("wire: a frame has exactly one raw newline, at the end",
        std::get<QByteArray>(ConnectWire::frame({ { "type", "x" }, { "text", "a\nb/" } }))
            == R"({"text":"a\nb/","type":"x"})" + QByteArray("\n"));
    // The NaN sits inside an array, so a look at the top-level values alone would miss it.
    check("wire: a number that JSON lacks is not sent",
        failsWith(ConnectWire::encode({ { "a", QJsonArray { std::nan("") } } }), CodingError::Unencodable));

    const ConnectMessage extra = decoded(R"({"type":"ping","zz":{"q":[1,2.5,null,true]}})");
    check("wire: unknown fields survive decode",
        extra.messageType() == "ping" && extra["zz"]["q"] == QJsonArray { 1, 2.5, JSONValue::Null, true });
    // Among these are a bare number, two objects on one line, a byte that is not UTF-8, a number
    // beyond the range of a double, and nesting deep enough to exhaust a parser that recurses
    // without a limit.
    const Lines malformed { "{bad", "", "7", "{", "{}{}", "{\"a\":\"\xff\"}", "{\"a\":1e999}",
        QByteArray(500'000, '[') };
    for (const QByteArray& line : malformed)
        check("wire: malformed JSON throws", failsWith(ConnectWire::decode(line), CodingError::MalformedJSON),
            [&] { return QString(line.left(20)); });
    check("wire: an array is no message", failsWith(ConnectWire::decode("[1]"), CodingError::NotAnObject));

    // Here 1e30 is a whole number too, but it does not fit into 64 bits, so it must read as no
    // integer instead of a wrapped or clamped one.
    const ConnectMessage kinds = decoded(R"({"whole":3.0,"part":3.5,"huge":1e30,"text":"3","one":1})");
    check("wire: 3.0 is an integer; 3.5 and \"3\" are none, and 1 is no boolean",
        kinds.integer(u"whole") == 3 && !kinds.integer(u"part") && !kinds.integer(u"huge") && !kinds.integer(u"text")
            && !kinds.boolean(u"one") && kinds.number(u"one") == 1);
}

}

void wire()
{
    framing();
    coding();
}

void beforeHello()
{
    // Replaces the whole client object, which is how a case can leave out a field that the hello
    // otherwise carries.
    const auto helloFrom = [](const QJsonObject& client) { return Fixture::hello("t.a", { { "client", client } }); };
    struct Case {
        const char* name;
        ConnectMessage first;
        const char* code;
        // Further fields that the fatal error must carry; left empty, the case asks for the code
        // alone.
        ConnectMessage more {};
    };
    const Case cases[] = {
        { "first message not hello → protocolError fatal + close", { { "type", "ping" }, { "id", 1 } },
            "protocolError" },
        { "a message without a type → protocolError", { { "type", 1 } }, "protocolError",
            { { "message", "Message without a string type." } } },
        { "hello with a foreign protocol → protocolError", Fixture::hello("t.a", { { "protocol", "other" } }),
            "protocolError" },
        { "versions [99] → unsupportedVersion{versions:[1]} fatal",
            Fixture::hello("t.b", { { "versions", QJsonArray { 99 } } }), "unsupportedVersion",
            { { "versions", QJsonArray { 1 } } } },
        { "invalid client.id → invalidArgument{field} fatal", Fixture::hello("bad id!"), "invalidArgument",
            { { "field", "client.id" } } },
        { "a client.id of 129 bytes is invalid", Fixture::hello(QString(129, 'a')), "invalidArgument",
            { { "field", "client.id" } } },
        { "an empty client.name is invalid", Fixture::hello("t.a", {}, ""), "invalidArgument",
            { { "field", "client.name" } } },
        { "a missing client.version is invalid", helloFrom({ { "id", "t.a" }, { "name", "T" } }), "invalidArgument",
            { { "field", "client.version" } } },
    };
    // All cases share this server, each with a connection of its own, so the check after the loop
    // covers every refused hello at once.
    Fixture fixture;
    for (const auto& [name, first, code, more] : cases)
        expectFatal(fixture.client(first), code, QString("server: ") + name, more);
    check("server: no consent asked before a valid hello", fixture.ui.requests.empty());
}

void frames()
{
    Fixture fixture;
    RawTestClient& client = fixture.handshake("t.frames").client;
    client.sendRaw(pingOf(kMaxFrameBytes));
    check("server: 1 MiB frame accepted",
        pingOf(kMaxFrameBytes).size() == 1'048'576 && has(client.next(), { { "type", "pong" }, { "id", 11 } }));
    // Sent on the same connection, which shows that the frame of exactly the maximum size left the
    // stream usable.
    client.sendRaw("{\"type\":\"ping\",\"id\":9}\r\n");
    expect("server: CRLF frame accepted", client.next(), { { "id", 9 } });
    client.sendRaw(pingOf(kMaxFrameBytes + 1));
    expectFatal(client, "protocolError", "server: 1 MiB + 1 frame → protocolError fatal",
        { { "message", "Frame exceeds 1048576 bytes." } });

    // The oversized frame was fatal to the first connection, so this case needs a new one.
    RawTestClient& broken = fixture.handshake("t.frames2").client;
    // The first line is cut off after 15 bytes, the count named in the message without its
    // newline. The second is a valid ping, which a server that skipped the bad line would answer.
    broken.sendRaw("{\"type\":\"ping\",\n{\"type\":\"ping\"}\n");
    expectFatal(broken, "protocolError", "server: malformed JSON → protocolError fatal, no resync",
        { { "message", "Malformed JSON (15 bytes)." } });
}

}
