#pragma once

#include "platform/AudioOutput.h"

namespace platform {

// None when there is no sound server; `fill` is then still whole.
std::unique_ptr<AudioOutput> openPulseOutput(int sampleRate, AudioOutput::Fill& fill);

std::unique_ptr<AudioOutput> openNullOutput(int sampleRate, AudioOutput::Fill fill);

}
