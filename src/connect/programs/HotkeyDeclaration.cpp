/*
 * Reads what a desktop entry declares about the read shortcut and builds the URLs that wake the
 * application. URLs are put together as plain text, so request ids and added query items are
 * checked against a narrow alphabet or percent-encoded first.
 */
#include "connect/programs/HotkeyDeclaration.h"

#include <algorithm>
#include <map>

#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <QUrl>

#include "connect/protocol/ClientText.h"
#include "connect/protocol/ConnectLimits.h"
#include "platform/system/Programs.h"
#include "platform/tasks/MainLoop.h"

namespace {

constexpr qsizetype kLongestRequestId = 64;

// "2;1;"
std::optional<std::vector<qint64>> integers(const QString& list)
{
    std::vector<qint64> values;
    // The last semicolon of "2;1;" adds no piece. One bad piece, as in "2;x", drops the whole
    // list, while an empty text gives an empty list, which `usable` later turns down because no
    // version fits.
    for (const QString& piece : list.split(';', Qt::SkipEmptyParts)) {
        bool isInteger = false;
        values.push_back(piece.toLongLong(&isInteger));
        if (!isInteger)
            return std::nullopt;
    }
    return values;
}

QString escaped(const QString& value)
{
    // The text is encoded as UTF-8, so "a b&c" becomes "a%20b%26c" and can't start another query
    // item.
    return QString::fromLatin1(QUrl::toPercentEncoding(value));
}

}

std::optional<HotkeyDeclaration> HotkeyDeclaration::parse(const QByteArray& desktopEntry)
{
    const auto keys = platform::programs::group(desktopEntry, kGroup);
    const auto value = [&](const char* key) {
        return keys && keys->contains(key) ? std::optional(keys->at(key)) : std::nullopt;
    };
    const auto versions = value("Versions") ? integers(*value("Versions")) : std::nullopt;
    // A missing target means false, but "True" or "yes" voids the whole declaration. A missing
    // scheme is let through here and left to `usable`.
    const QString target = value("HotkeyTarget").value_or("false");
    if (!versions || (target != "true" && target != "false"))
        return std::nullopt;
    return HotkeyDeclaration { *versions, target == "true", value("WakeURLScheme") };
}

std::optional<HotkeyDeclaration> HotkeyDeclaration::load(const QString& bundleURL)
{
    struct Loaded {
        QDateTime modified;
        std::optional<HotkeyDeclaration> declaration;
    };
    static std::map<QString, Loaded> cache;
    platform::expectMainThread();

    const QDateTime modified = QFileInfo(bundleURL).lastModified();
    const auto [entry, isNew] = cache.try_emplace(QDir::cleanPath(bundleURL));
    if (isNew || entry->second.modified != modified) {
        QFile file(bundleURL);
        // A file that can't be opened is remembered as having no declaration, until its date
        // changes.
        entry->second = { modified, file.open(QIODevice::ReadOnly) ? parse(file.readAll()) : std::nullopt };
    }
    return entry->second.declaration;
}

bool HotkeyDeclaration::usable() const
{
    return hotkeyTarget && std::ranges::any_of(versions, ConnectLimits::speaksVersion) && wakeURLScheme
        && isValidScheme(*wakeURLScheme);
}

bool HotkeyDeclaration::isValidScheme(const QString& scheme)
{
    // The token check must come first: it refuses empty text, for which `front` has no character
    // to return. Passing the scheme's own size sets no limit on length. "my-app" passes; "MyApp"
    // and "1app" don't.
    return isPlainToken(scheme, scheme.size(), u"+-.") && scheme.front().isLetter() && scheme.isLower();
}

bool HotkeyDeclaration::isValidRequestId(const QString& id)
{
    return isPlainToken(id, kLongestRequestId, u"-.:_");
}

std::optional<QString> HotkeyDeclaration::wakeURL(const QString& scheme, const QString& requestId, int version)
{
    // The limit counts the id before encoding, so the URL may hold more. An id such as "a/b" is
    // encoded here, whereas the template version refuses it.
    if (!isValidScheme(scheme) || requestId.isEmpty() || requestId.size() > kLongestRequestId)
        return std::nullopt;
    const QString id = isValidRequestId(requestId) ? requestId : escaped(requestId);
    return scheme + "://quorvane-connect/read?requestId=" + id + "&v=" + QString::number(version);
}

std::optional<QString> HotkeyDeclaration::wakeURLFromTemplate(const QString& urlTemplate, const QString& requestId)
{
    if (!isValidRequestId(requestId) || !urlTemplate.contains("{id}"))
        return std::nullopt;
    const QString url = QString(urlTemplate).replace("{id}", requestId);
    // Without the colon test, a bare word such as "notes" would parse as a relative URL, and the
    // whole word would then pass as its scheme.
    const bool isUrl = url.contains(':') && QUrl(url, QUrl::StrictMode).isValid();
    return isUrl && isValidScheme(url.section(':', 0, 0)) ? std::optional(url) : std::nullopt;
}

std::optional<QString> HotkeyDeclaration::addressing(const QString& url, const QString& name, const QString& value)
{
    // After a "#" the new item would become part of the fragment instead of the query.
    if (!isPlainToken(name, 32, u"-_") || url.contains('#'))
        return std::nullopt;
    // A URL ending in "?v=1" gains "&vault=My%20Notes"; one without a query gets "?" instead.
    return url + (url.contains('?') ? '&' : '?') + name + '=' + escaped(value);
}
