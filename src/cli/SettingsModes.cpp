#include <cstdio>

#include "cli/Modes.h"
#include "foundation/AppPaths.h"
#include "foundation/Log.h"
#include "foundation/PrefsStore.h"
#include "recognition/WhisperModel.h"

namespace Modes {

int paths(const Arguments&)
{
    const std::pair<const char*, QString> entries[] = {
        { "variant:", kIsReleaseVariant ? "release" : "dev" },
        { "bundle id:", kBundleID },
        { "config dir:", PrefsStore::dir() },
        { "config file:", PrefsStore::path() },
        { "support dir:", kSupportDir },
        { "socket:", kSocketPath },
        { "venv python:", kVenvPython },
        { "whisper model:", WhisperModel::path() },
        { "log:", Log::url() },
        { "engine agent:", kEngineAgentLabel },
        { "agent plist:", kEngineAgentPlist },
        { "engine http:", kEngineHTTP },
    };
    for (const auto& [label, value] : entries)
        std::printf("%-15s%s\n", label, qUtf8Printable(value));
    return 0;
}

}
