#include "platform/system/Load.h"

#include <algorithm>

#include <sys/resource.h>
#include <unistd.h>

#include <QFile>
#include <QThread>

int platform::idleCores()
{
    // "0.52 0.58 0.59 3/389 22315": three threads want to run, and one of them is the caller.
    QFile load("/proc/loadavg");
    const int running = load.open(QFile::ReadOnly) ? load.readLine().split(' ').value(3).split('/').front().toInt() : 1;
    return std::max(1, QThread::idealThreadCount() - running + 1);
}

void platform::giveWay()
{
    constexpr int kLowest = 19;
    setpriority(PRIO_PROCESS, id_t(gettid()), kLowest);     // on Linux of the thread alone
}
