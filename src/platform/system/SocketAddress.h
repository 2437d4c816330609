#pragma once

#include <cstring>
#include <optional>

#include <sys/socket.h>
#include <sys/un.h>

#include <QFile>

namespace platform {

// The path of a Unix socket as the system's calls take it.
class SocketAddress {
public:
    static constexpr qsizetype kLongestPath = 103;     // bytes

    // None for a path that is too long.
    static std::optional<SocketAddress> of(const QString& path)
    {
        const QByteArray name = QFile::encodeName(path);
        if (name.size() > kLongestPath)
            return std::nullopt;
        SocketAddress address;
        address.m_address.sun_family = AF_UNIX;
        std::memcpy(address.m_address.sun_path, name.constData(), size_t(name.size()));
        return address;
    }

    const sockaddr* data() const { return reinterpret_cast<const sockaddr*>(&m_address); }
    socklen_t size() const { return sizeof m_address; }

private:
    sockaddr_un m_address {};
};

}
