#pragma once

#include <optional>

#include <QString>

#include <sys/types.h>

// The application in front when the read shortcut was pressed.
struct Frontmost {
    std::optional<pid_t> pid {};
    std::optional<QString> bundleId {};     // of its desktop entry; without one, its window's class
    std::optional<QString> bundleURL {};     // the entry's file
    bool isSelf = false;

    // None when no other program's window is in front. Main thread only.
    static std::optional<Frontmost> current();

    // As if that process were in front.
    static Frontmost synthetic(pid_t pid);

    bool operator==(const Frontmost&) const = default;
};
