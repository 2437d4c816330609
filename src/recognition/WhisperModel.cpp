#include "recognition/WhisperModel.h"

#include <algorithm>
#include <memory>

#include <QFileInfo>

#include "foundation/AppPaths.h"
#include "foundation/Log.h"
#include "foundation/Tell.h"
#include "platform/system/Processes.h"
#include "platform/tasks/MainLoop.h"
#include "platform/tasks/SerialQueue.h"

namespace WhisperModel {

namespace {

constexpr double kSize = 574'041'195;
constexpr double kForever = 1e6;

std::shared_ptr<platform::ChildProcess>& download()
{
    static std::shared_ptr<platform::ChildProcess> running;
    return running;
}

void ended(int status)
{
    download().reset();
    Log::write(status == 0 ? QString("whisper: speech model downloaded")
                           : QString("whisper: speech model download failed (status %1)").arg(status));
}

}

QString filename()
{
    return "ggml-large-v3-turbo-q5_0.bin";
}

QString path()
{
    return kSupportDir + "/models/" + filename();
}

bool isInstalled()
{
    return QFileInfo::exists(path());
}

std::optional<double> downloadFraction()
{
    const QFileInfo part(kSupportDir + "/models/." + filename() + ".part");
    if (isInstalled() || !part.isReadable())
        return std::nullopt;
    return std::min(double(part.size()) / kSize, 1.0);
}

void startDownload(std::function<void()> onEnd)
{
    if (kTestHome || download())
        return;
    platform::ChildProcess::Options options;
    options.ownSession = true;     // so that all that the script started ends with it
    download() = platform::ChildProcess::start("/bin/bash", { kFetchWhisperScript, kSupportDir }, options);
    if (!download()) {
        Log::write("whisper: speech model download could not be started");
        return platform::onMain([onEnd] { tell(onEnd); });
    }
    Log::write("whisper: downloading the speech model");
    platform::inBackground([process = download(), onEnd] {
        std::optional<int> status;
        while (!status)
            status = process->waitForExit(kForever);
        platform::onMain([status, onEnd] {
            ended(*status);
            tell(onEnd);
        });
    });
}

void stopDownload()
{
    if (download())
        download()->terminate();
}

}
