#pragma once

#include <functional>
#include <variant>

#include <QByteArray>
#include <QUrl>

namespace platform {

struct DownloadFailure {
    QString reason;
};

// Fetches a file from the web through the user's proxy, and waits for it: never on the main thread. It fails when more
// than `mostBytes` come, when nothing comes for half a minute, and once `goOn`, told the bytes so far, answers false.
[[nodiscard]] std::variant<QByteArray, DownloadFailure> download(
    const QUrl& address, qint64 mostBytes, const std::function<bool(qint64 bytes)>& goOn = {});

}
