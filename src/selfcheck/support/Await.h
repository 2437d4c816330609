#pragma once

#include <optional>
#include <type_traits>

#include "engine/VoiceCatalog.h"
#include "platform/tasks/MainLoop.h"
#include "platform/tasks/SerialQueue.h"

inline constexpr double kForever = 1e6;

// Works in the background while the main loop turns, as the application does.
template <typename Work> auto await(const Work& work)
{
    std::optional<std::invoke_result_t<Work>> result;
    platform::inBackground([&] {
        auto found = work();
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
