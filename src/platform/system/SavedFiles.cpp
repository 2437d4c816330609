/*
 * New content is put in a map under its path, and a serial queue then runs `finish`, which writes
 * entries until the map is empty. Reads look into the map first, so they see content that is not
 * yet on disk. An entry leaves the map only after the try to write it, and only if nothing newer
 * has replaced it. Exit handlers run `finish` once more for what still waits.
 */
#include "platform/system/SavedFiles.h"

#include <cstdlib>
#include <map>
#include <mutex>
#include <set>

#include <QDir>
#include <QFile>
#include <QFileInfo>

#include "platform/system/Folders.h"
#include "platform/tasks/MainLoop.h"
#include "platform/tasks/Notifications.h"
#include "platform/tasks/SerialQueue.h"

namespace platform::savedFiles {

std::function<void(const QString&)> onTrouble;

namespace {

using Content = std::shared_ptr<const std::function<QByteArray()>>;

// Never destroyed, because the exit handlers still use it. With two locks, reads and writes need
// not wait for the disk.
struct Writer {
    std::mutex disk;     // held while writing; taken before `mutex`
    std::mutex mutex;
    std::map<QString, Content> waiting;
    std::set<QString> failed;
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

// Gives a copy, so that the content can be made and written without holding `mutex`.
std::optional<std::pair<QString, Content>> next()
{
    const std::lock_guard lock(writer().mutex);
    const auto& waiting = writer().waiting;
    return waiting.empty() ? std::nullopt : std::optional(std::pair(*waiting.begin()));
}

void tell(const QString& trouble)
{
    if (onTrouble)
        onTrouble(trouble);
}

// Forgets the content after the try to write it, unless newer content waits. Until then `read` gives what waits.
void tried(const QString& path, const Content& content, bool isWritten)
{
    const std::lock_guard lock(writer().mutex);
    const auto waiting = writer().waiting.find(path);
    // Compares the pointers, not the texts: another `write` puts a new pointer there, and that
    // entry stays for the next round. Failed content is dropped too, so the loop in `finish` ends.
    if (waiting->second == content)
        writer().waiting.erase(waiting);
    // True only when this path's state flips: of two failures and then a success, the first and
    // the last are posted.
    if (isWritten ? writer().failed.erase(path) : writer().failed.insert(path).second)
        onMain([] { post(kFailingChanged); });
}

}

std::optional<QByteArray> read(const QString& path)
{
    {
        const std::lock_guard lock(writer().mutex);
        // The content function runs under `mutex` here, so it must not call back into these
        // functions.
        if (const auto waiting = writer().waiting.find(path); waiting != writer().waiting.end())
            return (*waiting->second)();
    }
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? std::optional(file.readAll()) : std::nullopt;
}

void write(const QString& path, const QByteArray& content)
{
    write(path, [content] { return content; });
}

void write(const QString& path, std::function<QByteArray()> content)
{
    {
        const std::lock_guard lock(writer().mutex);
        writer().waiting[path] = std::make_shared<std::function<QByteArray()>>(std::move(content));
    }
    writer().queue.async(finish);
}

void keepDamaged(const QString& path, const QByteArray& content)
{
    const QString copy = path + ".damaged";
    // A copy that already holds this text is neither reported nor written again.
    if (content.trimmed().isEmpty() || read(copy) == content)
        return;
    tell("a file is damaged; its text is kept in " + copy);
    write(copy, content);
}

bool isFailing()
{
    const std::lock_guard lock(writer().mutex);
    return !writer().failed.empty();
}

void finish()
{
    // `onTrouble` is called with this lock held and so must not call `finish`.
    const std::lock_guard disk(writer().disk);
    while (const auto file = next()) {
        const auto& [path, content] = *file;
        QDir().mkpath(QFileInfo(path).path());
        const bool isWritten = writeAtomically(path, (*content)());
        if (!isWritten)
            tell("could not be saved: " + path);
        tried(path, content, isWritten);
    }
}

}
