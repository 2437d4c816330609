#pragma once

#include <chrono>
#include <cstdint>
#include <optional>

#include <QDateTime>
#include <QString>

#include "connect/protocol/ConnectLimits.h"
#include "connect/server/ConnectIdentity.h"

// The values that the parts of Connect pass to each other.

// One question to the user: may this client read aloud?
struct ConsentRequest {
    QString requestId;
    QString appName;     // as the client calls itself: untrusted
    QString clientId;
    ConnectIdentity identity;
    int timeoutSeconds = ConnectLimits::kConsentTimeoutSeconds;
};

struct ConnectSettings {
    bool enabled = true;     // other applications may connect at all
    bool routeHotkey = true;     // the read shortcut is offered to the application in front first
    QString prefer = "selection";     // what the shortcut asks it for; or "document"
    bool showControls = true;     // the pill

    bool operator==(const ConnectSettings&) const = default;
};

// A consent that the user gave.
struct GrantRecord {
    QString id;     // the hash of the client's token
    QString clientId;
    QString identity;
    QString name;     // at its latest accepted hello
    QDateTime createdAt;
    QDateTime lastUsedAt;

    bool operator==(const GrantRecord&) const = default;
};

enum class SessionPhase { Loading, Playing, Paused, Ended };

// As "state" events name it.
inline QString rawValue(SessionPhase phase)
{
    constexpr const char* names[] = { "loading", "playing", "paused", "ended" };
    return names[int(phase)];
}

using Nanoseconds = std::uint64_t;
inline constexpr Nanoseconds kNanosecondsPerSecond = 1'000'000'000;

inline Nanoseconds uptime()
{
    return Nanoseconds(std::chrono::nanoseconds(std::chrono::steady_clock::now().time_since_epoch()).count());
}
