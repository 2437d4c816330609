/*
 * Readies the speech engine when the program starts: one function installs it and loads its voices
 * in the background, the other ends a process left by another version.
 */
#include "shell/services/EngineSetup.h"

#include "engine/Supervisor.h"
#include "engine/TTSClient.h"
#include "engine/VoiceCatalog.h"
#include "foundation/AppPaths.h"
#include "foundation/Log.h"
#include "platform/system/Bundle.h"
#include "platform/system/Processes.h"
#include "platform/tasks/MainLoop.h"
#include "shell/state/LiveSettings.h"

namespace EngineSetup {

void installIfNeeded(const LiveSettings& settings)
{
    Supervisor& supervisor = Supervisor::shared();
    // With the voices there, work remains until the natural ones are adopted. Without them, it is
    // skipped only in a test home.
    if (supervisor.voices().isThere() ? settings->naturalVoicesAdopted : kTestHome.has_value())
        return;
    platform::inBackground([&supervisor] {
        if (!supervisor.voices().isThere())
            supervisor.install();
        if (supervisor.voices().isThere())
            supervisor.prepareReading();
        // Back on the main thread, and also after an installation that brought no voices.
        platform::onMain([] { VoiceCatalog::shared().refresh(); });
    });
}

void endOutdatedEngine(LiveSettings& settings)
{
    const QString version = platform::bundle::version();
    if (settings->lastRunVersion == version)
        return;
    if (const std::optional<pid_t> engine = TTSClient::enginePid()) {
        Log::write("engine: ending the one that another version started");
        platform::terminateProcess(*engine);
    }
    // Stored even if no engine was running, so the check happens once per version.
    settings.set(&Prefs::lastRunVersion, version);
}

}
