/*
 * The process that holds a lock on a file owns the name; a later start fails in `claim` and can
 * pass its message on with `send`. Both sides derive the same paths from a hash of the name. A
 * message is one line over a local socket, and the answer `ok` says that it has arrived, not that
 * it has been dealt with. `listen` belongs after a successful `claim`, since it removes whatever
 * socket lies at the path.
 */
#include "platform/system/SingleInstance.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <QCryptographicHash>
#include <QFile>
#include <QLocalServer>
#include <QLocalSocket>
#include <QTimer>

#include "platform/system/Folders.h"
#include "platform/system/LocalConnection.h"

namespace platform {

namespace {

constexpr const char* kTaken = "ok\n";
constexpr qsizetype kMostSenders = 32;
constexpr qsizetype kLongestMessage = 64 << 20;
constexpr int kSenderPatience = 10'000;     // milliseconds

// Twelve hex digits keep the path short, as socket paths are limited, and free of slashes that the
// name may hold.
QString basePath(const QString& name)
{
    const QByteArray hash = QCryptographicHash::hash(name.toUtf8(), QCryptographicHash::Sha256).toHex().left(12);
    return runtimeFolder() + "/quorvane-" + hash;
}

void receive(QLocalSocket* socket, const std::function<void(const QByteArray&)>& onMessage)
{
    // Bound to the socket, so it lapses when the socket is deleted earlier.
    QTimer::singleShot(kSenderPatience, socket, &QLocalSocket::abort);
    // A line may arrive in pieces: after `hel` the callback waits, and `lo` with the line's end
    // completes `hello`.
    QObject::connect(socket, &QLocalSocket::readyRead, socket, [socket, onMessage, message = QByteArray()]() mutable {
        message += socket->readLine();
        if (message.size() > kLongestMessage)
            return socket->abort();
        if (!message.endsWith('\n'))
            return;
        // Answered before `onMessage`, so that the sender does not wait for slow work.
        // Disconnecting still lets the answer go out.
        socket->write(kTaken);
        socket->disconnectFromServer();
        onMessage(message.trimmed());
    });
}

}

class SingleInstance::Private {
public:
    Private(int lockFile, const QString& path)
        : lockFile(lockFile)
        , socketPath(path)
    {
    }
    // Closing the descriptor gives up the lock. The system does the same when the process crashes,
    // so a lock file left behind blocks nobody.
    ~Private() { close(lockFile); }

    const int lockFile;
    const QString socketPath;
    std::unique_ptr<QLocalServer> server;
};

SingleInstance::SingleInstance(std::unique_ptr<Private> made)
    : m_private(std::move(made))
{
}

SingleInstance::~SingleInstance() = default;

std::unique_ptr<SingleInstance> SingleInstance::claim(const QString& name)
{
    const QString path = basePath(name);
    // Closed on exec, or a child program would inherit the descriptor and hold the name after this
    // process has ended.
    const int file = open(QFile::encodeName(path + ".lock").constData(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    if (file >= 0 && flock(file, LOCK_EX | LOCK_NB) != 0) {
        close(file);
        return nullptr;
    }
    return std::unique_ptr<SingleInstance>(new SingleInstance(std::make_unique<Private>(file, path + ".sock")));
}

bool SingleInstance::send(const QString& name, const QByteArray& message)
{
    constexpr int kAttempts = 200;     // the other process may only just have started
    auto connection = LocalConnection::open(basePath(name) + ".sock", kAttempts);
    if (!connection)
        return false;
    connection->setTimeout(3);
    // The message must hold no line break, as the receiver takes only the first line.
    return connection->send(message + '\n') && connection->receiveLine() == kTaken;
}

std::optional<QString> SingleInstance::listen(std::function<void(const QByteArray&)> onMessage)
{
    // A crashed process leaves its socket file behind, and listening at that path would fail.
    QLocalServer::removeServer(m_private->socketPath);
    m_private->server = std::make_unique<QLocalServer>();
    QLocalServer* server = m_private->server.get();
    server->setSocketOptions(QLocalServer::UserAccessOption);
    if (!server->listen(m_private->socketPath))
        return server->errorString();
    QObject::connect(server, &QLocalServer::newConnection, server, [server, onMessage = std::move(onMessage)] {
        QLocalSocket* socket = server->nextPendingConnection();
        // Connected before the count, so that a refused socket is deleted too. The count includes
        // the new one: the 33rd is refused.
        QObject::connect(socket, &QLocalSocket::disconnected, socket, &QObject::deleteLater);
        if (server->findChildren<QLocalSocket*>().size() > kMostSenders)
            socket->abort();
        else
            receive(socket, onMessage);
    });
    return std::nullopt;
}

}
