/*
 * Ends a file with a mark hashed from the library's build, the source's size and modification
 * time, and the content's length. `size` computes it anew and compares, so a change in any of
 * these makes the file count as absent.
 */
#include "recognition/DerivedFile.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QFileInfo>
#include <QSaveFile>

namespace {

// Bytes at the end of the file. The recognition library takes so few for the end of a model.
constexpr qint64 kMark = 8;

}

DerivedFile::DerivedFile(QString path, QString source)
    : m_path(std::move(path))
    , m_source(std::move(source))
{
}

std::optional<qint64> DerivedFile::size() const
{
    QFile file(m_path);
    const qint64 size = file.size() - kMark;
    // A file that does not exist has size 0, which gives -8 here and so none.
    return size >= 0 && file.open(QIODevice::ReadOnly) && file.seek(size) && file.read(kMark) == mark(size)
        ? std::optional(size)
        : std::nullopt;
}

bool DerivedFile::write(const std::function<bool(QIODevice& file)>& content) const
{
    QSaveFile file(m_path);
    return file.open(QIODevice::WriteOnly) && content(file) && file.write(mark(file.pos())) == kMark && file.commit();
}

QByteArray DerivedFile::mark(qint64 size) const
{
    const QFileInfo source(m_source);
    QCryptographicHash hash(QCryptographicHash::Sha256);
    hash.addData(QByteArray(WHISPER_BUILD));
    // The space keeps numbers apart: 1 and 23 must not hash like 12 and 3.
    for (const qint64 number : { source.size(), source.lastModified().toMSecsSinceEpoch(), size })
        hash.addData(' ' + QByteArray::number(number));
    return hash.result().first(kMark);
}
