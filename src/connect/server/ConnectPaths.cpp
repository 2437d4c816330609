/*
 * Works out where the server's folder and socket lie, and creates folders and files there that
 * only the user can open. The environment may choose the folder; the socket path follows from it
 * and moves to a fallback folder with a hashed name when it is too long. `ensureDirectory` has to
 * succeed before anything is put into a folder, since the other functions do not check who owns
 * it. Failures come back as the step and the error number.
 */
#include "connect/server/ConnectPaths.h"

#include <cerrno>
#include <cstdio>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QCryptographicHash>
#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>

#include "platform/system/Folders.h"

namespace ConnectPaths {

namespace {

// 0, or the error's number.
int writeNewFile(const QByteArray& path, QByteArrayView content)
{
    // O_EXCL makes this fail if the name is taken, even by a link, so the content never goes into
    // a file that somebody else prepared.
    const int file = open(path.constData(), O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, 0600);
    if (file < 0)
        return errno;
    // The umask may have taken bits away from the mode given to `open`.
    fchmod(file, 0600);
    int error = 0;
    // `write` may take only part of the content; the loop goes on with the rest, and repeats a
    // call that a signal interrupted.
    while (!content.isEmpty() && error == 0) {
        if (const ssize_t written = write(file, content.data(), size_t(content.size())); written >= 0)
            content = content.sliced(written);
        else if (errno != EINTR)
            error = errno;
    }
    // The file is closed in either case, but an earlier write error wins over one from closing.
    return close(file) != 0 && error == 0 ? errno : error;
}

}

QString dir()
{
    return resolveDir(QProcessEnvironment::systemEnvironment());
}

QString resolveDir(const QProcessEnvironment& environment, const QString& supportDir)
{
    QString chosen = environment.value("QUORVANE_CONNECT_DIR");
    // An empty variable counts as unset.
    if (chosen.isEmpty())
        return supportDir + "/Connect";
    // Only the "~" itself is replaced. A name such as "~other" is left as it is and taken as a
    // relative path, from the current folder.
    if (chosen == "~" || chosen.startsWith("~/"))
        chosen.replace(0, 1, platform::homeFolder());
    return QDir::cleanPath(QDir(chosen).absolutePath());
}

QString socketPath(const QString& dir)
{
    const QString inside = dir + '/' + kSocketFileName;
    // The limit is on bytes, not characters: an "é" counts as two.
    return inside.toUtf8().size() <= kMaxSocketPathBytes ? inside : fallbackSocketDir() + '/' + fallbackName(dir);
}

// Never the shared temporary folder, where another user could be first.
QString fallbackSocketDir()
{
    const QString base = QFileInfo(qEnvironmentVariable("XDG_RUNTIME_DIR")).isDir()
        ? platform::runtimeFolder()
        : QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation);
    return QDir::cleanPath(base + "/quorvane-connect");
}

QString fallbackName(const QString& dir)
{
    // Cleaned first, so that "/a/b" and "/a/b/" lead to the same socket. Six bytes of the digest
    // make twelve hex digits, so the name always has 25 characters, however long the folder's path
    // is.
    const QByteArray digest = QCryptographicHash::hash(QDir::cleanPath(dir).toUtf8(), QCryptographicHash::Sha256);
    return "connect-" + digest.first(6).toHex() + ".sock";
}

std::optional<ConnectPathError> ensureDirectory(const QString& path)
{
    const QByteArray name = QFile::encodeName(path);
    // Makes the parents only. The last folder is left to `mkdir`, so that it is private from the
    // moment it exists.
    QDir().mkpath(QFileInfo(path).path());
    if (mkdir(name.constData(), 0700) != 0 && errno != EEXIST)
        return ConnectPathError { "mkdir " + path, errno };
    struct stat status { };
    // `lstat` does not follow a link, so a link to a folder fails this test too. It is needed
    // because an existing name of whatever kind passed the step above.
    if (lstat(name.constData(), &status) != 0 || !S_ISDIR(status.st_mode))
        return ConnectPathError { "mkdir " + path, ENOTDIR };
    if (status.st_uid != getuid())
        return ConnectPathError { "chmod " + path, EPERM };
    // An existing folder of the user may have been open to others, so its mode is tightened before
    // use.
    if ((status.st_mode & 07777) != 0700 && chmod(name.constData(), 0700) != 0)
        return ConnectPathError { "chmod " + path, errno };
    return std::nullopt;
}

std::optional<ConnectPathError> writeAtomically(const QByteArray& content, const QString& path)
{
    const QFileInfo target(path);
    // In the target's own folder, because a rename replaces a file in one step only within a file
    // system. The process id keeps two processes from writing to the same temporary file.
    const QByteArray temporary =
        QFile::encodeName(target.path() + "/." + target.fileName() + '.' + QString::number(getpid()) + ".tmp");
    // The error number is passed in as an argument, so it is read before `unlink` can change
    // `errno`.
    const auto failure = [&](const char* step, int error) {
        unlink(temporary.constData());
        return ConnectPathError { step + target.fileName(), error };
    };
    // A leftover from an earlier process with the same id would make the exclusive creation fail.
    unlink(temporary.constData());
    if (const int error = writeNewFile(temporary, content))
        return failure("write ", error);
    if (std::rename(temporary.constData(), QFile::encodeName(path).constData()) != 0)
        return failure("rename ", errno);
    return std::nullopt;
}

}
