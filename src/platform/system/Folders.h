#pragma once

#include <QByteArray>
#include <QString>

namespace platform {

QString homeFolder();
QString dataHome();
QString configHome();
QString stateHome();
QString runtimeFolder();

// A folder of this process alone (mode 0700, on disk), removed when the process ends normally. The first call also has
// those of processes that no longer run removed.
QString temporaryFolder();

// Takes a file, or a folder beside the temporary one's files, away at once. The disk frees what it held in the
// background: that may take long.
void discard(const QString& path);

// Replaces the file whole or leaves the old one: the new content is on disk before it takes the name. Only the user may
// read it.
bool writeAtomically(const QString& path, const QByteArray& content);

}
