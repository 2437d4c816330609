/*
 * Looks a window up among all those the platform lists and gives it the keyboard.
 */
#include "cli/RunningProgram.h"

#include "platform/system/Programs.h"

std::optional<platform::FrontWindow> RunningProgram::find(const QString& name)
{
    // The class is compared without regard to case, the desktop entry exactly; the first match
    // wins.
    for (const platform::FrontWindow& window : platform::allWindows())
        if (window.process == name.toInt() || !window.windowClass.compare(name, Qt::CaseInsensitive)
            || platform::programs::idOf(window) == name)
            return window;
    return std::nullopt;
}

bool RunningProgram::bringForward(const platform::FrontWindow& window)
{
    return platform::giveKeyboard(window, 10);
}
