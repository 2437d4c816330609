#pragma once

#include <optional>

#include <QJsonArray>
#include <QJsonObject>
#include <QString>

using JSONValue = QJsonValue;

// 3 and 3.0 are both the integer 3; 3.5 and `true` are none.
std::optional<qint64> intValue(const JSONValue& value);

template <typename Values> QJsonArray jsonArray(const Values& values)
{
    QJsonArray array;
    for (const auto& value : values)
        array.append(value);
    return array;
}

// One line of the protocol, or an object inside it. An accessor gives none for a missing key and for another kind of value.
class ConnectMessage : public QJsonObject {
public:
    using QJsonObject::QJsonObject;
    ConnectMessage(QJsonObject object)
        : QJsonObject(std::move(object))
    {
    }

    std::optional<QString> string(QStringView key) const;
    std::optional<qint64> integer(QStringView key) const;
    std::optional<double> number(QStringView key) const;
    std::optional<bool> boolean(QStringView key) const;
    std::optional<ConnectMessage> object(QStringView key) const;
    std::optional<QJsonArray> array(QStringView key) const;

    // There, and not null.
    bool gives(QStringView key) const;

    std::optional<QString> messageType() const { return string(u"type"); }

    // What the answers to a request repeat: a value of any kind, null too.
    std::optional<JSONValue> id() const;

    // This message with one more member, if there is a value for it.
    template <typename Value> ConnectMessage with(QStringView key, const std::optional<Value>& value) const
    {
        ConnectMessage message = *this;
        if (value)
            message.insert(key, *value);
        return message;
    }
};

// What a message of the type "error" says.
struct ConnectError {
    QString code;
    QString message;     // English, for people
    std::optional<JSONValue> id {};     // of the request that it answers
    std::optional<QString> sessionId {};
    bool fatal = false;     // the connection is closed after it
    ConnectMessage extra {};

    static ConnectError invalidArgument(const QString& field, const QString& message);
    static ConnectError unauthorized(const QString& reason, const QString& message);
    static ConnectError revoked();

    ConnectMessage toMessage() const;
};
