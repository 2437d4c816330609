#pragma once

#include <functional>
#include <optional>

#include <QByteArray>
#include <QString>

// Small files that are read and replaced whole. A disk may take seconds to answer, so the program never waits for it:
// new content counts at once for the program itself and reaches the disk in the background, at the latest when the
// program ends. Any thread.
namespace platform::savedFiles {

// None when there is no file or it cannot be read.
std::optional<QByteArray> read(const QString& path);

void write(const QString& path, const QByteArray& content);

// For content that takes long to make: `content` is called in the background.
void write(const QString& path, std::function<QByteArray()> content);

// Keeps what a damaged file holds beside it, so that the next save does not destroy it.
void keepDamaged(const QString& path, const QByteArray& content);

// Whether the last try to write some file failed. The notification is posted on the main thread when that changes.
bool isFailing();
inline const QString kFailingChanged = QStringLiteral("savedFiles.failingChanged");

// Told of each file that is damaged or could not be written, on any thread. Set before the first write.
extern std::function<void(const QString& sentence)> onTrouble;

// Waits until everything is on disk.
void finish();

}
