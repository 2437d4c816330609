#include "platform/system/LocalServer.h"

#include <cerrno>
#include <cstring>

#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QFile>
#include <QSocketNotifier>

#include "platform/system/SocketAddress.h"
#include "platform/tasks/Lifetime.h"
#include "platform/tasks/MainLoop.h"

namespace platform {

namespace {

std::optional<ucred> credentials(int descriptor)
{
    ucred peer {};
    socklen_t size = sizeof peer;
    return getsockopt(descriptor, SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 ? std::optional(peer) : std::nullopt;
}

template <typename Call> LocalStream::Transfer transfer(const Call& call)
{
    using Status = LocalStream::Status;
    ssize_t count = 0;
    do
        count = call();
    while (count < 0 && errno == EINTR);
    if (count < 0)
        return { errno == EAGAIN ? Status::WouldBlock : Status::Failed };
    return { count == 0 ? Status::Ended : Status::Done, count };
}

void watch(std::optional<SocketWatch>& watch, int descriptor, SocketWatch::For what, std::function<void()> callback)
{
    if (callback)
        watch.emplace(descriptor, what, std::move(callback)).setOn(true);
    else
        watch.reset();
}

using FileIdentity = std::pair<dev_t, ino_t>;

std::optional<FileIdentity> identityOf(const QByteArray& path)
{
    struct stat status { };
    return lstat(path.constData(), &status) == 0 ? std::optional(FileIdentity(status.st_dev, status.st_ino))
                                                 : std::nullopt;
}

class Listener final : public LocalListener {
public:
    Listener(int descriptor, const QByteArray& path, Accepted accepted)
        : m_descriptor(descriptor)
        , m_path(path)
        , m_file(identityOf(path))
        , m_accepted(std::move(accepted))
        , m_watch(descriptor, SocketWatch::For::Reading, [this] { acceptOne(); })
    {
        m_watch.setOn(true);
    }

    ~Listener() override
    {
        m_watch.setOn(false);
        if (m_file && identityOf(m_path) == m_file)
            unlink(m_path.constData());
        close(m_descriptor);
    }

private:
    // One a turn: a flood of them leaves time for those that are already there.
    void acceptOne()
    {
        const int descriptor = accept4(m_descriptor, nullptr, nullptr, SOCK_CLOEXEC | SOCK_NONBLOCK);
        if (descriptor >= 0)
            return Accepted(m_accepted)(std::make_unique<LocalStream>(descriptor));
        if (errno == EAGAIN || errno == EINTR || errno == ECONNABORTED)
            return;
        // Out of descriptors: the socket stays ready, and asking again at once would spin.
        m_watch.setOn(false);
        onMainAfter(1, m_lifetime.guard([this] { m_watch.setOn(true); }));
    }

    const int m_descriptor;
    const QByteArray m_path;
    const std::optional<FileIdentity> m_file;
    const Accepted m_accepted;
    SocketWatch m_watch;
    Lifetime m_lifetime;
};

}

QString SystemError::description() const
{
    return operation + " failed: " + QString::fromLocal8Bit(std::strerror(number));
}

SocketWatch::SocketWatch(int descriptor, For what, std::function<void()> ready)
    : m_notifier(new QSocketNotifier(what == For::Reading ? QSocketNotifier::Read : QSocketNotifier::Write))
{
    m_notifier->setSocket(descriptor);
    QObject::connect(m_notifier, &QSocketNotifier::activated, m_notifier, std::move(ready));
}

SocketWatch::~SocketWatch()
{
    m_notifier->setEnabled(false);
    m_notifier->deleteLater();     // its own callback may be what ends it
}

void SocketWatch::setOn(bool on)
{
    m_notifier->setEnabled(on);
}

LocalStream::LocalStream(int descriptor)
    : m_descriptor(descriptor)
{
}

LocalStream::~LocalStream()
{
    m_reading.reset();
    m_writing.reset();
    close(m_descriptor);
}

bool LocalStream::peerIsOurUser() const
{
    const std::optional<ucred> peer = credentials(m_descriptor);
    return peer && peer->uid == getuid();
}

std::optional<pid_t> LocalStream::peerPid() const
{
    const std::optional<ucred> peer = credentials(m_descriptor);
    return peer && peer->pid >= 1 ? std::optional(peer->pid) : std::nullopt;
}

LocalStream::Transfer LocalStream::read(std::span<char> buffer)
{
    return transfer([&] { return recv(m_descriptor, buffer.data(), buffer.size(), 0); });
}

LocalStream::Transfer LocalStream::write(QByteArrayView bytes)
{
    return transfer([&] { return send(m_descriptor, bytes.data(), size_t(bytes.size()), MSG_NOSIGNAL); });
}

void LocalStream::whenReadable(std::function<void()> callback)
{
    watch(m_reading, m_descriptor, SocketWatch::For::Reading, std::move(callback));
}

void LocalStream::whenWritable(std::function<void()> callback)
{
    watch(m_writing, m_descriptor, SocketWatch::For::Writing, std::move(callback));
}

std::variant<std::unique_ptr<LocalStream>, SystemError> LocalStream::connect(const QString& path)
{
    const std::optional<SocketAddress> address = SocketAddress::of(path);
    if (!address)
        return SystemError { "connect", ENAMETOOLONG };
    const int descriptor = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
    if (descriptor < 0)
        return SystemError { "socket", errno };
    auto stream = std::make_unique<LocalStream>(descriptor);
    if (::connect(descriptor, address->data(), address->size()) != 0)
        return SystemError { "connect", errno };
    return stream;
}

bool LocalListener::isListening(const QString& path)
{
    const auto outcome = LocalStream::connect(path);
    const auto* error = std::get_if<SystemError>(&outcome);
    return !error || error->number == EAGAIN;     // its queue is full
}

std::variant<std::unique_ptr<LocalListener>, SystemError> LocalListener::listen(const QString& path, Accepted accepted)
{
    constexpr int kBacklog = 64;
    const std::optional<SocketAddress> address = SocketAddress::of(path);
    if (!address)
        return SystemError { "bind", ENAMETOOLONG };
    const QByteArray name = QFile::encodeName(path);
    unlink(name.constData());
    const int descriptor = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
    if (descriptor < 0)
        return SystemError { "socket", errno };
    if (bind(descriptor, address->data(), address->size()) != 0) {
        const int error = errno;
        close(descriptor);
        return SystemError { "bind", error };
    }
    chmod(name.constData(), 0600);     // before anybody can connect
    auto listener = std::make_unique<Listener>(descriptor, name, std::move(accepted));
    if (::listen(descriptor, kBacklog) != 0)
        return SystemError { "listen", errno };
    return listener;
}

}
