/*
 * Describes the program in front, either from the window that the platform reports or from a
 * process id alone. Both ways fill in the result through one helper.
 */
#include "connect/programs/Frontmost.h"

#include <unistd.h>

#include "connect/programs/ProcessAncestry.h"
#include "platform/desktop/FrontWindow.h"

namespace {

Frontmost of(pid_t pid, const std::optional<platform::Program>& program)
{
    Frontmost frontmost { .pid = pid, .isSelf = pid == getpid() };
    if (program) {
        frontmost.bundleId = program->id;
        frontmost.bundleURL = program->file;
    }
    return frontmost;
}

}

std::optional<Frontmost> Frontmost::current()
{
    const std::optional<platform::FrontWindow> window = platform::frontWindow();
    if (!window)
        return std::nullopt;
    Frontmost frontmost = of(window->process, platform::programs::ofWindow(*window));
    // The class stands in only as an id; `bundleURL` stays empty, since there is no entry file to
    // name.
    if (!frontmost.bundleId && !window->windowClass.isEmpty())
        frontmost.bundleId = window->windowClass;
    return frontmost;
}

Frontmost Frontmost::synthetic(pid_t pid)
{
    // There is no window to ask here, so the entry is looked up around the executable.
    const auto entry = ProcessAncestry::enclosingAppBundle(ProcessAncestry::executablePath(pid).value_or(QString()));
    return of(pid, entry ? platform::programs::at(*entry) : std::nullopt);
}
