#pragma once

#include <optional>

#include <QString>

// The engine of a running IBus, for simulations. Blocks.
namespace platform::inputMethod {

std::optional<QString> current();

// False when there is no such engine.
bool select(const QString& engine);

}
