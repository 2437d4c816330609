#include "cli/Modes.h"

#include "foundation/AppPaths.h"
#include "selfcheck/UnitTests.h"

namespace Modes {

namespace {

enum class Given {
    Anywhere,
    WithValue,      // counts only with an argument after it
};
enum class Builds { All, Development };

struct Mode {
    const char* flag;
    Given given;
    Builds builds;
    Run run;
};

// The first one given wins, whatever their order on the command line.
constexpr Mode kModes[] = {
    { "--clean", Given::Anywhere, Builds::All, clean },
    { "--route-test", Given::Anywhere, Builds::All, routeTest },
    { "--voice-picker-png", Given::WithValue, Builds::All, voicePickerPng },
    { "--home-png", Given::WithValue, Builds::Development, homePng },
    { "--voice-menu", Given::Anywhere, Builds::All, voiceMenu },
    { "--apple-only-voices", Given::Anywhere, Builds::All, appleOnlyVoices },
    { "--languages", Given::Anywhere, Builds::All, languages },
    { "--upgrade-routes", Given::Anywhere, Builds::All, upgradeRoutes },
    { "--install-extra", Given::WithValue, Builds::All, installExtra },
    { "--catalog-refresh-test", Given::Anywhere, Builds::All, catalogRefreshTest },
    { "--sync-settings", Given::Anywhere, Builds::All, syncSettings },
    { "--unit-test", Given::Anywhere, Builds::All, unitTest },
};

bool isGiven(const Mode& mode, const Arguments& arguments)
{
    if (kIsReleaseVariant && mode.builds == Builds::Development)
        return false;
    return mode.given == Given::WithValue ? arguments.value(mode.flag).has_value() : arguments.has(mode.flag);
}

}

Run find(const Arguments& arguments)
{
    for (const Mode& mode : kModes) {
        if (isGiven(mode, arguments))
            return mode.run;
    }
    return nullptr;
}

int unitTest(const Arguments&)
{
    return UnitTests::run();
}

}
