/*
 * Tells whether a window is a terminal and whether a process has terminals running inside it. The
 * first goes by window class, with the focused element as a second source. The second takes a
 * snapshot of `/proc` and climbs from each process on a pseudo-terminal through its parents.
 */
#include "platform/desktop/Terminals.h"

#include <algorithm>
#include <map>

#include <sys/sysmacros.h>

#include <QDir>

#include "platform/system/Processes.h"

namespace platform {

namespace {

// Window classes, in lower case.
constexpr std::string_view kTerminals[] = { "alacritty", "com.mitchellh.ghostty", "cool-retro-term", "foot",
    "gnome-terminal", "gnome-terminal-server", "guake", "kgx", "kitty", "konsole", "lxterminal", "mate-terminal",
    "mlterm", "org.gnome.console", "org.gnome.ptyxis", "org.wezfurlong.wezterm", "qterminal", "rxvt", "sakura", "st",
    "st-256color", "terminator", "terminology", "tilda", "tilix", "urxvt", "uxterm", "xfce4-terminal", "xterm",
    "yakuake" };

struct Process {
    pid_t parent = 0;
    dev_t terminal = 0;
};

std::map<pid_t, Process> allProcesses()
{
    std::map<pid_t, Process> processes;
    for (const QString& name : QDir("/proc").entryList({ "[1-9]*" }, QDir::Dirs)) {
        // A process may end between the listing and this read. `value` then gives an empty entry
        // for a missing fact, which becomes 0: no parent and no terminal.
        const QList<QByteArray> facts = processFacts(name.toInt());
        processes[name.toInt()] = { facts.value(1).toInt(), facts.value(4).toULong() };
    }
    return processes;
}

bool isPseudoTerminal(dev_t terminal)
{
    // Linux gives the majors 136 to 143 to pseudo-terminals such as `/dev/pts/0`. A virtual
    // console has major 4 and does not count.
    return major(terminal) >= 136 && major(terminal) < 144;
}

}

bool isTerminal(const FrontWindow& window, const std::optional<accessibility::FocusedElement>& element)
{
    const std::string windowClass = window.windowClass.toLower().toStdString();
    // The class must match a whole entry, so a short one such as "st" does not match other names
    // that contain it.
    return std::ranges::find(kTerminals, windowClass) != std::end(kTerminals) || (element && element->isTerminal);
}

bool pastesOnlySelection(const FrontWindow& window)
{
    return QStringList { "rxvt", "urxvt", "uxterm", "xterm" }.contains(window.windowClass, Qt::CaseInsensitive);
}

bool holdsTerminals(pid_t process)
{
    const std::map<pid_t, Process> processes = allProcesses();
    const auto of = [&](pid_t pid) {
        const auto found = processes.find(pid);
        return found == processes.end() ? Process() : found->second;
    };
    // An editor started from a shell on pts/3 has children on pts/3 too, and these say nothing
    // about a terminal pane. A shell below it on pts/5 does.
    const dev_t own = of(process).terminal;
    return std::ranges::any_of(processes, [&](const auto& entry) {
        const auto& [pid, child] = entry;
        if (!isPseudoTerminal(child.terminal) || child.terminal == own)
            return false;
        pid_t ancestor = child.parent;
        // The climb ends at 0, which is the parent of the first process and also what `of` gives
        // for a process not in the snapshot.
        while (ancestor && ancestor != process)
            ancestor = of(ancestor).parent;
        return ancestor == process;
    });
}

}
