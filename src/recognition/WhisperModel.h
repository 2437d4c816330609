#pragma once

#include <functional>
#include <optional>

#include <QString>

// The file of the speech-recognition model, downloaded once.
namespace WhisperModel {

QString filename();
QString path();
bool isInstalled();

// How much of it is there while it is being downloaded; none when it is installed or nothing is there yet.
std::optional<double> downloadFraction();

// The download goes on where it was left; `onEnd` runs on the main thread when it ends, whatever came of it.
// Does nothing while one runs, or in a test home. Main thread, like `stopDownload`.
void startDownload(std::function<void()> onEnd = {});
void stopDownload();

}
