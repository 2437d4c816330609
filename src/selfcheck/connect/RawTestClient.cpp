/*
 * Plays a client at the other end of the server's local socket, one message at a time. Sending
 * frames a message and turns the main loop until its bytes are written. next() turns the loop
 * while receive() moves lines from the stream through the framer into the inbox, from which
 * messages are handed out in order. Nothing is read between calls.
 */
#include "selfcheck/connect/RawTestClient.h"

#include <array>

#include "platform/tasks/MainLoop.h"

using Status = platform::LocalStream::Status;

RawTestClient::RawTestClient(const QString& socketPath)
{
    auto connected = platform::LocalStream::connect(socketPath);
    if (auto* stream = std::get_if<0>(&connected))
        m_stream = std::move(*stream);
}

bool RawTestClient::send(const ConnectMessage& message)
{
    return sendRaw(std::get<QByteArray>(ConnectWire::frame(message)));
}

bool RawTestClient::sendRaw(QByteArrayView bytes)
{
    // A write may take only part of the bytes, so the view shrinks by what was written and the
    // rest is tried on the next turn. A failed stream ends the wait with bytes left over, which
    // makes the result false.
    const auto write = [&] {
        const auto [status, written] = m_stream->write(bytes);
        bytes = bytes.sliced(written);
        return bytes.isEmpty() || status == Status::Failed;
    };
    return isOpen() && platform::turnUntil(write, kPatience) && bytes.isEmpty();
}

ConnectMessage RawTestClient::next(double seconds)
{
    const auto hasNews = [this] {
        receive();
        return !m_inbox.empty() || m_peerClosed || !isOpen();
    };
    if (!platform::turnUntil(hasNews, seconds) || m_inbox.empty())
        return {};
    const ConnectMessage message = m_inbox.front();
    m_inbox.pop_front();
    return message;
}

RawTestClient::Rest RawTestClient::readUntilClosed(double seconds)
{
    Rest rest;
    for (ConnectMessage message = next(seconds); !message.isEmpty(); message = next(seconds))
        rest.messages.push_back(message);
    rest.closed = m_peerClosed;
    return rest;
}

// Stops as soon as the inbox holds something, so the peer's closing may be noticed only by a later
// call, once the queued messages are taken.
void RawTestClient::receive()
{
    std::array<char, 65536> buffer;
    while (isOpen() && !m_peerClosed && m_inbox.empty()) {
        const auto [status, bytes] = m_stream->read(buffer);
        if (status == Status::WouldBlock)
            return;
        m_peerClosed = status != Status::Done;
        const auto lines = m_framer.push({ buffer.data(), bytes });
        for (const QByteArray& line : std::get<NDJSONFramer::Lines>(lines)) {
            const auto decoded = ConnectWire::decode(line);
            const auto* message = std::get_if<ConnectMessage>(&decoded);
            m_inbox.push_back(message ? *message : ConnectMessage { { "type", "unreadable" } });
        }
    }
}
