#include "platform/system/Bundle.h"

#include <QFile>
#include <QFileInfo>

#include "BuildConfig.h"

namespace platform::bundle {

namespace {

QString programFolder()
{
    return QFileInfo(QFile::symLinkTarget("/proc/self/exe")).path();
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
    return build::kVersion;
}

std::optional<QString> resource(const QString& path)
{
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
