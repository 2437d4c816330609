#pragma once

#include <functional>
#include <optional>

#include <QString>

namespace ProviderRegistry {

struct EngineError {
    enum class Kind { Unreachable, Refused, Transport };

    Kind kind = Kind::Unreachable;
    QString text;     // what the engine or the connection said

    QString localizedDescription() const;
};

// Has the engine install the package that the language still needs for its Kokoro voices: minutes. `done` runs once, on
// the main thread, with the failure if there is one.
void installExtra(const QString& code, std::function<void(const std::optional<EngineError>&)> done);

}
