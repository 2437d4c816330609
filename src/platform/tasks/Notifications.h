#pragma once

#include <functional>
#include <memory>
#include <vector>

#include <QString>

namespace platform {

// Ends its observation when destroyed.
using Observation = std::shared_ptr<void>;
using Observations = std::vector<Observation>;

// Observers are called at once, in the order they were added, on the thread that posts. One that names a sender hears
// only that sender.
void post(const QString& name, const void* sender = nullptr);
[[nodiscard]] Observation observe(const QString& name, std::function<void()> observer, const void* sender = nullptr);

}
