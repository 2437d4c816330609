#pragma once

#include <optional>
#include <vector>

#include <QString>

#include "platform/system/Programs.h"

// Whether a client's process belongs to an application. This chooses among admitted clients and admits nobody.
namespace ProcessAncestry {

std::optional<pid_t> parentPid(pid_t pid);

// The process, then its parents; never the system's first process.
std::vector<pid_t> chain(pid_t pid, int maxHops = 16);

std::optional<QString> executablePath(pid_t pid);
QString canonical(const QString& path);

// Whether the peer is the application or descends from it, or it or a parent of it runs from inside the folder.
bool resolves(pid_t peerPid, std::optional<pid_t> appPid, const std::optional<QString>& appFolder);

// The folder that the application of that desktop entry has to itself.
std::optional<QString> ownFolder(const std::optional<QString>& bundleURL);

// The desktop entry of the innermost application around an executable.
std::optional<QString> enclosingAppBundle(
    const QString& executable, const std::vector<platform::Program>& installed = platform::programs::all());

}
