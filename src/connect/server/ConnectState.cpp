/*
 * Converts the server's saved state to JSON and back. Reading is strict about the settings, where
 * one value of the wrong type refuses the whole file, but lenient about the lists, where only the
 * incomplete record is dropped. Each kind of record has its own reader, which collects the fields
 * through `Required` and asks at the end whether all were there. The key names in `toJson` and in
 * the readers have to stay the same, or saved data is lost on the next load.
 */
#include "connect/server/ConnectState.h"

#include <QJsonDocument>

#include "connect/protocol/ConnectMessage.h"

namespace {

QString written(const QDateTime& date)
{
    // This format has whole seconds only, so a date read back can be up to a second earlier than
    // the one saved.
    return date.toUTC().toString(Qt::ISODate);
}

// Reads the members that a record must have, and remembers whether one was missing.
class Required {
public:
    // Anything but an object becomes an empty one, so each field is then missing and the record
    // counts as incomplete.
    explicit Required(const JSONValue& record)
        : m_record(record.toObject())
    {
    }

    QString text(QStringView key)
    {
        const std::optional<QString> value = m_record.string(key);
        // Once false, it stays false. The empty text returned for a missing value lets the caller
        // build the whole record first and check just once.
        m_isComplete = m_isComplete && value;
        return value.value_or(QString());
    }

    QDateTime date(QStringView key)
    {
        // A missing date is noted by `text`, one that cannot be parsed by the line below.
        const QDateTime value = QDateTime::fromString(text(key), Qt::ISODate);
        m_isComplete = m_isComplete && value.isValid();
        return value;
    }

    bool isComplete() const { return m_isComplete; }

private:
    const ConnectMessage m_record;
    bool m_isComplete = true;
};

std::optional<ConnectSettings> settingsOf(const ConnectMessage& file)
{
    // A key that is absent is fine and gets its default below; one that is present with another
    // type makes the file unusable.
    for (const QStringView key : { u"enabled", u"routeHotkey", u"showControls" })
        if (file.gives(key) && !file.boolean(key))
            return std::nullopt;
    if (file.gives(u"prefer") && !file.string(u"prefer"))
        return std::nullopt;
    // The defaults come from the struct itself, so they are kept in one place.
    const ConnectSettings usual;
    return ConnectSettings { file.boolean(u"enabled").value_or(usual.enabled),
        file.boolean(u"routeHotkey").value_or(usual.routeHotkey), file.string(u"prefer").value_or(usual.prefer),
        file.boolean(u"showControls").value_or(usual.showControls) };
}

std::vector<GrantRecord> grantsOf(const QJsonArray& list)
{
    std::vector<GrantRecord> grants;
    for (const JSONValue value : list) {
        Required record(value);
        // The values are matched by position, so their order has to follow the fields of
        // `GrantRecord`. Most are texts, and the compiler would not notice two of them swapped.
        const GrantRecord grant { record.text(u"id"), record.text(u"clientId"), record.text(u"identity"),
            record.text(u"name"), record.date(u"createdAt"), record.date(u"lastUsedAt") };
        if (record.isComplete())
            grants.push_back(grant);
    }
    return grants;
}

std::vector<ConnectState::Revocation> revocationsOf(const QJsonArray& list)
{
    std::vector<ConnectState::Revocation> revocations;
    for (const JSONValue value : list) {
        Required record(value);
        // The client id is read without `Required`, because a revocation may lack one and must
        // still be kept.
        const ConnectState::Revocation revocation { record.text(u"id"), record.text(u"identity"),
            record.date(u"revokedAt"), ConnectMessage(value.toObject()).string(u"clientId") };
        if (record.isComplete())
            revocations.push_back(revocation);
    }
    return revocations;
}

std::map<QString, ConnectState::InstanceRecord> instancesOf(const QJsonObject& byClient)
{
    std::map<QString, ConnectState::InstanceRecord> instances;
    for (const QString& clientId : byClient.keys()) {
        // The client id is the key and not part of the record, so there is at most one instance
        // for each client.
        Required record(byClient[clientId]);
        const ConnectState::InstanceRecord instance { record.text(u"instance"), record.date(u"seenAt") };
        if (record.isComplete())
            instances[clientId] = instance;
    }
    return instances;
}

}

std::optional<ConnectState> ConnectState::fromJson(const QByteArray& text)
{
    const QJsonDocument document = QJsonDocument::fromJson(text);
    const ConnectMessage file = document.object();
    const std::optional<ConnectSettings> settings = settingsOf(file);
    // The test for an object is needed besides the settings: broken text gives an empty object,
    // which would otherwise pass as a file with nothing but defaults.
    if (!document.isObject() || !settings)
        return std::nullopt;
    // A list that is missing or of the wrong type is read as empty, and does not refuse the file.
    return ConnectState { *settings, grantsOf(file["grants"].toArray()), revocationsOf(file["revoked"].toArray()),
        instancesOf(file["lastInstances"].toObject()) };
}

QByteArray ConnectState::toJson() const
{
    QJsonArray grantList;
    for (const GrantRecord& grant : grants)
        grantList.append(QJsonObject { { "id", grant.id }, { "clientId", grant.clientId },
            { "identity", grant.identity }, { "name", grant.name }, { "createdAt", written(grant.createdAt) },
            { "lastUsedAt", written(grant.lastUsedAt) } });
    QJsonArray revocationList;
    // These names are bound by position, so a new or moved field in `Revocation` has to be
    // followed here and in `revocationsOf`.
    for (const auto& [id, identity, revokedAt, clientId] : revoked) {
        const ConnectMessage record { { "id", id }, { "identity", identity }, { "revokedAt", written(revokedAt) } };
        revocationList.append(record.with(u"clientId", clientId));
    }
    QJsonObject instances;
    // Stored under the client id, the way `instancesOf` expects it.
    for (const auto& [clientId, last] : lastInstances)
        instances[clientId] = QJsonObject { { "instance", last.instance }, { "seenAt", written(last.seenAt) } };

    const QJsonObject file { { "enabled", settings.enabled }, { "routeHotkey", settings.routeHotkey },
        { "prefer", settings.prefer }, { "showControls", settings.showControls }, { "grants", grantList },
        { "revoked", revocationList }, { "lastInstances", instances } };
    return QJsonDocument(file).toJson();
}
