#pragma once

#include <array>

#include <QtGlobal>

// The constants of the protocol. Clients rely on them: docs/connect.md.
namespace ConnectLimits {

inline constexpr const char* kProtocolName = "quorvane-connect";
inline constexpr std::array<qint64, 1> kVersions { 1 };

inline constexpr qsizetype kMaxFrameBytes = 1'048'576;     // of one line, with its line feed
inline constexpr qsizetype kMaxTextBytes = 8'388'608;     // of one session, in UTF-8

inline constexpr double kMinRate = 0.25;
inline constexpr double kMaxRate = 4.0;

inline constexpr int kAnswerMs = 300;     // for a client to answer a "readRequest"
inline constexpr int kAcceptedMs = 1500;     // from that request to the read of a client that accepted it
inline constexpr int kWakeMs = 1500;     // for a woken application to connect
inline constexpr int kConsentTimeoutSeconds = 120;

inline constexpr std::array kServerCapabilities { "word-events", "sentence-events", "progress", "seek", "rate",
    "chunking", "voices", "hotkey-routing" };

constexpr bool speaksVersion(qint64 version)
{
    for (const qint64 own : kVersions)
        if (own == version)
            return true;
    return false;
}

}
