/*
 * Installs the speech engine in the background where it is missing, and ends one that another
 * version left running.
 */
#include "shell/EngineSetup.h"

#include "engine/Supervisor.h"
#include "engine/TTSClient.h"
#include "engine/VoiceCatalog.h"
#include "foundation/AppPaths.h"
#include "foundation/Log.h"
#include "platform/system/Bundle.h"
#include "platform/system/Processes.h"
#include "platform/tasks/MainLoop.h"
#include "shell/LiveSettings.h"

namespace EngineSetup {

bool isComplete()
{
    return TTSClient::isInstalled() && TTSClient::isSetupComplete();
}

void installIfNeeded(const LiveSettings& settings)
{
    // A complete engine still goes on until its voices are adopted. An incomplete one stops here
    // if kTestHome is set.
    if (isComplete() ? settings->naturalVoicesAdopted : kTestHome.has_value())
        return;
    platform::inBackground([] {
        if (!isComplete())
            Supervisor::shared().install();
        // Asked again, because the installation may have failed.
        if (isComplete())
            Supervisor::shared().prepareReading();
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
    // Stored last, so the next start of this version returns early.
    settings.set(&Prefs::lastRunVersion, version);
}

}
