/*
 * Fetches two speech model files by running a shell script as a child process, and tells callers
 * how far each has come. A request marks its model as wanted; when nothing runs, the first wanted
 * entry is started, a background task waits for the script, and the result returns to the main
 * thread, where the next entry starts. The callbacks and the running download belong to the main
 * thread, while the mark and the last status are atomic so that questions can read them elsewhere.
 */
#include "recognition/WhisperModel.h"

#include <algorithm>
#include <atomic>
#include <memory>
#include <vector>

#include <QFileInfo>

#include "foundation/AppPaths.h"
#include "foundation/Log.h"
#include "foundation/SetupStatus.h"
#include "foundation/Tell.h"
#include "foundation/text/L10n.h"
#include "platform/keys/Trust.h"
#include "platform/system/Processes.h"
#include "platform/tasks/MainLoop.h"
#include "platform/tasks/Notifications.h"
#include "platform/tasks/SerialQueue.h"

namespace WhisperModel {

namespace {

using namespace SetupStatus;

struct Model {
    const char* filename;
    double bytes;
    const char* name;     // in the log
    std::atomic<bool> isWanted = false;
    std::atomic<int> status = Done;     // of its last download
    std::vector<std::function<void()>> onEnd {};
};

// In the order of Size, whose value is the index, so Large must stay first. The order also decides
// which waiting model is fetched first.
Model models[] = {
    { "ggml-large-v3-turbo-q5_0.bin", 574'041'195, "speech model" },
    { "ggml-base-q8_0.bin", 81'768'585, "small speech model" },
};

struct Download {
    std::shared_ptr<platform::ChildProcess> process;
    platform::RepeatingTimer progress { 1, [] { platform::post(kDownloadChanged); } };
};
std::optional<Download>& running = *new std::optional<Download>;     // its timer may not outlive the main loop

Model& model(Size size)
{
    return models[size_t(size)];
}

void startNext();

void ended(Model& model, int status)
{
    platform::expectMainThread();
    // Emptied before anything else, since startNext does nothing while this is set.
    running.reset();
    Log::write(status == Done ? QString("whisper: %1 downloaded").arg(model.name)
                              : QString("whisper: %1 download failed (status %2)").arg(model.name).arg(status));
    // The status goes in before the mark is cleared: downloadFailure reads them in the opposite
    // order, perhaps on another thread, and would otherwise report the previous attempt.
    model.status = status;
    model.isWanted = false;
    startNext();
    platform::post(kDownloadChanged);
    // The list is moved out first, so a callback that asks for another download adds to a fresh
    // list and not to the one being walked.
    for (const auto& onEnd : std::exchange(model.onEnd, {}))
        tell(onEnd);
}

void startNext()
{
    Model* const next = std::ranges::find_if(models, [](const Model& model) { return model.isWanted.load(); });
    if (running || next == std::end(models))
        return;
    Log::write(QString("whisper: downloading the %1").arg(next->name));
    platform::ChildProcess::Options options;
    options.ownSession = true;     // so that all that the script started ends with it
    running.emplace().process =
        platform::ChildProcess::start("/bin/bash", { kFetchWhisperScript, kSupportDir, next->filename }, options);
    platform::inBackground([next, process = running->process] {
        constexpr double kForever = 1e9;
        // A script that did not start counts as Failed and still goes through ended, so the queue
        // moves on.
        const int status = process ? process->waitForExit(kForever).value_or(Failed) : Failed;
        platform::onMain([next, status] { ended(*next, status); });
    });
}

}

QString filename(Size size)
{
    return model(size).filename;
}

QString path(Size size)
{
    return kSupportDir + "/models/" + filename(size);
}

bool isInstalled(Size size)
{
    return QFileInfo::exists(path(size));
}

std::optional<double> downloadFraction(Size size)
{
    const QFileInfo part(kSupportDir + "/models/." + filename(size) + ".part");
    if (isInstalled(size) || !part.isReadable())
        return std::nullopt;
    // For the small model, 20'442'146 bytes give about 0.25; a part larger than the listed size is
    // held at 1.
    return std::min(double(part.size()) / model(size).bytes, 1.0);
}

bool isDownloading(Size size)
{
    return model(size).isWanted;
}

std::optional<QString> downloadFailure(Size size)
{
    if (isDownloading(size) || isInstalled(size))
        return std::nullopt;
    switch (model(size).status) {
    case Done:
        return std::nullopt;
    case NoNetwork:
        return L("Dictation's speech model could not be downloaded. Connect to the internet and start Quorvane again.");
    case NoSpace:
        return L("There is no room for dictation's speech model. Free some disk space and start Quorvane again.");
    case NoTool:
        return L("Dictation's speech model could not be downloaded. Install curl and start Quorvane again.");
    default:
        return L("Dictation's speech model could not be downloaded. Start Quorvane again to retry.");
    }
}

DownloadState state(Size size)
{
    if (isInstalled(size))
        return {};
    return isDownloading(size) ? DownloadState::coming(downloadFraction(size).value_or(0))
                               : DownloadState::missing(downloadFailure(size));
}

void startDownload(Size size, std::function<void()> onEnd)
{
    platform::expectMainThread();
    // Handed to the main loop and not called here, so the caller has returned before its callback
    // runs.
    if (kTestHome || isInstalled(size) || !platform::isTrusted())
        return platform::onMain([onEnd] { tell(onEnd); });
    model(size).onEnd.push_back(std::move(onEnd));
    if (model(size).isWanted.exchange(true))
        return;
    startNext();
    platform::post(kDownloadChanged);
}

void stopDownload()
{
    platform::expectMainThread();
    // Cleared before the script is ended, or ended would find the other model waiting and start
    // it.
    for (Model& model : models)
        model.isWanted = false;
    if (running && running->process)
        running->process->terminate();
}

}
