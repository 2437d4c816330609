#pragma once

#include <functional>
#include <optional>

#include <QString>

#include "foundation/DownloadState.h"

// The files of the speech-recognition models, each downloaded once. Questions may be asked on any thread.
namespace WhisperModel {

// The large one writes a take down; the small one listens while the user still speaks.
enum class Size { Large, Small };

QString filename(Size size = Size::Large);
QString path(Size size = Size::Large);
bool isInstalled(Size size = Size::Large);
DownloadState state(Size size = Size::Large);

// How much of it is there while it is being downloaded; none when it is installed or nothing is there yet.
std::optional<double> downloadFraction(Size size = Size::Large);

bool isDownloading(Size size = Size::Large);     // or waiting for the other one

// Why its last download ended without it, for the user.
std::optional<QString> downloadFailure(Size size = Size::Large);

// Posted on the main thread when a download begins, when it ends, and once a second in between.
inline const QString kDownloadChanged = QStringLiteral("whisper.downloadChanged");

// A download goes on where it was left; they run one at a time, and asking twice makes one. `onEnd` always runs, later,
// whatever came of it: soon when the file is there, and where nothing is downloaded: in a test home, and in a session in
// which dictation cannot work.
// Main thread, like `stopDownload`, which ends all of them.
void startDownload(Size size = Size::Large, std::function<void()> onEnd = {});
void stopDownload();

}
