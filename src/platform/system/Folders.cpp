#include "platform/system/Folders.h"

#include <atomic>
#include <cstdio>
#include <cstdlib>

#include <unistd.h>

#include <QDir>
#include <QFile>
#include <QSaveFile>
#include <QStandardPaths>

#include "platform/system/Processes.h"
#include "platform/tasks/MainLoop.h"
#include "platform/tasks/SerialQueue.h"

namespace platform {

namespace {

QString processName(pid_t pid)
{
    return QString::number(pid) + '-' + processStart(pid);
}

void removeOrphans(const QDir& folder)
{
    for (const QString& name : folder.entryList(QDir::Dirs | QDir::NoDotAndDotDot))
        if (processName(name.section('-', 0, 0).toInt()) != name)
            QDir(folder.filePath(name)).removeRecursively();
}

QString makeTemporaryFolder()
{
    const QString all = QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation) + "/quorvane/tmp";
    constexpr auto kOwnerOnly = QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner;
    QDir().mkpath(all);
    QFile::setPermissions(all, kOwnerOnly);
    inBackground([all] { removeOrphans(QDir(all)); });
    const QString own = all + '/' + processName(getpid());
    QDir().mkdir(own, kOwnerOnly);
    const auto remove = [] { QDir(temporaryFolder()).removeRecursively(); };
    std::atexit(remove);
    std::at_quick_exit(remove);
    return own;
}

}

QString homeFolder()
{
    return QDir::homePath();
}

QString dataHome()
{
    return QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation);
}

QString configHome()
{
    return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation);
}

QString stateHome()
{
    const QString chosen = qEnvironmentVariable("XDG_STATE_HOME");
    return QDir::isAbsolutePath(chosen) ? chosen : homeFolder() + "/.local/state";
}

QString runtimeFolder()
{
    return QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation);
}

QString temporaryFolder()
{
    // Never destroyed: it is read when the process ends.
    static const QString& folder = *new QString(makeTemporaryFolder());
    return folder;
}

void discard(const QString& path)
{
    static std::atomic<int> discarded = 0;
    const QString moved = temporaryFolder() + "/discarded-" + QString::number(++discarded);
    if (std::rename(QFile::encodeName(path), QFile::encodeName(moved)) != 0) {
        QFile::remove(path);     // on another disk
        return;
    }
    const auto free = [moved] {
        if (!QFile::remove(moved))
            QDir(moved).removeRecursively();
    };
    // Freeing disk space holds up further moves. So it begins on a later turn, when the caller has discarded all files.
    static SerialQueue& queue = *new SerialQueue("quorvane.discard");
    onMain([free] { queue.async(free); });
}

bool writeAtomically(const QString& path, const QByteArray& content)
{
    QSaveFile file(path);
    if (!file.open(QIODevice::WriteOnly))
        return false;
    file.setPermissions(QFile::ReadOwner | QFile::WriteOwner);
    // Flushed by hand: `commit` overlooks that the disk is full when it flushes itself.
    return file.write(content) == content.size() && file.flush() && file.commit();
}

}
