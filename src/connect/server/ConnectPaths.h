#pragma once

#include <optional>

#include <QProcessEnvironment>
#include <QString>

#include "foundation/AppPaths.h"
#include "platform/system/LocalServer.h"
#include "platform/system/SocketAddress.h"

using ConnectPathError = platform::SystemError;

// The private folder in which clients find the server, and what it holds.
namespace ConnectPaths {

inline constexpr const char* kSocketFileName = "connect.sock";
inline constexpr const char* kDiscoveryFileName = "connect.json";
inline constexpr const char* kStateFileName = "state.json";
inline constexpr const char* kSimulateHotkeyFileName = "simulate-hotkey";
inline constexpr qsizetype kMaxSocketPathBytes = platform::SocketAddress::kLongestPath;

QString dir();
QString resolveDir(const QProcessEnvironment& environment, const QString& supportDir = kSupportDir);

// In the folder, or in the fallback folder when the path would be too long for a socket.
QString socketPath(const QString& dir);
QString fallbackSocketDir();
QString fallbackName(const QString& dir);

// Makes it if need be, and closes it to everybody else. A link and another user's folder are refused.
[[nodiscard]] std::optional<ConnectPathError> ensureDirectory(const QString& path);

// Replaces the file whole or not at all; only the user may read it. It does not wait for the disk.
[[nodiscard]] std::optional<ConnectPathError> writeAtomically(const QByteArray& content, const QString& path);

}
