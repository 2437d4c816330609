#include "shell/EngineSetup.h"

#include <QFileInfo>

#include "engine/Supervisor.h"
#include "engine/TTSClient.h"
#include "engine/VoiceCatalog.h"
#include "foundation/AppPaths.h"
#include "platform/tasks/MainLoop.h"

namespace EngineSetup {

void installIfNeeded()
{
    const bool isComplete = TTSClient::isInstalled() && QFileInfo::exists(kSupportDir + "/.engine-ready");
    if (isComplete || kTestHome)
        return;
    platform::inBackground([] {
        Supervisor::shared().install();
        platform::onMain([] { VoiceCatalog::shared().refresh(); });
    });
}

}
