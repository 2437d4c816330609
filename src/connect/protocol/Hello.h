#pragma once

#include <optional>
#include <set>
#include <variant>

#include "connect/protocol/ConnectMessage.h"

// A client's first message, checked and cut to size.
struct Hello {
    QString clientId;
    QString clientName;
    std::optional<QString> instance;     // which of the client's instances this is, such as one collection of notes
    bool instanceIgnored = false;     // it named one that cannot be kept
    std::set<QString> capabilities;
    std::optional<QString> token;
    bool quiet = false;     // never ask the user
    std::optional<QString> wakeRequestId;

    [[nodiscard]] static std::variant<Hello, ConnectError> parse(const ConnectMessage& message);

    static bool isValidClientId(const QString& id);
    static std::optional<QString> clientInstance(const JSONValue& value);

    // For the log: nothing of it is the client's free text.
    QString summary(const QString& identity) const;
};
