#pragma once

#include <functional>

#include <QFileSystemWatcher>

#include "platform/tasks/Lifetime.h"

#include <sys/types.h>

// For developers of clients: a file "simulate-hotkey" with a process id presses the read shortcut in that process.
class HotkeyTrigger {
public:
    HotkeyTrigger(const QString& dir, std::function<void(pid_t)> press);

private:
    void check(int attempt);

    const QString m_file;
    const std::function<void(pid_t)> m_press;
    QFileSystemWatcher m_watcher;
    platform::Lifetime m_lifetime;
};
