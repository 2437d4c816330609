#pragma once

#include <memory>
#include <optional>
#include <variant>
#include <vector>

#include <QString>

#include "foundation/TimedText.h"

// On-device speech recognition. Making it loads nothing. Every operation blocks until the engine's own thread has done
// it; `isWarm` answers at once.
class WhisperEngine {
public:
    struct Failure {
        enum class Kind { ModelMissing, LoadFailed, DecodeFailed, TooShort };

        Kind kind = Kind::DecodeFailed;
        QString path;       // of the model, when that is what failed

        QString localizedDescription() const;
        QString caseName() const;
    };

    WhisperEngine();
    ~WhisperEngine();

    bool isWarm() const;
    std::optional<Failure> warm();      // none: the model is loaded
    void unload();

    // The words of a sound file in spoken order. `language` has two letters.
    std::variant<std::vector<TimedText>, Failure> align(const QString& file, const QString& language);

private:
    class Model;
    std::unique_ptr<Model> m_model;
};
