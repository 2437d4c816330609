#pragma once

#include <functional>

#include <QString>

#include "foundation/VoiceModel.h"

// Lets the user hear a voice: it says one sentence about itself, in its own language. One sample plays at a time.
// Main thread only.
namespace VoiceSample {

QString text(const QString& code, const QString& name, const QString& gender = {});

// Says whether the sample plays, once, on the main thread. One that is stopped while it loads does not.
void play(const VoiceOption& voice, const QString& code, std::function<void(bool playing)> done);
void stop();
bool isPlaying();

}
