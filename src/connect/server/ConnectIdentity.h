#pragma once

#include <optional>
#include <set>

#include <QDateTime>
#include <QString>

#include "platform/system/Programs.h"

// What the system vouches for about a peer.
struct ConnectCodeInfo {
    std::optional<QString> teamId {};
    std::optional<QString> signingId {};
    std::optional<QString> bundlePath {};     // the file of its desktop entry: good for an icon, and no proof
    std::optional<QString> developerName {};

    bool verified() const;

    bool operator==(const ConnectCodeInfo&) const = default;
};

// Who a peer is taken to be. Grants, revocations and the limit on questions hang on `string`.
struct ConnectIdentity {
    QString string;     // "team:signing id", or "unverified:" and the id that the client claims
    bool verified = false;
    std::optional<QString> bundlePath {};
    std::optional<QString> developerName {};

    static constexpr const char* kUnverified = "unverified:";

    static ConnectIdentity make(const std::optional<ConnectCodeInfo>& code, const QString& clientId);

    // Never verified: whatever this system tells about a process, any other process of the user can take on.
    static std::optional<ConnectCodeInfo> resolveCode(int descriptor, std::optional<pid_t> peerPid);

    // The desktop entry of the outermost application around an executable.
    static std::optional<QString> enclosingApp(
        const QString& executable, const std::vector<platform::Program>& installed = platform::programs::all());

    // "X" of "Developer ID Application: X (team)".
    static std::optional<QString> developerNameFromCertificate(
        const QString& summary, const std::optional<QString>& teamId);

    bool operator==(const ConnectIdentity&) const = default;
};

// The user has just asked to connect an application: for a short while, a peer that proves to be it needs no question.
struct ConnectPreapproval {
    std::set<QString> clientIds;
    QString teamId;
    QString signingIdPrefix;
    QDateTime expires;

    bool admits(const QString& clientId, const std::optional<ConnectCodeInfo>& code, const QDateTime& at) const;

    bool operator==(const ConnectPreapproval&) const = default;
};
