#include "platform/sound/AudioDevices.h"

namespace platform {

void AudioOutput::prepare()
{
    connectToPulse();
}

std::unique_ptr<AudioOutput> AudioOutput::open(int sampleRate, Fill fill)
{
    if (auto output = openPulseOutput(sampleRate, fill))
        return output;
    return openNullOutput(sampleRate, std::move(fill));
}

}
