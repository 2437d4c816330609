#pragma once

#include <variant>
#include <vector>

#include <QByteArray>

#include "connect/protocol/ConnectMessage.h"

// Messages as bytes: one compact JSON object a line, keys sorted.
namespace ConnectWire {

enum class CodingError { MalformedJSON, NotAnObject, Unencodable };

[[nodiscard]] std::variant<QByteArray, CodingError> encode(const ConnectMessage& message);
[[nodiscard]] std::variant<QByteArray, CodingError> frame(const ConnectMessage& message);     // with its line feed
[[nodiscard]] std::variant<ConnectMessage, CodingError> decode(const QByteArray& line);

}

// Cuts a stream of bytes into lines, however it arrives. Looks at each byte once.
class NDJSONFramer {
public:
    struct FrameTooLarge {
        qsizetype limit = 0;
        bool operator==(const FrameTooLarge&) const = default;
    };
    using Lines = std::vector<QByteArray>;

    // The limit counts a line with its line feed.
    explicit NDJSONFramer(qsizetype maxFrameBytes)
        : m_maxFrameBytes(maxFrameBytes)
    {
    }

    // The lines that are complete now, without their ends and without the empty ones. After a failure the stream is lost.
    [[nodiscard]] std::variant<Lines, FrameTooLarge> push(QByteArrayView bytes);

private:
    qsizetype m_maxFrameBytes;
    QByteArray m_unfinished;
};
