#pragma once

#include <functional>
#include <optional>
#include <variant>

#include "connect/protocol/ConnectMessage.h"

// A client's "read", checked.
struct ReadRequest {
    QString sessionId;
    QString text;
    bool more = false;     // further chunks follow
    std::optional<double> rate;     // within the limits
    qsizetype startOffset = 0;
    bool preempt = true;     // it may end what is being read
    std::optional<QString> voice;

    // The error lacks the ids of request and session. `isLive` knows the sessions of the same connection.
    [[nodiscard]] static std::variant<ReadRequest, ConnectError> parse(
        const ConnectMessage& message, const std::function<bool(const QString& sessionId)>& isLive);

    // These fields read the same in every command.
    [[nodiscard]] static std::variant<double, ConnectError> rateOf(const ConnectMessage& message);
    static ConnectError noSessionId();
    static ConnectError textIsNoString();
    static ConnectError moreIsNoBoolean();
};
