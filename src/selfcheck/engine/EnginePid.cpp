/*
 * Checks that a pid file counts only while the process it names is running, using this process, a
 * child that has ended, unreadable content and a missing file.
 */
#include <unistd.h>

#include <QDir>

#include "engine/TTSClient.h"
#include "platform/system/Folders.h"
#include "platform/system/Processes.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/UnitTests.h"

namespace {

QString optional(const std::optional<pid_t>& pid)
{
    return pid ? QString("Optional(%1)").arg(*pid) : "nil";
}

}

void Suites::enginePid()
{
    const QString folder = platform::temporaryFolder() + "/quorvane-pid";
    const QString file = folder + "/tts_server.pid";
    QDir().mkpath(folder);
    const auto pidIn = [&](const QByteArray& content) {
        platform::writeAtomically(file, content);
        return TTSClient::livePid(file);
    };

    // The line end is part of the check: the number must be read despite it.
    const std::optional<pid_t> me = pidIn(QByteArray::number(getpid()) + '\n');
    const auto child = platform::ChildProcess::start("/usr/bin/true", {}, {});
    // The child must have ended before its pid is asked about, or it would rightly be reported as
    // alive.
    child->waitForExit(5);
    const std::optional<pid_t> dead = pidIn(QByteArray::number(child->pid()));
    const std::optional<pid_t> junk = pidIn("garbage");
    UnitTests::check("engine pid: a live pid is reported, a dead one, junk or no file is not",
        me == getpid() && !dead && !junk && !TTSClient::livePid(folder + "/none"),
        [&] { return "me=" + optional(me) + " dead=" + optional(dead); });
    QDir(folder).removeRecursively();
}
