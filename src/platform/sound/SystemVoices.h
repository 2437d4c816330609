#pragma once

#include <functional>
#include <vector>

#include <QString>

namespace platform {

// One speech voice that the system has installed.
struct SystemVoice {
    enum class Gender { Unspecified, Male, Female };

    QString identifier;     // "espeak.en-us", "espeak.ko+f2"
    QString name;
    QString language;     // always with a region: "en-US"
    int quality = 1;     // 1 default, 2 enhanced, 3 premium
    Gender gender = Gender::Unspecified;
    bool novelty = false;

    bool operator==(const SystemVoice&) const = default;
};

// The installed voices in a fixed order. Any thread.
std::vector<SystemVoice> systemVoices();

// Told on any thread why the voices could not be listed or a text was not spoken. Set once, at the start.
inline std::function<void(const QString& reason)> onVoiceTrouble;

}
