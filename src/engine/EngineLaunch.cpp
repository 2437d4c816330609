/*
 * Brings the engine up, installing it first where needed. A launch tries in turn an engine that
 * answers late, one the service manager is starting, and a process of its own. Setup and launch
 * are each a `SharedAttempt`, so that callers on several threads share one run and its result.
 * States and progress are passed to the two callbacks on the main thread, while the calling thread
 * blocks.
 */
#include <atomic>
#include <chrono>
#include <future>
#include <mutex>
#include <thread>

#include <QDir>
#include <QFile>
#include <QHostAddress>
#include <QNetworkProxy>
#include <QTcpSocket>

#include "engine/EngineControl.h"
#include "engine/InstallLogTail.h"
#include "engine/TTSClient.h"
#include "foundation/AppPaths.h"
#include "foundation/Log.h"
#include "foundation/SetupStatus.h"
#include "foundation/Stopwatch.h"
#include "foundation/Tell.h"
#include "foundation/text/L10n.h"
#include "platform/system/LocalConnection.h"
#include "platform/system/Processes.h"
#include "platform/tasks/MainLoop.h"

namespace TTSClient {

std::function<void(const EngineState&)> onStatus;
std::function<void(const std::optional<InstallProgress>&)> onInstallProgress;

namespace {

using platform::ChildProcess;

// In seconds, for each wait: a launch that waits for the service in vain and then spawns an engine
// can take this long twice.
constexpr double kStartTimeout = 90;

using namespace SetupStatus;

// Written by the thread that runs the setup and read by whoever calls `setupProblem`, hence
// atomic.
std::atomic<int> setupStatus = Done;

// Runs one attempt at a time: who asks while one runs gets its result.
class SharedAttempt {
public:
    explicit SharedAttempt(bool (*attempt)())
        : m_attempt(attempt)
    {
    }

    // The attempt must not call this on its own object: it would wait for its own result for ever.
    bool run()
    {
        std::promise<bool> result;
        {
            std::unique_lock lock(m_mutex);
            if (m_running.valid()) {
                const std::shared_future<bool> running = m_running;
                // Released before the wait, because the running attempt needs the mutex to finish.
                lock.unlock();
                return running.get();
            }
            m_running = result.get_future().share();
        }
        // Runs without the lock, so that others can join meanwhile and `isRunning` can answer.
        const bool succeeded = m_attempt();
        const std::lock_guard lock(m_mutex);
        // Those who wait hold copies of the future, so it can be cleared before the result is set.
        // Whoever comes later starts a new attempt.
        m_running = {};
        result.set_value(succeeded);
        return succeeded;
    }

    bool isRunning()
    {
        const std::lock_guard lock(m_mutex);
        return m_running.valid();
    }

private:
    bool (*const m_attempt)();
    std::mutex m_mutex;
    // Valid just while an attempt runs; guarded by `m_mutex`.
    std::shared_future<bool> m_running;
};

void report(const EngineState& state)
{
    platform::onMain([state] { tell(onStatus, state); });
}

void report(const std::optional<InstallProgress>& progress)
{
    platform::onMain([progress] { tell(onInstallProgress, progress); });
}

// An engine that just starts, or is very busy, may refuse at first. The socket of a dead one is for the next engine to
// remove: it alone knows that no other has taken its place meanwhile.
bool answersAfterAll()
{
    if (!QFile::exists(kSocketPath))
        return false;
    const std::optional<pid_t> pid = enginePid();
    if (!pid) {
        Log::write("engine: stale socket, nothing listening — restarting");
        return false;
    }
    if (platform::LocalConnection::open(kSocketPath, 20))
        return true;
    Log::write(QString("engine: socket refused but pid %1 is alive — keeping its socket").arg(*pid));
    // Whether or not this ends the engine, the answer is no, and the launch goes on to its next
    // way.
    EngineControl::endIfFrozen();
    return false;
}

// Whether the desktop's service manager has started the engine, whose socket is then about to appear.
bool serviceIsStarting()
{
    if (!QFile::exists(kEngineAgentPlist))
        return false;
    QTcpSocket socket;
    // A proxy set for the whole application must not come between the program and its own machine.
    socket.setProxy(QNetworkProxy::NoProxy);
    socket.connectToHost(QHostAddress::LocalHost, quint16(kEnginePort));
    return socket.waitForConnected(1000);
}

// Looks every 0.2 s, until `goOn` gives up.
bool waitForAnswer(const std::function<bool()>& goOn)
{
    const Stopwatch waiting;
    while (waiting.seconds() < kStartTimeout) {
        // Asked before `goOn`, so that an engine that is up counts even when the process started
        // here has ended.
        if (isUp())
            return true;
        if (!goOn())
            return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
    }
    return false;
}

std::unique_ptr<ChildProcess> spawn()
{
    ChildProcess::Options options;
    options.environment.insert("QUORVANE_DATA_DIR", kSupportDir);
    options.environment.insert("QUORVANE_HTTP_PORT", QString::number(kEnginePort));
    options.environment.insert("QUORVANE_IDLE_TIMEOUT", "1800");
    options.ownSession = true;
    // -E: what the user has set for other Python programs is not for this one.
    return ChildProcess::start(kVenvPython, { "-E", kServerScript }, options);
}

bool spawnAndWait()
{
    std::unique_ptr<ChildProcess> engine = spawn();
    return waitForAnswer([&] {
        const std::optional<int> status = engine ? engine->waitForExit(0) : 1;
        // A new engine ends at once, without an error, when another one still runs. That one may have been about to
        // end: then the next try succeeds.
        if (status == 0 && !enginePid())
            engine = spawn();
        // No status means that the process still runs. After 0 the wait goes on, as another engine
        // may yet answer. Any other status gives up, and so does a process that could not be
        // started, which counts as 1.
        return !status || status == 0;
    });
}

int runSetupScript()
{
    if (kTestHome) {
        Log::write("engine: not installed in the test home — refusing to run setup");
        return Failed;
    }
    QDir().mkpath(kSupportDir);
    const QString log = kSupportDir + "/setup.log";
    // Must be made before the script starts: it reads from the end the log has now, and would miss
    // lines written earlier.
    InstallLogTail tail(log);
    ChildProcess::Options options;
    options.outputFile = log;
    const std::unique_ptr<ChildProcess> script =
        ChildProcess::start("/bin/bash", { kSetupScript, kSupportDir }, options);
    if (!script)
        return Failed;

    std::optional<int> status;
    // Each round waits for the script's end, 0.5 s at first and then 1 s, and looks at the log if
    // it is still running.
    for (double pause = 0.5; !(status = script->waitForExit(pause)); pause = 1) {
        if (const std::optional<InstallProgress> progress = tail.poll())
            report(progress);
    }
    // An empty progress tells the listener that the setup is over, however it ended.
    report(std::optional<InstallProgress>());
    Log::write(QString("engine: setup ended with status %1").arg(*status));
    // The script's exit status is used as a `SetupStatus` value. Its word that all went well is
    // not enough if the engine is still not installed.
    return status == Done && !isInstalled() ? Failed : *status;
}

bool runSetup()
{
    // Clears the last failure, so that `setupProblem` does not report it while the new attempt
    // runs.
    setupStatus = Done;
    setupStatus = runSetupScript();
    return setupStatus == Done;
}

// Shared by `start` and `install`: a launch during an installation waits for that one instead of
// running a second script.
SharedAttempt setup { runSetup };

bool start()
{
    if (isUp() || answersAfterAll())
        return true;
    if (serviceIsStarting()) {
        report(EngineState::warming(L("Warming up the voice…")));
        // If the service's engine does not answer in time, the launch goes on and starts one
        // itself.
        if (waitForAnswer([] { return true; })) {
            report(EngineState::ready());
            return true;
        }
    }
    // A setup that is still running is waited for even if `isInstalled` already holds, so that no
    // engine is spawned while the script is at work.
    if (setup.isRunning() || !isInstalled()) {
        report(EngineState::installing(L("First run — installing the engine, a few minutes…")));
        if (!setup.run()) {
            report(EngineState::failed(setupProblem().value_or(QString())));
            return false;
        }
    }
    report(EngineState::warming(L("Warming up the voice…")));
    const bool started = spawnAndWait();
    report(started ? EngineState::ready()
                   : EngineState::failed(L("Voice engine did not start — see %@/tts.log", kSupportDir)));
    return started;
}

SharedAttempt launch { start };

}

bool ensureRunning()
{
    return isUp() || launch.run();
}

// Runs the script even when the engine is already installed.
bool install()
{
    return setup.run();
}

// Speaks of the last setup in this run of the program. Nothing is returned before the first one,
// during one or after a success; an exit status without a case of its own gets the general
// message.
std::optional<QString> setupProblem()
{
    switch (setupStatus) {
    case Done:
        return std::nullopt;
    case NoNetwork:
        return L("The natural voices could not be downloaded: there is no internet connection.");
    case NoSpace:
        return L("The natural voices could not be installed: the disk is full.");
    case NoTool:
        return L("The natural voices could not be installed: a program is missing. Its name is in %@.",
            kSupportDir + "/setup.log");
    default:
        return L("Engine setup failed — see Console for details");
    }
}

}
