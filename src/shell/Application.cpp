/*
 * Runs the program, or passes its arguments to the instance that is already running and exits. The
 * claim on the support folder decides which. It comes before any Qt application is made, so
 * handing over needs no window.
 */
#include "shell/Application.h"

#include <csignal>
#include <cstdio>

#include <QApplication>

#include "foundation/AppPaths.h"
#include "foundation/Log.h"
#include "panel/look/AppIcon.h"
#include "panel/look/ControlStyle.h"
#include "platform/sound/SystemVoices.h"
#include "platform/system/SingleInstance.h"
#include "platform/system/Termination.h"
#include "platform/tasks/SerialQueue.h"
#include "shell/AppDelegate.h"

int runApplication(int argc, char** argv)
{
    // Read before QApplication is made, as that removes Qt's own options from argv.
    const StartArguments start = StartArguments::read(QStringList(argv, argv + argc));
    const auto instance = platform::SingleInstance::claim(kSupportDir);
    if (!instance) {
        const bool taken = platform::SingleInstance::send(kSupportDir, start.toMessage());
        if (!taken)
            std::fputs("Quorvane is running but does not answer.\n", stderr);
        return taken ? 0 : 1;
    }

    std::signal(SIGPIPE, SIG_IGN);     // whoever reads the log may end before the program
    QApplication application(argc, argv);
    platform::inBackground([] { platform::systemVoices(); });     // their helper starts while the window is made
    application.setApplicationName("Quorvane");
    application.setDesktopFileName(kBundleID);
    application.setWindowIcon(AppIcon::icon());
    // Otherwise closing the last window would end the event loop, and the program with it.
    application.setQuitOnLastWindowClosed(false);
    ControlStyle::install();

    AppDelegate delegate;
    platform::onTermination([&] { delegate.quit(); });
    const auto handedOver = [&](const QByteArray& message) { delegate.begin(StartArguments::fromMessage(message)); };
    // A failure is only logged: this instance runs on, but later starts cannot reach it.
    if (const auto failure = instance->listen(handedOver))
        Log::write("app: later starts cannot hand over to this one: " + *failure);
    platform::onMain([&] { delegate.launch(start); });
    return QApplication::exec();
}
