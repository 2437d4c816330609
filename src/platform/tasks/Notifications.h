#pragma once

#include <functional>
#include <memory>

#include <QString>

namespace platform {

// Ends its observation when destroyed.
using Observation = std::shared_ptr<void>;

// Observers are called at once, in the order they were added, on the thread that posts. One that names a sender hears
// only that sender.
void post(const QString& name, const void* sender = nullptr);
[[nodiscard]] Observation observe(const QString& name, std::function<void()> observer, const void* sender = nullptr);

}
