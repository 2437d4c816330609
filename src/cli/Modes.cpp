/*
 * Chooses the function that runs for a command line. The search goes through one fixed table from
 * top to bottom and returns the function of the first entry whose flag counts as given, or null
 * when there is none. Whether it counts depends on the build and, for some entries, on an argument
 * after the flag. The functions rely on that second condition, so table and functions must be
 * changed together.
 */
#include "cli/Modes.h"

#include "foundation/AppPaths.h"

namespace Modes {

namespace {

// Decides whether the flag alone is enough. Where a value is needed, any following argument will
// do, even one that begins with "--"; with "--halo-png" as the last argument the entry is passed
// over.
enum class Given {
    Anywhere,
    WithValue,     // counts only with an argument after it
};
// Entries marked Development are passed over in a release build; the others count in both.
enum class Builds { All, Development };

// One row of the table. The flag includes its dashes and is compared with whole arguments, so
// "--dictate-file" does not set off "--dictate".
struct Mode {
    const char* flag;
    Given given;
    Builds builds;
    Run run;
};

// The first one given wins, whatever their order on the command line.
constexpr Mode kModes[] = {
    { "--ax-dump", Given::Anywhere, Builds::All, axDump },
    { "--ax-probe", Given::Anywhere, Builds::All, axProbe },
    { "--clean", Given::Anywhere, Builds::All, clean },
    { "--align", Given::Anywhere, Builds::All, align },
    { "--read-test", Given::Anywhere, Builds::All, readTest },
    { "--stitch-test", Given::Anywhere, Builds::All, stitchTest },
    { "--applevoice-test", Given::Anywhere, Builds::All, appleVoiceTest },
    { "--route-test", Given::Anywhere, Builds::All, routeTest },
    { "--prefs-check", Given::Anywhere, Builds::All, prefsCheck },
    { "--terms-check", Given::Anywhere, Builds::All, termsCheck },
    { "--voice-picker-png", Given::WithValue, Builds::All, voicePickerPng },
    { "--welcome-png", Given::WithValue, Builds::All, welcomePng },
    { "--menubar-png", Given::WithValue, Builds::Development, menubarPng },
    { "--halo-png", Given::WithValue, Builds::Development, haloPng },
    { "--connect-pill-png", Given::WithValue, Builds::Development, connectPillPng },
    { "--connect-consent-png", Given::WithValue, Builds::Development, connectConsentPng },
    { "--settings-png", Given::WithValue, Builds::All, settingsPng },
    { "--upgrade-alert-png", Given::WithValue, Builds::Development, upgradeAlertPng },
    { "--home-png", Given::WithValue, Builds::Development, homePng },
    { "--reader-png", Given::WithValue, Builds::Development, readerPng },
    { "--reader-bar-png", Given::WithValue, Builds::Development, readerBarPng },
    { "--voice-menu", Given::Anywhere, Builds::All, voiceMenu },
    { "--apple-only-voices", Given::Anywhere, Builds::All, appleOnlyVoices },
    { "--languages", Given::Anywhere, Builds::All, languages },
    { "--upgrade-routes", Given::Anywhere, Builds::All, upgradeRoutes },
    { "--transcribe", Given::Anywhere, Builds::All, transcribe },
    { "--context-report", Given::Anywhere, Builds::Development, contextReport },
    { "--context-probe", Given::WithValue, Builds::Development, contextProbe },
    { "--install-extra", Given::WithValue, Builds::All, installExtra },
    { "--catalog-refresh-test", Given::Anywhere, Builds::All, catalogRefreshTest },
    { "--compare-heard", Given::Anywhere, Builds::All, compareHeard },
    { "--dictate-file", Given::Anywhere, Builds::All, dictateFile },
    { "--detect-language", Given::Anywhere, Builds::All, detectLanguage },
    { "--halo-demo", Given::Anywhere, Builds::All, haloDemo },
    { "--paths", Given::Anywhere, Builds::All, paths },
    { "--version", Given::Anywhere, Builds::All, version },
    { "--issue-report", Given::Anywhere, Builds::All, issueReport },
    { "--sync-settings", Given::Anywhere, Builds::All, syncSettings },
    { "--gesture-test", Given::Anywhere, Builds::All, gestureTest },
    { "--unit-test", Given::Anywhere, Builds::All, unitTest },
    { "--gesture-sim", Given::Anywhere, Builds::All, gestureSim },
    { "--mic-restart-test", Given::Anywhere, Builds::All, micRestartTest },
    { "--live-plan-test", Given::Anywhere, Builds::All, livePlanTest },
    { "--live-sim", Given::Anywhere, Builds::All, liveSim },
    { "--plain-editor", Given::Anywhere, Builds::All, plainEditor },
    { "--tap-stall-test", Given::Anywhere, Builds::All, tapStallTest },
    { "--dictate", Given::Anywhere, Builds::All, dictate },
};

bool isGiven(const Mode& mode, const Arguments& arguments)
{
    // Such a flag is treated as if it were absent, so the search goes on and a later entry may
    // still match.
    if (kIsReleaseVariant && mode.builds == Builds::Development)
        return false;
    // A function that dereferences the value of its flag without a check, as haloPng and
    // installExtra do, must be entered with WithValue; this test is what guarantees the value.
    return mode.given == Given::WithValue ? arguments.value(mode.flag).has_value() : arguments.has(mode.flag);
}

}

Run find(const Arguments& arguments)
{
    // The table's order decides between several flags: "--version --paths" runs paths, because
    // that entry stands higher. Moving an entry can therefore change what such a command line
    // does.
    for (const Mode& mode : kModes) {
        if (isGiven(mode, arguments))
            return mode.run;
    }
    return nullptr;
}

}
