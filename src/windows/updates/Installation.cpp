/*
 * Replaces an installed program in two stages. `prepare` downloads the archive, has a helper check
 * and unpack it beside the files in use, and runs the new program once to see its version. `swap`
 * then lets new and old change places by renaming. Both depend on the paths that `beside` gives,
 * and after a `swap` it is the old files that lie there, until `tidy` removes them.
 */
#include "windows/updates/Installation.h"

#include <cerrno>
#include <cstdio>

#include <fcntl.h>

#include <QDir>
#include <QTemporaryFile>

#include "platform/system/Bundle.h"
#include "platform/system/Download.h"
#include "platform/system/Folders.h"
#include "platform/system/Processes.h"
#include "windows/updates/helper/Outcome.h"

namespace {

using Kind = UpdateFailure::Kind;

QString beside(const QString& path)
{
    // "/opt/bin/quorvane" gives "/opt/bin/.quorvane-update", and "/opt/share/quorvane" gives
    // "/opt/share/.quorvane-update": one name, but in two folders. Staying in the same folder lets
    // a rename do the work.
    return QFileInfo(path).path() + "/.quorvane-update";
}

// Lets a file or folder and the one beside it change places: in one step, where the file system can.
bool exchange(const QString& path)
{
    const QByteArray one = QFile::encodeName(path), other = QFile::encodeName(beside(path)), aside = other + ".old";
    if (renameat2(AT_FDCWD, one, AT_FDCWD, other, RENAME_EXCHANGE) == 0)
        return true;
    // EINVAL is the answer of a file system that cannot exchange; other errors are final. The way
    // round takes three renames, and for a moment nothing has the name `path`.
    if (errno != EINVAL || std::rename(one, aside) != 0)
        return false;
    const bool moved = std::rename(other, one) == 0;
    // If the new one could not be moved in, the old one gets its name back; otherwise it goes
    // where the new one was.
    std::rename(aside, moved ? other : one);
    return moved;
}

struct Ran {
    std::optional<int> status;     // none: it did not start, or did not end
    QString output;
};

Ran run(const QString& program, const QStringList& arguments)
{
    constexpr double kPatience = 120;
    // A file takes any amount of output without being read meanwhile, whereas a full pipe would
    // hold up the process.
    QTemporaryFile output(platform::temporaryFolder() + "/output");
    output.open();
    platform::ChildProcess::Options options;
    options.outputFile = output.fileName();
    const auto process = platform::ChildProcess::start(program, arguments, options);
    if (!process)
        return { std::nullopt, program + " cannot be started" };
    // When the patience runs out there is no status. The process is told to end, and the caller
    // gets what it has written so far.
    const std::optional<int> status = process->waitForExit(kPatience);
    if (!status)
        process->terminate();
    return { status, QString::fromUtf8(output.readAll()).trimmed() };
}

}

std::optional<Installation> Installation::replaceable()
{
    const std::optional<QString> prefix = platform::bundle::prefix();
    if (!prefix || *prefix == "/usr")
        return std::nullopt;
    const Installation found(*prefix);
    const QFileInfo files(found.m_files);
    // A rename changes the folder that holds the name, so bin and share must be writable.
    // share/quorvane itself must be too, since `tidy` later has to empty it.
    const bool mayReplace = QFileInfo(*prefix + "/bin").isWritable() && QFileInfo(files.path()).isWritable()
        && files.isWritable() && !files.isSymLink();
    return mayReplace ? std::optional(found) : std::nullopt;
}

Installation::Installation(const QString& prefix)
    : m_program(prefix + "/bin/quorvane")
    , m_files(QFileInfo(prefix + "/share").canonicalFilePath() + "/quorvane")     // nothing is unpacked through a link
{
}

std::optional<UpdateFailure> Installation::prepare(
    const UpdateItem& item, const QString& key, const std::function<bool(int)>& goOn) const
{
    const auto downloaded = platform::download(
        item.archive, item.length, [&](qint64 bytes) { return goOn(int(100 * bytes / item.length)); });
    if (const auto* failure = std::get_if<platform::DownloadFailure>(&downloaded))
        return UpdateFailure { Kind::Download, failure->reason };
    const QByteArray& archive = std::get<QByteArray>(downloaded);
    if (archive.size() != item.length)
        return UpdateFailure { Kind::Length, QString("%1 of %2 bytes came").arg(archive.size()).arg(item.length) };

    // Clears away what an earlier attempt or a `swap` has left, so that the new files do not mix
    // with it.
    tidy();
    std::optional<UpdateFailure> failure = unpack(archive, item, key);
    if (!failure)
        failure = tryOut(item);
    // Only a success leaves files beside the old ones, ready for `swap`.
    if (failure)
        tidy();
    return failure;
}

std::optional<UpdateFailure> Installation::unpack(
    const QByteArray& archive, const UpdateItem& item, const QString& key) const
{
    QTemporaryFile file(platform::temporaryFolder() + "/update");
    // The helper opens the file by its name, so the bytes must have left this object's buffer
    // before it starts. The file is deleted with `file`, after the helper is done.
    if (!file.open() || file.write(archive) != archive.size() || !file.flush())
        return UpdateFailure { Kind::Writing, file.errorString() };
    const auto [status, output] = run(platform::bundle::helper("quorvane-unpack"),
        { key, item.signature, file.fileName(), beside(m_program), beside(m_files) });
    // A helper that did not start or did not end has no status and counts as `Misused`. That falls
    // to the default, like a number without a case of its own.
    switch (UnpackOutcome(status.value_or(int(UnpackOutcome::Misused)))) {
    case UnpackOutcome::Unpacked:
        return std::nullopt;
    case UnpackOutcome::WrongSignature:
        return UpdateFailure { Kind::Signature, output };
    case UnpackOutcome::WrongContent:
        return UpdateFailure { Kind::Content, output };
    case UnpackOutcome::CannotWrite:
        return UpdateFailure { Kind::Writing, output };
    default:
        return UpdateFailure { Kind::Unavailable, output };
    }
}

// The signature vouches for the archive, not for what the feed says of it: the program itself tells its version.
std::optional<UpdateFailure> Installation::tryOut(const UpdateItem& item) const
{
    const auto [status, output] = run(beside(m_program), { "--version" });
    // Having no status also differs from 0, so a program that does not start or does not end fails
    // here.
    if (status != 0)
        return UpdateFailure { Kind::DoesNotRun, output };
    // A whole line has to match: "Quorvane 1.2" is not found in "Quorvane 1.2.1". Other lines may
    // stand around it.
    if (!output.split('\n').contains("Quorvane " + item.version))
        return UpdateFailure { Kind::Version, "the archive holds " + output.section('\n', 0, 0) };
    return std::nullopt;
}

std::optional<UpdateFailure> Installation::swap() const
{
    if (!exchange(m_files))
        return UpdateFailure { Kind::Writing, m_files + ": " + qt_error_string() };
    if (exchange(m_program))
        return std::nullopt;
    // Made before the files are changed back, as those calls may overwrite the system error that
    // it reads.
    const UpdateFailure failure { Kind::Writing, m_program + ": " + qt_error_string() };
    exchange(m_files);
    return failure;
}

void Installation::tidy() const
{
    QFile::remove(beside(m_program));
    // `QFile::remove` deletes a file or a link itself but fails on a folder, which then goes with
    // all it holds.
    if (!QFile::remove(beside(m_files)))
        QDir(beside(m_files)).removeRecursively();
}
