#pragma once

#include <functional>
#include <optional>

#include <QByteArray>
#include <QString>

class QIODevice;

// A large file that is made from another one and can be made again. It counts only when it is whole, and was made from
// this very source by this build of the recognition library. Any thread.
class DerivedFile {
public:
    DerivedFile(QString path, QString source);

    const QString& path() const { return m_path; }

    // The length of its content, which begins the file; none when it has to be made.
    std::optional<qint64> size() const;

    // False when it cannot be kept; then nothing is left of it.
    bool write(const std::function<bool(QIODevice& file)>& content) const;

private:
    QByteArray mark(qint64 size) const;

    QString m_path;
    QString m_source;
};
