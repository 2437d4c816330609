#pragma once

#include <map>
#include <optional>
#include <vector>

#include "connect/ConnectModel.h"

// All that Connect remembers, as "state.json" holds it.
struct ConnectState {
    struct Revocation {
        QString id;     // of the grant
        QString identity;
        QDateTime revokedAt;
        std::optional<QString> clientId;
    };
    struct InstanceRecord {
        QString instance;
        QDateTime seenAt;
    };

    ConnectSettings settings;
    std::vector<GrantRecord> grants;     // the oldest first
    std::vector<Revocation> revoked;
    std::map<QString, InstanceRecord> lastInstances;     // by client id

    // What is missing takes its default and a damaged record is left out; none for a setting of the wrong kind.
    static std::optional<ConnectState> fromJson(const QByteArray& text);
    QByteArray toJson() const;
};
