/*
 * Answers where the running program lies, which files belong to it and what the build says of it.
 * The paths all start from the running executable: an installed copy is known by the resources in
 * its share folder, and otherwise the source folder serves. `helper` builds on `resource`, which
 * looks up the root once.
 */
#include "platform/system/Bundle.h"

#include <algorithm>
#include <array>
#include <string_view>

#include <QFile>
#include <QFileInfo>

#include "BuildConfig.h"

namespace platform::bundle {

// In a section of its own: the check of updates makes a newer version of a copy by replacing it.
[[gnu::section(".quorvane.version")]] constinit std::array<char, 32> versionStamp = [] {
    // The zeros behind the text end the string that `version` reads, so the version must be
    // shorter than 32 characters.
    std::array<char, 32> stamp {};
    std::ranges::copy(std::string_view(build::kVersion), stamp.begin());
    return stamp;
}();

namespace {

QString program()
{
    // The kernel gives the real file here, even if the program was started through a symbolic
    // link.
    return QFile::symLinkTarget("/proc/self/exe");
}

QString programFolder()
{
    return QFileInfo(program()).path();
}

QString configured(const char* value, const char* variable)
{
    // A release build ignores the environment.
    return build::kIsRelease ? value : qEnvironmentVariable(variable, value);
}

// The folder that holds "resources" and "engine".
QString root()
{
    const QString installed = programFolder() + "/../share/quorvane";
    const bool isInstalled = QFileInfo::exists(installed + "/resources");
    return isInstalled ? QFileInfo(installed).canonicalFilePath() : QString(build::kSourceDir);
}

}

QString identifier()
{
    return build::kBundleIdentifier;
}

QString version()
{
    return versionStamp.data();
}

QString updateKey()
{
    return configured(build::kUpdateKey, "QUORVANE_UPDATE_KEY");
}

QString updateFeed()
{
    return configured(build::kUpdateFeed, "QUORVANE_FEED_URL");
}

QString updateChannel()
{
    return build::kUpdateChannel;
}

std::optional<QString> prefix()
{
    // For /usr/bin/quorvane this is /usr. Both the program's exact place and the resources must
    // fit, so a copy in another folder has no prefix.
    const QString folder = QFileInfo(programFolder()).path();
    const bool isInstalled =
        program() == folder + "/bin/quorvane" && QFileInfo::exists(folder + "/share/quorvane/resources");
    return isInstalled ? std::optional(folder) : std::nullopt;
}

std::optional<QString> resource(const QString& path)
{
    // Found at the first call and kept until the program ends; the file itself is checked at every
    // call.
    static const QString folder = root();
    const QString whole = folder + '/' + path;
    if (folder.isEmpty() || !QFileInfo::exists(whole))
        return std::nullopt;
    return whole;
}

QString helper(const QString& name)
{
    return resource(name).value_or(programFolder() + '/' + name);
}

}
