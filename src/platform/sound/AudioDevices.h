#pragma once

#include "platform/sound/AudioOutput.h"

namespace platform {

// None when there is no sound server, or it has just played nothing; `fill` is then still whole.
std::unique_ptr<AudioOutput> openPulseOutput(int sampleRate, AudioOutput::Fill& fill);

// Its time stands still for the first `delay` seconds. It is lost as soon as a sound server answers.
std::unique_ptr<AudioOutput> openNullOutput(int sampleRate, AudioOutput::Fill fill, double delay);

}
