#pragma once

#include <cstdint>
#include <optional>

#include <QString>

namespace platform {

// What the program runs on. What cannot be found out is empty.
struct Computer {
    QString system;     // "Debian GNU/Linux 12 (bookworm)"
    QString kernel;     // "6.1.0-18-amd64"
    QString model;
    QString processor;
    QString architecture;
    uint64_t memoryBytes = 0;
    std::optional<int64_t> freeDiskBytes;     // where the user's data lie

    static Computer find();
};

}
