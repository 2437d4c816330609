/*
 * Downloads an RSS feed and picks from it the highest version open to one channel. fetchNewest
 * gets the bytes, and newest walks them once: each enclosure becomes an UpdateItem or is dropped,
 * and the best so far is kept. The result tells three things apart: an item, an empty optional
 * when nothing suits, and a failure. Nothing found is carried over to the next call.
 */
#include "windows/updates/UpdateFeed.h"

#include <QRegularExpression>
#include <QXmlStreamReader>

#include "platform/system/Download.h"
#include "windows/updates/UpdateIndicator.h"

namespace UpdateFeed {

namespace {

constexpr qint64 kLongestFeed = 2'000'000;
constexpr qint64 kLongestArchive = 500'000'000;

// The attribute of that name, whatever its namespace.
QString value(const QXmlStreamAttributes& attributes, QStringView name)
{
    for (const QXmlStreamAttribute& attribute : attributes)
        if (attribute.name() == name)
            return attribute.value().toString();
    return {};
}

std::optional<UpdateItem> item(const QXmlStreamAttributes& enclosure)
{
    // Nothing vouches for the feed, and these two are shown to the user.
    static const QRegularExpression number(R"(\A[0-9]{1,9}(\.[0-9]{1,9}){0,3}\z)");
    static const QRegularExpression name(R"(\A[-0-9A-Za-z. ]{1,20}\z)");
    // A missing or unreadable length becomes 0 here, which the check for a whole item then
    // refuses.
    UpdateItem item { value(enclosure, u"version"), value(enclosure, u"shortVersion"), QUrl(value(enclosure, u"url")),
        value(enclosure, u"length").toLongLong(), value(enclosure, u"edSignature") };
    // A bad or missing display name costs only the name: the version number is shown instead.
    if (!name.match(item.display).hasMatch())
        item.display = item.version;
    const bool isOnTheWeb = item.archive.scheme() == "https" || item.archive.scheme() == "http";
    const bool isWhole = number.match(item.version).hasMatch() && isOnTheWeb && item.length > 0
        && item.length <= kLongestArchive && !item.signature.isEmpty();
    return isWhole ? std::optional(item) : std::nullopt;
}

}

Newest newest(const QByteArray& feed, const QString& channel)
{
    QXmlStreamReader xml(feed);
    if (!xml.readNextStartElement() || xml.name() != u"rss")
        return UpdateFailure { UpdateFailure::Kind::Feed, "the feed is no RSS" };

    std::optional<UpdateItem> best;
    bool hasItems = false, hasWholeItems = false;
    while (!xml.atEnd()) {
        if (xml.readNext() != QXmlStreamReader::StartElement)
            continue;
        hasItems |= xml.name() == u"item";
        const std::optional<UpdateItem> found = xml.name() == u"enclosure" ? item(xml.attributes()) : std::nullopt;
        if (!found)
            continue;
        // Set before the channel is looked at, so a feed with whole items for other channels only
        // gives an empty result, not a failure.
        hasWholeItems = true;
        const QString itsChannel = value(xml.attributes(), u"channel");
        const bool counts = itsChannel.isEmpty() || itsChannel == channel;
        // Only a strictly newer version replaces the best, so of two equal ones the first in the
        // feed stays.
        if (counts && (!best || UpdateIndicator::isNewer(found->version, best->version)))
            best = found;
    }
    // Damage shows only once the reader gets to it, so even a good item found earlier is given up
    // here.
    if (xml.hasError())
        return UpdateFailure { UpdateFailure::Kind::Feed, "the feed is damaged: " + xml.errorString() };
    if (hasItems && !hasWholeItems)
        return UpdateFailure { UpdateFailure::Kind::Feed, "no item of the feed is whole" };
    return best;
}

Newest fetchNewest(const QUrl& address, const QString& channel)
{
    const auto feed = platform::download(address, kLongestFeed);
    if (const auto* failure = std::get_if<platform::DownloadFailure>(&feed))
        return UpdateFailure { UpdateFailure::Kind::Download, failure->reason };
    return newest(std::get<QByteArray>(feed), channel);
}

}
