#pragma once

#include <functional>
#include <optional>

#include "engine/VoiceCatalog.h"
#include "platform/MainLoop.h"
#include "platform/SerialQueue.h"

inline constexpr double kForever = 1e6;

// Works in the background while the main loop turns, as the application does.
template <typename Result> Result await(const std::function<Result()>& work)
{
    std::optional<Result> result;
    platform::inBackground([&] {
        Result found = work();
        platform::onMainAndWait([&] { result = std::move(found); });
    });
    platform::turnUntil([&] { return result.has_value(); }, kForever);
    return std::move(*result);
}

// Returns once the voice catalogue is filled.
inline void awaitVoices()
{
    bool isFilled = false;
    VoiceCatalog::shared().refresh([&] { isFilled = true; });
    platform::turnUntil([&] { return isFilled; }, kForever);
}
