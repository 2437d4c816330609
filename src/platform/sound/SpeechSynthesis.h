#pragma once

#include <functional>

#include <QString>

#include "platform/sound/Sound.h"
#include "platform/text/Unicode.h"

// Speech of the system's voices (SystemVoices.h) as samples instead of sound.
namespace platform::speech {

// One more of rate makes speech faster by `kSpeedPerRate` times the normal speed.
inline constexpr float kMinimumRate = 0.41F;
inline constexpr float kNormalRate = 0.5F;
inline constexpr float kMaximumRate = 0.75F;
inline constexpr float kSpeedPerRate = 5.85F;

// Called in the order of the sound on the thread that all speech shares, which waits for each call.
struct Listener {
    std::function<bool(Sound piece)> onSound;     // false ends the speech
    std::function<void(unicode::Span word)> onWord;     // begins exactly after the sound given so far
    std::function<void()> onFinish;     // always, and last
};

// Returns at once.
void speak(const QString& text, const QString& voice, float rate, Listener listener);

}
