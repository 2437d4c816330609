#include "foundation/Log.h"

#include <algorithm>
#include <mutex>
#include <utility>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QFileInfo>

#include "foundation/AppPaths.h"
#include "foundation/Stopwatch.h"
#include "platform/system/Folders.h"

namespace Log {

namespace {

QString findUrl()
{
    if (kTestHome)
        return *kTestHome + "/quorvane.log";
    return platform::stateHome() + "/quorvane/Quorvane" + kVariantSuffix + ".log";
}

// The folder of a test home is not ours to make.
void makeFolder(const QString& folder)
{
    if (kTestHome)
        return;
    QDir().mkpath(QFileInfo(folder).path());
    mkdir(QFile::encodeName(folder).constData(), 0700);
}

// A problem report judges the log line by line: text in quotation marks must not go on in a line without them.
QString oneLine(QString text)
{
    for (QChar& unit : text)
        if (QStringView(u"\n\v\f\r\u0085\u2028\u2029").contains(unit))
            unit = ' ';
    return text;
}

// One write call: entries of several threads and processes never mix.
void append(int file, const QByteArray& entry)
{
    [[maybe_unused]] const ssize_t written = ::write(file, entry.constData(), size_t(entry.size()));
}

// Any program of the user can cause these lines, as fast as it likes. That must not fill the disk.
void writeRationed(const QString& line)
{
    constexpr double kAtOnce = 1000, kPerSecond = 2;
    static std::mutex mutex;
    static Stopwatch sinceLast;
    static double allowed = kAtOnce;
    static qint64 leftOut = 0;

    const std::lock_guard lock(mutex);
    allowed = std::min(kAtOnce, allowed + std::exchange(sinceLast, {}).seconds() * kPerSecond);
    if (allowed < 1) {
        ++leftOut;
        return;
    }
    --allowed;
    const qint64 missing = std::exchange(leftOut, 0);
    write(missing > 0 ? line + QString(" (%1 lines left out before this one)").arg(missing) : line);
}

}

std::function<void(const QString&)> connectTap;

const QString& url()
{
    static const QString& path = *new QString(findUrl());
    return path;
}

void write(const QString& text)
{
    const QString time = QDateTime::currentDateTime().toString("yyyy-MM-dd HH:mm:ss.zzz");
    const QByteArray entry = (time + ' ' + oneLine(text) + '\n').toUtf8();
    append(STDERR_FILENO, entry);

    const QByteArray path = QFile::encodeName(url());
    constexpr int kAppend = O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC;
    int file = open(path.constData(), kAppend, 0600);
    if (file < 0) {
        makeFolder(QFileInfo(url()).path());
        file = open(path.constData(), kAppend, 0600);
    }
    if (file < 0)
        return;
    append(file, entry);
    close(file);
}

void connect(const QString& text)
{
    const QString line = "connect: " + text;
    if (connectTap)
        connectTap(line);
    else
        writeRationed(line);
}

}
