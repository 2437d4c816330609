/*
 * Decides whether a process belongs to an application by walking up its parents, comparing first
 * process ids and then the places of their executables. It also finds the folder and the desktop
 * entry that go with a program.
 */
#include "connect/programs/ProcessAncestry.h"

#include <algorithm>

#include <QDir>
#include <QFileInfo>

#include "platform/system/Processes.h"

namespace ProcessAncestry {

std::optional<pid_t> parentPid(pid_t pid)
{
    const QList<QByteArray> facts = platform::processFacts(pid);
    return facts.size() > 1 ? std::optional(facts[1].toInt()) : std::nullopt;
}

std::vector<pid_t> chain(pid_t pid, int maxHops)
{
    if (pid < 1)
        return {};
    std::vector<pid_t> pids { pid };
    for (int hop = 0; hop < maxHops; ++hop) {
        const pid_t parent = parentPid(pids.back()).value_or(0);
        // An unknown parent counts as 0 and ends the walk. So does an id already in the list, as
        // the parents are read one after another and may change meanwhile.
        if (parent < 2 || std::ranges::count(pids, parent) > 0)
            break;
        pids.push_back(parent);
    }
    return pids;
}

std::optional<QString> executablePath(pid_t pid)
{
    return platform::executablePath(pid);
}

QString canonical(const QString& path)
{
    const QString real = QFileInfo(path).canonicalFilePath();
    // A path that doesn't exist has no canonical form, so it is only tidied.
    return real.isEmpty() ? QDir::cleanPath(path) : real;
}

bool resolves(pid_t peerPid, std::optional<pid_t> appPid, const std::optional<QString>& appFolder)
{
    const std::vector<pid_t> pids = chain(peerPid);
    // An empty optional compares as less than 1, so `*appPid` is read only when there is a value.
    if (appPid > 1 && std::ranges::count(pids, *appPid) > 0)
        return true;
    const QString folder = canonical(appFolder.value_or("/"));
    // A missing folder became "/", which would hold every executable.
    if (folder.isEmpty() || folder == "/")
        return false;
    return std::ranges::any_of(pids, [&](pid_t pid) {
        const std::optional<QString> executable = executablePath(pid);
        // The slash keeps "/opt/app2/run" from counting as inside "/opt/app".
        return executable && canonical(*executable).startsWith(folder + '/');
    });
}

std::optional<QString> ownFolder(const std::optional<QString>& bundleURL)
{
    const auto program = bundleURL ? platform::programs::at(*bundleURL) : std::nullopt;
    return program && !program->folder.isEmpty() ? std::optional(program->folder) : std::nullopt;
}

std::optional<QString> enclosingAppBundle(const QString& executable, const std::vector<platform::Program>& installed)
{
    const std::vector<platform::Program> programs = platform::programs::around(executable, installed);
    return programs.empty() ? std::nullopt : std::optional(programs.front().file);
}

}
