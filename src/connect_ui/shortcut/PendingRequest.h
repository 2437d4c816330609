#pragma once

#include <deque>
#include <functional>
#include <optional>

#include "connect/ConnectInterfaces.h"

// A press of the read shortcut that has no outcome yet.
struct PendingRequest {
    struct Outcome {
        enum class Kind { Routed, FellBack, Toggled };

        Kind kind;
        QString detail {};     // the session, or the reason

        static Outcome routed(const QString& sessionId) { return { Kind::Routed, sessionId }; }
        static Outcome fellBack(const QString& reason) { return { Kind::FellBack, reason }; }
        static Outcome toggled() { return { Kind::Toggled }; }

        bool operator==(const Outcome&) const = default;
    };

    enum class Stage {
        Waking,     // its application was sent a URL, and has no client that is admitted yet
        Asking,     // a client was sent a "readRequest"
        Accepted,     // it has promised a read
        Claimed,     // the read has come and is being started
    };

    int number = 0;
    std::optional<Frontmost> frontmost;
    QString prefer;
    Nanoseconds startedAt = 0;
    std::function<void()> fallback;

    Stage stage = Stage::Asking;
    QString requestId {};
    std::optional<int> connectionId {};     // that was asked; while waking, that said hello with the request's id
    Nanoseconds sentAt = 0;     // when the request went out; while waking, the URL
    std::deque<int> candidates {};     // the connections still to be asked
    bool viaWake = false;
    HotkeyEnvironment::Timer timer {};
};
