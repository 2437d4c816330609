#pragma once

#include <optional>
#include <utility>

#include <QByteArray>
#include <QString>

namespace platform {

// A connection to a service of this machine that listens on a Unix stream socket. Blocks its thread.
class LocalConnection {
public:
    // Tries that many times, 0.05 s apart, while the service is not there yet or refuses. Another user's service
    // is none.
    static std::optional<LocalConnection> open(const QString& path, int attempts = 1);

    // Two ends of one connection, of which a child process can get one.
    static std::optional<std::pair<LocalConnection, LocalConnection>> pair();
    int descriptor() const { return m_socket; }

    LocalConnection(LocalConnection&& other) noexcept;
    LocalConnection& operator=(LocalConnection&&) = delete;
    ~LocalConnection();

    // How long the service may keep silent, or leave unread what it is sent, before the exchange fails.
    void setTimeout(int seconds);

    bool send(const QByteArray& data);

    // What arrives until a line ends, the service closes or the time is out. None when it closed without a word.
    std::optional<QByteArray> receiveLine();

    // Exactly that many bytes, or none.
    std::optional<QByteArray> receive(qsizetype count);

    // Whether something arrives, or the connection ends, within that time.
    bool stirs(double seconds) const;

    // Ends the connection and all waiting on it. Any thread.
    void hangUp() const;

private:
    explicit LocalConnection(int socket);
    int m_socket;
};

}
