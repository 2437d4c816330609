#pragma once

#include <optional>

#include "connect/sessions/ConnectSessionController.h"

// What a client may ask of its own live session: append, pause, resume, stop, seek and setRate.
namespace SessionCommands {

bool isCommand(const QString& type);

// Answers "ok" and then acts, so that the answer comes before the events. A command that is refused changes nothing.
[[nodiscard]] std::optional<ConnectError> carryOut(
    ConnectSessionController& session, const QString& type, const ConnectMessage& message);

}
