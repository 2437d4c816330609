#pragma once

#include <functional>
#include <optional>

#include "platform/MainLoop.h"
#include "platform/SerialQueue.h"

// Works in the background while the main loop turns, as the application does.
template <typename Result> Result await(const std::function<Result()>& work)
{
    constexpr double kForever = 1e6;
    std::optional<Result> result;
    platform::inBackground([&] {
        Result found = work();
        platform::onMainAndWait([&] { result = std::move(found); });
    });
    platform::turnUntil([&] { return result.has_value(); }, kForever);
    return std::move(*result);
}
