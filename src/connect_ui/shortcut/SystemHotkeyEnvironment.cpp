/*
 * Hands the shortcut code's questions about timers, processes and installed programs to the
 * platform layer, ProcessAncestry and HotkeyDeclaration, keeping no state and only converting what
 * goes in and comes out.
 */
#include "connect_ui/shortcut/SystemHotkeyEnvironment.h"

#include "connect/programs/ProcessAncestry.h"
#include "foundation/Log.h"
#include "platform/system/Programs.h"
#include "platform/tasks/MainLoop.h"

HotkeyEnvironment::Timer SystemHotkeyEnvironment::after(int milliseconds, std::function<void()> action)
{
    // The divisor is a floating-point number, so that 250 milliseconds become 0.25 seconds and not
    // 0.
    return platform::after(milliseconds / 1000.0, std::move(action));
}

bool SystemHotkeyEnvironment::resolves(pid_t peerPid, const Frontmost& frontmost)
{
    return ProcessAncestry::resolves(peerPid, frontmost.pid, ProcessAncestry::ownFolder(frontmost.bundleURL));
}

std::optional<HotkeyDeclaration> SystemHotkeyEnvironment::declaration(const QString& bundleURL)
{
    return HotkeyDeclaration::load(bundleURL);
}

std::optional<QString> SystemHotkeyEnvironment::handler(const QString& url)
{
    const std::optional<platform::Program> program = platform::programs::handler(url);
    return program ? std::optional(program->id) : std::nullopt;
}

void SystemHotkeyEnvironment::open(
    const QString& url, const QString& bundleURL, bool activates, std::function<void(bool)> completion)
{
    platform::programs::open(url, bundleURL, activates, [bundleURL, completion](const std::optional<QString>& failure) {
        // The reason for a failure goes to the log, under the last part of the path; the caller
        // learns only true or false.
        if (failure)
            Log::connect("could not open " + bundleURL.section('/', -1) + ": " + *failure);
        completion(!failure);
    });
}
