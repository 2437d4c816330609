#include "platform/system/Processes.h"

#include <cerrno>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <mutex>
#include <thread>

#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <QFile>

#include "platform/tasks/SerialQueue.h"

namespace platform {

QList<QByteArray> processFacts(pid_t pid)
{
    QFile file(QString("/proc/%1/stat").arg(pid));
    if (!file.open(QIODevice::ReadOnly))
        return {};
    const QByteArray line = file.readAll();
    return line.mid(line.lastIndexOf(')') + 2).split(' ');     // the name may hold anything
}

QByteArray processStart(pid_t pid)
{
    constexpr int kStartTime = 19;
    return processFacts(pid).value(kStartTime);
}

std::optional<QString> executablePath(pid_t pid)
{
    constexpr QStringView kReplaced = u" (deleted)";     // by an upgrade, since it started
    const QString path = QFile::symLinkTarget(QString("/proc/%1/exe").arg(pid));
    if (path.isEmpty())
        return std::nullopt;
    return path.endsWith(kReplaced) ? path.chopped(kReplaced.size()) : path;
}

QByteArray commandLine(pid_t pid)
{
    QFile file(QString("/proc/%1/cmdline").arg(pid));
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

bool processExists(pid_t pid)
{
    const QList<QByteArray> facts = processFacts(pid);
    return !facts.isEmpty() && facts.first() != "Z";
}

static void signalAndWait(pid_t pid, int signal)
{
    constexpr int kMilliseconds = 2000;
    pollfd ended { int(syscall(SYS_pidfd_open, pid, 0)), POLLIN, 0 };
    kill(pid, signal);
    if (ended.fd >= 0) {
        poll(&ended, 1, kMilliseconds);
        close(ended.fd);
    }
}

void terminateProcess(pid_t pid)
{
    signalAndWait(pid, SIGTERM);
}

void killProcess(pid_t pid)
{
    signalAndWait(pid, SIGKILL);
}

void endProcess(int status)
{
    // Runs the registered clean-up, but no destructors of globals, which other threads may still use.
    std::fflush(nullptr);
    std::quick_exit(status);
}

namespace {

char* successor = nullptr;

// Registered before any other clean-up, so that it runs after them all.
[[gnu::constructor(101)]] void prepareSuccession()
{
    std::at_quick_exit([] {
        if (!successor)
            return;
        close_range(3, ~0U, CLOSE_RANGE_CLOEXEC);
        execl(successor, successor, nullptr);
        std::perror(successor);
    });
}

}

void becomeAtEnd(const QString& program)
{
    successor = qstrdup(QFile::encodeName(program).constData());
}

struct ChildProcess::State {
    pid_t pid = 0;
    bool ownSession = false;
    Signal ended;
    int status = 0;     // set before `ended` is raised
};

namespace {

// The arguments or the environment as the system wants them; valid while this object lives.
class Strings {
public:
    explicit Strings(const QStringList& texts)
    {
        for (const QString& text : texts)
            m_bytes.push_back(QFile::encodeName(text));
        for (QByteArray& bytes : m_bytes)
            m_pointers.push_back(bytes.data());
        m_pointers.push_back(nullptr);
    }
    char* const* data() const { return m_pointers.data(); }

private:
    std::vector<QByteArray> m_bytes;
    std::vector<char*> m_pointers;
};

int exitStatus(int waited)
{
    return WIFSIGNALED(waited) ? 128 + WTERMSIG(waited) : WEXITSTATUS(waited);
}

}

std::unique_ptr<ChildProcess> ChildProcess::start(
    const QString& program, const QStringList& arguments, const Options& options)
{
    const Strings argv(QStringList(program) + arguments);
    const Strings environment(options.environment.toStringList());
    const QByteArray output = options.outputFile.isEmpty() ? "/dev/null" : QFile::encodeName(options.outputFile);

    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    if (options.input >= 0)
        posix_spawn_file_actions_adddup2(&files, options.input, 0);
    else
        posix_spawn_file_actions_addopen(&files, 0, "/dev/null", O_RDONLY, 0);
    posix_spawn_file_actions_addopen(&files, 1, output.constData(), O_WRONLY | O_CREAT | O_APPEND, 0600);
    posix_spawn_file_actions_adddup2(&files, 1, 2);
    posix_spawn_file_actions_addclosefrom_np(&files, 3);     // what this program inherited is not for its children
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    sigset_t none;
    sigemptyset(&none);
    sigset_t usual;
    sigemptyset(&usual);
    sigaddset(&usual, SIGPIPE);
    posix_spawnattr_setsigmask(&attributes, &none);
    posix_spawnattr_setsigdefault(&attributes, &usual);
    posix_spawnattr_setflags(&attributes,
        short(POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF | (options.ownSession ? POSIX_SPAWN_SETSID : 0)));

    auto state = std::make_shared<State>();
    state->ownSession = options.ownSession;
    const int failed = posix_spawnp(&state->pid, argv.data()[0], &files, &attributes, argv.data(), environment.data());
    posix_spawn_file_actions_destroy(&files);
    posix_spawnattr_destroy(&attributes);
    if (failed)
        return nullptr;

    std::thread([state] {
        int waited = 0;
        while (waitpid(state->pid, &waited, 0) < 0 && errno == EINTR) { }
        state->status = exitStatus(waited);
        state->ended.raise();
    }).detach();
    return std::unique_ptr<ChildProcess>(new ChildProcess(state));
}

ChildProcess::ChildProcess(std::shared_ptr<State> state)
    : m_state(std::move(state))
{
}

ChildProcess::~ChildProcess() = default;

pid_t ChildProcess::pid() const
{
    return m_state->pid;
}

bool ChildProcess::isRunning() const
{
    return !m_state->ended.wait(0);
}

std::optional<int> ChildProcess::waitForExit(double seconds) const
{
    if (!m_state->ended.wait(seconds))
        return std::nullopt;
    return m_state->status;
}

void ChildProcess::terminate()
{
    if (isRunning())
        ::kill(m_state->ownSession ? -m_state->pid : m_state->pid, SIGTERM);
}

void ChildProcess::kill()
{
    if (isRunning())
        ::kill(m_state->pid, SIGKILL);
}

}
