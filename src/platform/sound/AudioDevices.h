#pragma once

#include "platform/sound/AudioOutput.h"

namespace platform {

// False without a sound server that answers. One that hangs is waited for once, not at every call. Any thread.
bool connectToPulse();

// None when there is no sound server; `fill` is then still whole.
std::unique_ptr<AudioOutput> openPulseOutput(int sampleRate, AudioOutput::Fill& fill);

std::unique_ptr<AudioOutput> openNullOutput(int sampleRate, AudioOutput::Fill fill);

}
