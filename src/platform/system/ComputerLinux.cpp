#include "platform/system/Computer.h"

#include <unistd.h>

#include <QFile>
#include <QRegularExpression>
#include <QStorageInfo>
#include <QSysInfo>

#include "platform/system/Folders.h"

namespace platform {

namespace {

QString contents(const char* path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.read(4096)).trimmed() : QString();
}

}

Computer Computer::find()
{
    const QStorageInfo disk(homeFolder());
    return {
        .system = QSysInfo::prettyProductName(),
        .kernel = QSysInfo::kernelVersion(),
        .model = contents("/sys/devices/virtual/dmi/id/product_name"),
        .processor = QRegularExpression("model name\\s*: (.*)").match(contents("/proc/cpuinfo")).captured(1),
        .architecture = QSysInfo::currentCpuArchitecture(),
        .memoryBytes = uint64_t(sysconf(_SC_PHYS_PAGES)) * uint64_t(sysconf(_SC_PAGESIZE)),
        .freeDiskBytes = disk.isValid() ? std::optional<int64_t>(disk.bytesAvailable()) : std::nullopt,
    };
}

}
