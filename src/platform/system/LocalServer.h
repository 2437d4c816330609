#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <variant>

#include <QByteArrayView>
#include <QString>

#include <sys/types.h>

class QSocketNotifier;

// Unix stream sockets that the main loop serves. Nothing here blocks. Main thread only; any callback may destroy its caller.
namespace platform {

// A step that the system refused.
struct SystemError {
    QString operation;
    int number = 0;     // errno

    QString description() const;     // "bind failed: Permission denied"
};

// Calls back for as long as it is on and its descriptor is ready.
class SocketWatch {
public:
    enum class For { Reading, Writing };

    SocketWatch(int descriptor, For what, std::function<void()> ready);
    ~SocketWatch();
    SocketWatch(const SocketWatch&) = delete;
    SocketWatch& operator=(const SocketWatch&) = delete;

    void setOn(bool on);     // off at first

private:
    QSocketNotifier* m_notifier;
};

// One end of a connection, closed when this ends.
class LocalStream {
public:
    enum class Status { Done, WouldBlock, Ended, Failed };
    struct Transfer {
        Status status = Status::Done;
        qsizetype bytes = 0;
    };

    static std::variant<std::unique_ptr<LocalStream>, SystemError> connect(const QString& path);

    // Takes over a descriptor that does not block.
    explicit LocalStream(int descriptor);
    ~LocalStream();

    int descriptor() const { return m_descriptor; }

    // As the system noted them when the peer connected.
    bool peerIsOurUser() const;
    std::optional<pid_t> peerPid() const;

    Transfer read(std::span<char> buffer);
    Transfer write(QByteArrayView bytes);

    // An empty callback ends the watch.
    void whenReadable(std::function<void()> callback);
    void whenWritable(std::function<void()> callback);

private:
    const int m_descriptor;
    std::optional<SocketWatch> m_reading;
    std::optional<SocketWatch> m_writing;
};

// A socket that only the user can connect to. Its file is removed when this ends, unless another has taken the name.
class LocalListener {
public:
    using Accepted = std::function<void(std::unique_ptr<LocalStream>)>;

    // Whether somebody listens there, however busy.
    static bool isListening(const QString& path);

    // Replaces whatever lies at the path.
    static std::variant<std::unique_ptr<LocalListener>, SystemError> listen(const QString& path, Accepted accepted);

    virtual ~LocalListener() = default;
};

}
