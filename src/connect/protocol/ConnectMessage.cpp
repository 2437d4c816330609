/*
 * Turns loosely typed JSON into checked values and builds the protocol's error messages. The
 * accessors look a key up and answer none unless the value has the kind asked for, so the parsers
 * decide what a missing or wrong value means. Integers go through intValue(). ConnectError gathers
 * a code, a text and extra members, and toMessage() flattens them into one object for the wire.
 */
#include "connect/protocol/ConnectMessage.h"

#include <cmath>

#include <QCborValue>

std::optional<qint64> intValue(const JSONValue& value)
{
    // Just under 2^53, about 9.007e15: below it a double holds each whole number exactly, so the
    // cast at the end can neither round nor overflow.
    constexpr double kLargestExact = 9e15;
    if (!value.isDouble())
        return std::nullopt;
    // A number stored as an integer keeps its 64 bits: 9007199254740993 comes out unchanged,
    // though a double would turn it into 9007199254740992.
    if (QCborValue::fromJsonValue(value).isInteger())
        return value.toInteger();
    const double number = value.toDouble();
    return std::abs(number) < kLargestExact && number == std::round(number) ? std::optional(qint64(number))
                                                                            : std::nullopt;
}

std::optional<QString> ConnectMessage::string(QStringView key) const
{
    const JSONValue found = value(key);
    return found.isString() ? std::optional(found.toString()) : std::nullopt;
}

std::optional<qint64> ConnectMessage::integer(QStringView key) const
{
    return intValue(value(key));
}

std::optional<double> ConnectMessage::number(QStringView key) const
{
    const JSONValue found = value(key);
    return found.isDouble() ? std::optional(found.toDouble()) : std::nullopt;
}

std::optional<bool> ConnectMessage::boolean(QStringView key) const
{
    const JSONValue found = value(key);
    return found.isBool() ? std::optional(found.toBool()) : std::nullopt;
}

std::optional<ConnectMessage> ConnectMessage::object(QStringView key) const
{
    const JSONValue found = value(key);
    return found.isObject() ? std::optional(ConnectMessage(found.toObject())) : std::nullopt;
}

std::optional<QJsonArray> ConnectMessage::array(QStringView key) const
{
    const JSONValue found = value(key);
    return found.isArray() ? std::optional(found.toArray()) : std::nullopt;
}

// Lets a caller take null for a missing key and still refuse a value of the wrong kind.
bool ConnectMessage::gives(QStringView key) const
{
    return contains(key) && !value(key).isNull();
}

std::optional<JSONValue> ConnectMessage::id() const
{
    return contains(u"id") ? std::optional(value(u"id")) : std::nullopt;
}

ConnectError ConnectError::invalidArgument(const QString& field, const QString& message)
{
    return { .code = "invalidArgument", .message = message, .extra = { { "field", field } } };
}

ConnectError ConnectError::unauthorized(const QString& reason, const QString& message)
{
    return { .code = "unauthorized", .message = message, .extra = { { "reason", reason } } };
}

ConnectError ConnectError::revoked()
{
    return unauthorized("revoked", "Access was revoked in Quorvane.");
}

ConnectMessage ConnectError::toMessage() const
{
    const ConnectMessage always { { "type", "error" }, { "code", code }, { "message", message }, { "fatal", fatal } };
    // An id that is not set is left out altogether, not sent as null.
    ConnectMessage error = always.with(u"id", id).with(u"sessionId", sessionId);
    // insert() replaces, so an extra member must not be named like one of the members above.
    for (auto member = extra.begin(); member != extra.end(); ++member)
        error.insert(member.key(), member.value());
    return error;
}
