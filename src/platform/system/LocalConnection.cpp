#include "platform/system/LocalConnection.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <chrono>
#include <thread>
#include <utility>

#include <fcntl.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/time.h>
#include <unistd.h>

#include "platform/system/SocketAddress.h"

namespace platform {

namespace {

constexpr std::chrono::milliseconds kPause { 50 };

// Without blocking: a service that accepts nobody must not hold up who only asks whether it is there.
int connectOnce(int socket, const SocketAddress& address)
{
    const int result = ::connect(socket, address.data(), address.size()) == 0 ? 0 : errno;
    fcntl(socket, F_SETFL, fcntl(socket, F_GETFL) & ~O_NONBLOCK);
    return result;
}

bool isOfThisUser(int socket)
{
    ucred peer {};
    socklen_t size = sizeof peer;
    return getsockopt(socket, SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 && peer.uid == geteuid();
}

}

std::optional<LocalConnection> LocalConnection::open(const QString& path, int attempts)
{
    const std::optional<SocketAddress> service = SocketAddress::of(path);
    if (!service)
        return std::nullopt;
    for (;; --attempts) {
        const int socket = ::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
        if (socket < 0)
            return std::nullopt;
        LocalConnection connection(socket);
        const int error = connectOnce(socket, *service);
        if (error == 0)
            return isOfThisUser(socket) ? std::optional(std::move(connection)) : std::nullopt;
        const bool mayAnswerSoon = error == ENOENT || error == ECONNREFUSED || error == EAGAIN;
        if (!mayAnswerSoon || attempts <= 1)
            return std::nullopt;
        std::this_thread::sleep_for(kPause);
    }
}

std::optional<std::pair<LocalConnection, LocalConnection>> LocalConnection::pair()
{
    int sockets[2];
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, sockets) != 0)
        return std::nullopt;
    return std::pair(LocalConnection(sockets[0]), LocalConnection(sockets[1]));
}

LocalConnection::LocalConnection(int socket)
    : m_socket(socket)
{
}

LocalConnection::LocalConnection(LocalConnection&& other) noexcept
    : m_socket(std::exchange(other.m_socket, -1))
{
}

LocalConnection::~LocalConnection()
{
    if (m_socket >= 0)
        close(m_socket);
}

void LocalConnection::setTimeout(int seconds)
{
    const timeval time { seconds, 0 };
    setsockopt(m_socket, SOL_SOCKET, SO_RCVTIMEO, &time, sizeof time);
    setsockopt(m_socket, SOL_SOCKET, SO_SNDTIMEO, &time, sizeof time);
}

bool LocalConnection::send(const QByteArray& data)
{
    for (qsizetype sent = 0; sent < data.size();) {
        // The service may have died: that must fail this exchange, not end the program.
        const ssize_t count = ::send(m_socket, data.constData() + sent, size_t(data.size() - sent), MSG_NOSIGNAL);
        if (count < 0 && errno != EINTR)
            return false;
        sent += std::max<ssize_t>(count, 0);
    }
    return true;
}

std::optional<QByteArray> LocalConnection::receiveLine()
{
    QByteArray line;
    std::array<char, 65536> buffer;
    while (!line.endsWith('\n')) {
        const ssize_t count = ::recv(m_socket, buffer.data(), buffer.size(), 0);
        const bool closed = count == 0 || (count < 0 && errno == ECONNRESET);
        if (count > 0)
            line.append(buffer.data(), count);
        else if (closed && line.isEmpty())
            return std::nullopt;
        else if (closed || errno != EINTR)
            break;
    }
    return line;
}

std::optional<QByteArray> LocalConnection::receive(qsizetype count)
{
    QByteArray data(count, Qt::Uninitialized);
    for (qsizetype received = 0; received < count;) {
        const ssize_t more = ::recv(m_socket, data.data() + received, size_t(count - received), 0);
        if (more == 0 || (more < 0 && errno != EINTR))
            return std::nullopt;
        received += std::max<ssize_t>(more, 0);
    }
    return data;
}

bool LocalConnection::stirs(double seconds) const
{
    pollfd wanted { m_socket, POLLIN, 0 };
    int ready = 0;
    while ((ready = poll(&wanted, 1, int(seconds * 1000))) < 0 && errno == EINTR) { }
    return ready != 0;
}

void LocalConnection::hangUp() const
{
    shutdown(m_socket, SHUT_RDWR);
}

}
