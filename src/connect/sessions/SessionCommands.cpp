/*
 * Turns a client's message into a call on its session in two steps. A table maps the message type
 * to a check, which validates the fields and yields either an error or an action that is ready to
 * run. carryOut looks up the check and returns its error, or sends the answer and runs the action,
 * so a check must not change the session itself.
 */
#include "connect/sessions/SessionCommands.h"

#include <algorithm>
#include <variant>

#include "connect/protocol/ReadRequest.h"
#include "foundation/text/Numbers.h"

namespace {

using Session = ConnectSessionController;
using Action = std::function<void()>;
using Checked = std::variant<Action, ConnectError>;

Checked append(Session& session, const ConnectMessage& message)
{
    const std::optional<QString> text = message.string(u"text");
    if (!text)
        return ReadRequest::textIsNoString();
    if (!session.moreExpected())
        return ConnectError::invalidArgument("more", "The session is not expecting more text.");
    // A missing "more" is allowed and counts as false below, so such a chunk completes the text.
    if (message.contains(u"more") && !message.boolean(u"more"))
        return ReadRequest::moreIsNoBoolean();
    // The limit counts UTF-8 bytes, not QString units: "é" has size 1 but adds 2. A total that
    // equals the limit still passes.
    const qsizetype bytes = text->toUtf8().size();
    if (session.assembler().utf8Bytes() + bytes > ConnectLimits::kMaxTextBytes)
        return ConnectError { "limitExceeded",
            QString("Session text exceeds %1 bytes.").arg(ConnectLimits::kMaxTextBytes) };
    return [&session, chunk = *text, bytes, more = message.boolean(u"more") == true] {
        session.log(QString("append len=%1 utf8=%2 more=%3").arg(chunk.size()).arg(bytes).arg(truth(more)));
        session.append(chunk, more);
    };
}

Checked seek(Session& session, const ConnectMessage& message)
{
    const std::optional<qint64> offset = message.integer(u"offset");
    const qsizetype length = session.assembler().utf16Length();
    if (!offset)
        return ConnectError::invalidArgument("offset", "offset must be an integer.");
    // The end itself is allowed: a text of length 10 takes offsets 0 to 10. The length is that of
    // the text received so far.
    if (*offset < 0 || *offset > length)
        return ConnectError { "invalidOffset", QString("offset %1 exceeds text length %2.").arg(*offset).arg(length) };
    return [&session, offset] { session.seek(*offset); };
}

Checked setRate(Session& session, const ConnectMessage& message)
{
    const auto rate = ReadRequest::rateOf(message);
    if (const auto* error = std::get_if<ConnectError>(&rate))
        return *error;
    return [&session, rate = std::get<double>(rate)] { session.setRate(rate); };
}

struct Command {
    const char* type;
    Checked (*check)(Session&, const ConnectMessage&);
};

constexpr Command kCommands[] = {
    { "append", append },
    { "seek", seek },
    { "setRate", setRate },
    { "pause", [](Session& session, const ConnectMessage&) -> Checked { return [&session] { session.pause(); }; } },
    { "resume", [](Session& session, const ConnectMessage&) -> Checked { return [&session] { session.resume(); }; } },
    { "stop",
        [](Session& session, const ConnectMessage&) -> Checked { return [&session] { session.end("stopped"); }; } },
};

const Command* find(const QString& type)
{
    const auto* command = std::ranges::find_if(kCommands, [&](const Command& known) { return type == known.type; });
    return command == std::end(kCommands) ? nullptr : command;
}

}

bool SessionCommands::isCommand(const QString& type)
{
    return find(type) != nullptr;
}

// The type must have passed isCommand, since find gives null for others. The caller must keep the
// session alive throughout, because it is used again after an action that may end it.
std::optional<ConnectError> SessionCommands::carryOut(
    Session& session, const QString& type, const ConnectMessage& message)
{
    const Checked checked = find(type)->check(session, message);
    if (const auto* error = std::get_if<ConnectError>(&checked))
        return *error;
    if (const std::optional<JSONValue> id = message.id())
        session.owner().send({ { "type", "ok" }, { "id", *id }, { "sessionId", session.sessionId } });
    std::get<Action>(checked)();
    // append writes its own line, with the sizes, before it acts.
    if (type != "append")
        session.log(type);
    return std::nullopt;
}
