#pragma once

#include <functional>
#include <optional>

#include "connect/ConnectInterfaces.h"

// An application that was asked to connect, and not to read.
struct ConnectWake {
    enum class Start { Woken, NoWakeURL, NoHandler, HandlerMismatch };     // `onEnd` follows `Woken` only
    enum class End { Connected, Declined, NoAnswer };

    // The query item that names one of the application's instances.
    struct Instance {
        QString name;
        QString value;
    };

    QString requestId;
    Frontmost app;
    Nanoseconds openedAt = 0;
    std::function<void(End)> onEnd;
    std::optional<int> connId {};     // the connection that said hello with the request's id
    HotkeyEnvironment::Timer timer {};
};
