#include "platform/system/SavedFiles.h"

#include <cstdlib>
#include <map>
#include <mutex>

#include <QDir>
#include <QFile>
#include <QFileInfo>

#include "platform/system/Folders.h"
#include "platform/tasks/SerialQueue.h"

namespace platform::savedFiles {

std::function<void(const QString&)> onFailure;

namespace {

struct Writer {
    std::mutex disk;     // held while writing; taken before `mutex`
    std::mutex mutex;
    std::map<QString, QByteArray> waiting;
    SerialQueue queue { "com.quorvane.files" };
};

Writer& writer()
{
    static Writer& one = *[] {
        std::atexit(finish);
        std::at_quick_exit(finish);
        return new Writer;
    }();
    return one;
}

std::optional<std::pair<QString, QByteArray>> next()
{
    const std::lock_guard lock(writer().mutex);
    const auto& waiting = writer().waiting;
    return waiting.empty() ? std::nullopt : std::optional(std::pair(*waiting.begin()));
}

// Until it is on disk, what waits is what `read` gives.
void written(const QString& path, const QByteArray& content)
{
    const std::lock_guard lock(writer().mutex);
    const auto waiting = writer().waiting.find(path);
    if (waiting->second == content)
        writer().waiting.erase(waiting);
}

}

std::optional<QByteArray> read(const QString& path)
{
    {
        const std::lock_guard lock(writer().mutex);
        if (const auto waiting = writer().waiting.find(path); waiting != writer().waiting.end())
            return waiting->second;
    }
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? std::optional(file.readAll()) : std::nullopt;
}

void write(const QString& path, const QByteArray& content)
{
    {
        const std::lock_guard lock(writer().mutex);
        writer().waiting[path] = content;
    }
    writer().queue.async(finish);
}

void finish()
{
    const std::lock_guard disk(writer().disk);
    while (const auto file = next()) {
        QDir().mkpath(QFileInfo(file->first).path());
        if (!writeAtomically(file->first, file->second) && onFailure)
            onFailure(file->first);
        written(file->first, file->second);
    }
}

}
