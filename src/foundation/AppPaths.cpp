/*
 * Derives the program's names, paths and port from two facts: which build runs and whether a test
 * home is set. The globals are initialised from top to bottom and read those above them, so
 * kIsReleaseVariant must stay first, kTestHome must follow it, and both must precede the folders
 * and the port. A test home takes the place of the usual data and configuration folders for the
 * support files, the agent file and the autostart entry.
 */
#include "foundation/AppPaths.h"

#include <QDir>
#include <QRegularExpression>

#include "platform/system/Bundle.h"
#include "platform/system/Folders.h"

namespace {

std::optional<QString> findTestHome()
{
    const QString home = qEnvironmentVariable("QUORVANE_TEST_HOME");
    // A release build ignores the variable altogether, and an empty one counts as unset.
    if (kIsReleaseVariant || home.isEmpty())
        return std::nullopt;
    return home;
}

// The three kinds of run have different default ports, so that a development build or a test can
// run beside the release.
int findEnginePort()
{
    if (kIsReleaseVariant)
        return 8787;
    if (!kTestHome)
        return 8788;
    static const QRegularExpression number("^[+-]?[0-9]+$");
    const QString port = qEnvironmentVariable("QUORVANE_TEST_PORT");
    bool fits = false;
    const int value = port.toInt(&fits);
    // toInt alone would also take a number with spaces around it, which the pattern turns away.
    // "9000" gives 9000; "abc", an unset variable or a number too large for an int gives 8789.
    return fits && number.match(port).hasMatch() ? value : 8789;
}

}

const bool kIsReleaseVariant = platform::bundle::identifier() == "com.quorvane.app";
const QString kBundleID = kIsReleaseVariant ? "com.quorvane.app" : "com.quorvane.app.dev";
const std::optional<QString> kTestHome = findTestHome();

const QString kVariantSuffix = kIsReleaseVariant ? "" : " Dev";
const QString kVariantSlug = kIsReleaseVariant ? "" : "-dev";

const QString kSupportDir = kTestHome ? *kTestHome + "/support" : platform::dataHome() + "/Quorvane" + kVariantSuffix;
const QString kSocketPath = kSupportDir + "/tts.sock";
const QString kVenvPython = kSupportDir + "/venv/bin/python3";
const QString kEngineAgentLabel = kIsReleaseVariant ? "com.quorvane.engine" : "com.quorvane.engine.dev";
const QString kEngineAgentPlist = kTestHome
    ? *kTestHome + "/no-agent.plist"
    : platform::configHome() + "/systemd/user/" + kEngineAgentLabel + ".service";
const int kEnginePort = findEnginePort();
const QString kEngineHTTP = "http://127.0.0.1:" + QString::number(kEnginePort);
const QString kServerScript = bundledResource("tts_server.py");
const QString kSetupScript = bundledResource("setup-env.sh");
const QString kFetchWhisperScript = bundledResource("fetch-whisper.sh");

platform::Defaults& defaults()
{
    // Made at the first call and never deleted, so that code which runs while the program exits
    // can still use it.
    static platform::Defaults& store =
        *new platform::Defaults(kTestHome ? QDir(*kTestHome).absoluteFilePath("defaults") : kBundleID,
            platform::homeFolder() + "/.config/quorvane" + kVariantSlug);
    return store;
}

platform::LoginItem loginItem()
{
    return { kTestHome.value_or(platform::configHome()) + "/autostart", kBundleID, "Quorvane" + kVariantSuffix };
}

QString bundledResource(const QString& name)
{
    // Never from the folder the program was started in: these files are run.
    return platform::bundle::resource("engine/" + name).value_or("/usr/share/quorvane/engine/" + name);
}
