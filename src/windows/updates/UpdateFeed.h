#pragma once

#include <optional>
#include <variant>

#include <QUrl>

#include "windows/updates/UpdateFailure.h"

// A version that can be installed.
struct UpdateItem {
    QString version;
    QString display;
    QUrl archive;
    qint64 length = 0;
    QString signature;     // Ed25519 of the whole archive, in Base64
};

// The list of updates: RSS 2.0, where the enclosure of each item has the attributes "url", "length", "version" and
// "edSignature", and may have "shortVersion" and "channel".
namespace UpdateFeed {

using Newest = std::variant<std::optional<UpdateItem>, UpdateFailure>;

// The highest version among the items of this channel and those without one. An item that lacks something is passed
// over, unless all do.
[[nodiscard]] Newest newest(const QByteArray& feed, const QString& channel);

// Blocks: never on the main thread.
[[nodiscard]] Newest fetchNewest(const QUrl& address, const QString& channel);

}
