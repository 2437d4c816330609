/*
 * Watches a directory for a small file with a process id, removes the file and passes the id to
 * the given callback.
 */
#include "connect/server/HotkeyTrigger.h"

#include <QFile>

#include "connect/server/ConnectPaths.h"
#include "foundation/Log.h"
#include "platform/tasks/MainLoop.h"

HotkeyTrigger::HotkeyTrigger(const QString& dir, std::function<void(pid_t)> press)
    : m_file(dir + '/' + ConnectPaths::kSimulateHotkeyFileName)
    , m_press(std::move(press))
{
    // Removed before the watch begins, so that a leftover file can't cause a press.
    QFile::remove(m_file);     // of an earlier run
    m_watcher.addPath(dir);
    QObject::connect(&m_watcher, &QFileSystemWatcher::directoryChanged, &m_watcher, [this] { check(0); });
}

void HotkeyTrigger::check(int attempt)
{
    constexpr int kRetries = 20;
    constexpr double kPause = 0.05;
    QFile file(m_file);
    if (!file.open(QIODevice::ReadOnly))
        return;
    const pid_t pid = file.readAll().trimmed().toInt();
    // Text that is no number gives 0 and is read again, 20 times at most, for about a second in
    // all.
    if (pid <= 0 && attempt < kRetries)     // it may still be written
        return platform::onMainAfter(kPause, m_lifetime.guard([this, attempt] { check(attempt + 1); }));
    file.remove();
    if (pid <= 0)
        return;
    Log::connect(QString("debug trigger: simulated hotkey press pid=%1").arg(pid));
    m_press(pid);
}
