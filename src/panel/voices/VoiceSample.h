#pragma once

#include <functional>

#include <QString>

#include "foundation/voices/VoiceModel.h"

// Lets the user hear a voice: it says one sentence about itself, in its own language. One sample plays at a time.
// Main thread only.
namespace VoiceSample {

QString text(const QString& code, const QString& name, const QString& gender = {});

// `done` says once whether the sample plays; one that is stopped while it loads does not. For one that plays `ended`
// follows, when it was heard or stopped.
void play(const VoiceOption& voice, const QString& code, std::function<void(bool playing)> done,
    std::function<void()> ended = {});
void stop();
bool isPlaying();

}
