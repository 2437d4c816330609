#include "platform/sound/AudioDevices.h"

#include <algorithm>

#include "platform/sound/PulseServer.h"
#include "platform/tasks/MainLoop.h"

namespace platform {

namespace {

// How long a sound waits at its place for a server that restarts, so that no word is lost.
double secondsToWaitForServer()
{
    constexpr double kUsualRestart = 3;
    const PulseServer::Lock lock;
    return std::max(0.0, kUsualRestart - PulseServer::shared().secondsSinceLoss().value_or(kUsualRestart));
}

}

void AudioOutput::prepare()
{
    PulseServer::shared().connect();
}

std::unique_ptr<AudioOutput> AudioOutput::open(int sampleRate, Fill fill)
{
    expectMainThread();
    if (auto output = openPulseOutput(sampleRate, fill))
        return output;
    return openNullOutput(sampleRate, std::move(fill), secondsToWaitForServer());
}

}
