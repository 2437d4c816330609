/*
 * Checks a client's first message and reduces it to a Hello of bounded size. Hello::parse() tests
 * the protocol name, then the versions, then the client's own details, and returns the first error
 * it meets. Optional parts are more forgiving: a bad instance or capability is dropped and the
 * hello still succeeds. summary() then describes the result for the log.
 */
#include "connect/protocol/Hello.h"

#include <algorithm>

#include <QStringList>

#include "connect/protocol/ClientText.h"
#include "connect/protocol/ConnectLimits.h"
#include "platform/text/Unicode.h"

namespace {

constexpr qsizetype kLongestName = 64;
constexpr qsizetype kLongestInstance = 128;
constexpr size_t kMostCapabilities = 64;     // they are kept and logged before anybody has consented

// One common version is enough: [2, 1] passes, [2] does not. A missing or mistyped list counts as
// empty and so shares nothing.
bool sharesVersion(const ConnectMessage& message)
{
    const QJsonArray versions = message.array(u"versions").value_or(QJsonArray());
    return std::any_of(versions.begin(), versions.end(), [](const JSONValue& value) {
        const std::optional<qint64> version = intValue(value);
        return version && ConnectLimits::speaksVersion(*version);
    });
}

std::set<QString> capabilitiesOf(const ConnectMessage& message)
{
    std::set<QString> capabilities;
    // Other kinds of value are skipped. Duplicates take no room, since the set's size is what
    // counts; once it is full, further names are dropped without an error.
    for (const JSONValue value : message.array(u"capabilities").value_or(QJsonArray()))
        if (value.isString() && capabilities.size() < kMostCapabilities)
            capabilities.insert(value.toString());
    return capabilities;
}

// Besides line feeds this covers the other control characters, tabs among them, and U+2028 and
// U+2029.
bool breaksLines(QChar unit)
{
    const QChar::Category category = unit.category();
    return category == QChar::Other_Control || category == QChar::Separator_Line
        || category == QChar::Separator_Paragraph;
}

}

std::variant<Hello, ConnectError> Hello::parse(const ConnectMessage& message)
{
    if (message.string(u"protocol") != ConnectLimits::kProtocolName)
        return ConnectError { "protocolError", "Unknown protocol; expected quorvane-connect." };
    // The answer lists the versions spoken here, so that the client can see what would have
    // worked.
    if (!sharesVersion(message))
        return ConnectError { .code = "unsupportedVersion",
            .message = "No common protocol version.",
            .extra = { { "versions", jsonArray(ConnectLimits::kVersions) } } };

    // A missing "client" becomes an empty object and is reported as a bad client.id.
    const ConnectMessage client = message.object(u"client").value_or(ConnectMessage());
    const QString id = client.string(u"id").value_or(QString());
    const QString name = client.string(u"name").value_or(QString());
    if (!isValidClientId(id))
        return ConnectError::invalidArgument("client.id", "client.id must match [A-Za-z0-9._-]{1,128}.");
    if (name.isEmpty())
        return ConnectError::invalidArgument("client.name", "client.name is required.");
    // It only has to be a string; its value is not kept.
    if (!client.string(u"version"))
        return ConnectError::invalidArgument("client.version", "client.version is required.");

    // A missing key gives an undefined value, which yields no instance. Only a key that is there
    // but unusable, null included, sets instanceIgnored below.
    const std::optional<QString> instance = clientInstance(client.value(u"instance"));
    return Hello { .clientId = id,
        .clientName = firstCharacters(name, kLongestName),
        .instance = instance,
        .instanceIgnored = !instance && client.contains(u"instance"),
        .capabilities = capabilitiesOf(message),
        .token = message.string(u"token"),
        .quiet = message.boolean(u"quiet") == true,
        .wakeRequestId = message.string(u"wakeRequestId") };
}

bool Hello::isValidClientId(const QString& id)
{
    return isPlainToken(id, 128, u"._-");
}

// A value that is no string reads as empty and is refused. A name that is too long is refused
// rather than cut, because two long names could become the same one. The name is kept without its
// outer spaces.
std::optional<QString> Hello::clientInstance(const JSONValue& value)
{
    const QString name = value.toString().trimmed();
    const bool isKept =
        !name.isEmpty() && firstCharacters(name, kLongestInstance) == name && std::ranges::none_of(name, breaksLines);
    return isKept ? std::optional(name) : std::nullopt;
}

QString Hello::summary(const QString& identity) const
{
    QStringList named;
    for (const QString& capability : capabilities)
        named += safeToken(capability);
    // This form of arg() fills all places in one pass, so a "%1" inside a value is not replaced in
    // turn.
    QString line = QString("hello client=%1 identity=%2 token=%3 caps=%4")
                       .arg(clientId, identity, token ? "present" : "absent", named.join(','));
    if (quiet)
        line += " quiet";
    // Only the length is logged, as the name is free text; the token above shows only as present
    // or absent.
    if (instance)
        line += " instance=len" + QString::number(platform::unicode::characterCount(*instance));
    if (instanceIgnored)
        line += " instance=ignored";
    return line;
}
