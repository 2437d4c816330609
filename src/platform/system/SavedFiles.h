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

// Told of each file that could not be written, on any thread. Set before the first write.
extern std::function<void(const QString& path)> onFailure;

// Waits until everything is on disk.
void finish();

}
