/*
 * Converts between messages and lines of bytes, in both directions. Outgoing messages are checked
 * for numbers that JSON cannot express, written compactly and ended with a line feed. Incoming
 * bytes go through NDJSONFramer::push(), which keeps an unfinished line between calls, and each
 * complete line then goes to decode().
 */
#include "connect/protocol/ConnectWire.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include <QJsonDocument>

namespace {

// Qt would write "null" for a number that JSON does not have.
bool isEncodable(const JSONValue& value)
{
    // Goes down through nested values; an empty object or array passes.
    const auto allAre = [](const auto& values) { return std::all_of(values.begin(), values.end(), isEncodable); };
    if (value.isObject())
        return allAre(value.toObject());
    if (value.isArray())
        return allAre(value.toArray());
    return !value.isDouble() || std::isfinite(value.toDouble());
}

}

namespace ConnectWire {

std::variant<QByteArray, CodingError> encode(const ConnectMessage& message)
{
    if (!isEncodable(message))
        return CodingError::Unencodable;
    return QJsonDocument(message).toJson(QJsonDocument::Compact);
}

std::variant<QByteArray, CodingError> frame(const ConnectMessage& message)
{
    auto encoded = encode(message);
    // Compact JSON escapes line feeds inside strings, so this one is the only one in the frame.
    if (auto* bytes = std::get_if<QByteArray>(&encoded))
        bytes->append('\n');
    return encoded;
}

std::variant<ConnectMessage, CodingError> decode(const QByteArray& line)
{
    const QJsonDocument document = QJsonDocument::fromJson(line);     // refuses what is nested deeper than 1024
    if (document.isNull())
        return CodingError::MalformedJSON;
    // Valid JSON such as [1] gets this far and is refused here.
    if (!document.isObject())
        return CodingError::NotAnObject;
    return ConnectMessage(document.object());
}

}

std::variant<NDJSONFramer::Lines, NDJSONFramer::FrameTooLarge> NDJSONFramer::push(QByteArrayView bytes)
{
    Lines lines;
    while (!bytes.isEmpty()) {
        const qsizetype length = std::find(bytes.begin(), bytes.end(), '\n') - bytes.begin();
        // The line feed needs a byte too, hence >=. With a limit of 10, nine bytes and a line feed
        // pass, while ten bytes fail even before their line feed arrives.
        if (m_unfinished.size() + length >= m_maxFrameBytes)
            return FrameTooLarge { m_maxFrameBytes };
        m_unfinished.append(bytes.first(length));
        // No line feed was found: the rest waits in m_unfinished for the next push.
        if (length == bytes.size())
            break;
        bytes = bytes.sliced(length + 1);
        QByteArray line = std::exchange(m_unfinished, {});
        // Accepts lines that end in CR LF. The CR has already counted towards the limit.
        if (line.endsWith('\r'))
            line.chop(1);
        if (!line.isEmpty())
            lines.push_back(std::move(line));
    }
    return lines;
}
