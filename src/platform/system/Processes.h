#pragma once

#include <memory>
#include <optional>

#include <sys/types.h>

#include <QProcessEnvironment>
#include <QString>
#include <QStringList>

namespace platform {

// What /proc/PID/stat says behind the program's name: state, parent, group, session, terminal and so on. Empty when the
// process is gone.
QList<QByteArray> processFacts(pid_t pid);

// Tells a process from a later one with the same number. Empty when it is gone.
QByteArray processStart(pid_t pid);

// None when it is gone, or keeps that to itself.
std::optional<QString> executablePath(pid_t pid);

// Its arguments, each ended by a zero.
QByteArray commandLine(pid_t pid);

// Whether a process with that id exists. A child of ours that has ended does not count.
bool processExists(pid_t pid);

// Both wait a moment until it is gone.
void terminateProcess(pid_t pid);     // asks it to end
void killProcess(pid_t pid);     // for one that no longer listens

// Ends this process at once: what it printed is written out, its temporary folder is removed, and no other thread
// is waited for.
[[noreturn]] void endProcess(int status);

// Lets `endProcess` go on as that program, without arguments, once all else is done.
void becomeAtEnd(const QString& program);

// A child process, reaped by itself when it ends. It goes on when this object dies.
class ChildProcess {
public:
    struct Options {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        QString outputFile;     // receives output and errors, appended; empty: they are dropped
        int input = -1;     // a descriptor that becomes its standard input
        bool ownSession = false;     // outlives this program and its terminal
    };

    // None when the program cannot be started. Any thread.
    static std::unique_ptr<ChildProcess> start(
        const QString& program, const QStringList& arguments, const Options& options);

    ~ChildProcess();

    pid_t pid() const;
    bool isRunning() const;

    // The exit status; a child ended by a signal gives 128 + its number. None when it still runs after the seconds.
    std::optional<int> waitForExit(double seconds) const;

    // Asks the child and all that it started to end (`ownSession` only), else the child alone.
    void terminate();
    void kill();     // for one that no longer listens

private:
    struct State;
    explicit ChildProcess(std::shared_ptr<State> state);
    std::shared_ptr<State> m_state;
};

}
