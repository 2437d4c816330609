#pragma once

#include <deque>
#include <memory>
#include <optional>
#include <vector>

#include "connect/protocol/ConnectWire.h"
#include "platform/system/LocalServer.h"

// Another application's end of a connection to the Connect server. Every wait turns the main loop, which the server
// shares; the seconds only bound a check that fails.
class RawTestClient {
public:
    static constexpr double kPatience = 20;

    struct Rest {
        std::vector<ConnectMessage> messages;
        bool closed = false;

        // Empty when nothing came.
        ConnectMessage first() const { return messages.empty() ? ConnectMessage() : messages.front(); }
        ConnectMessage last() const { return messages.empty() ? ConnectMessage() : messages.back(); }
    };

    // One that cannot connect is closed from the start.
    explicit RawTestClient(const QString& socketPath);

    bool isOpen() const { return m_stream != nullptr; }
    void close() { m_stream.reset(); }

    // False when it could not all be written.
    bool send(const ConnectMessage& message);
    bool sendRaw(QByteArrayView bytes);

    // An empty message when none comes. A line that does not parse is given as the type "unreadable".
    ConnectMessage next(double seconds = kPatience);
    Rest readUntilClosed(double seconds = kPatience);

private:
    void receive();

    std::unique_ptr<platform::LocalStream> m_stream;
    NDJSONFramer m_framer { 64 << 20 };
    std::deque<ConnectMessage> m_inbox;
    bool m_peerClosed = false;
};
