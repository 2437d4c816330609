/*
 * Entry point that sends the program either into one command-line mode or into the full
 * application. The trouble handlers and the display platform are set before the two paths part,
 * because Qt reads the platform variable when the application object is created.
 */
#include <QApplication>

#include "cli/Modes.h"
#include "foundation/Log.h"
#include "panel/look/ControlStyle.h"
#include "platform/desktop/Desktop.h"
#include "platform/sound/SystemVoices.h"
#include "platform/system/Processes.h"
#include "platform/system/SavedFiles.h"
#include "shell/Application.h"

namespace {

// Under Wayland the program's windows are those of an X11 session; without any display they stay off-screen.
void chooseDisplay()
{
    // A platform already set in the environment wins over the choice made here.
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", platform::desktop::isPresent() ? "xcb" : "offscreen");
}

}

int main(int count, char** values)
{
    QStringList given;
    for (int index = 1; index < count; ++index)
        given += QString::fromLocal8Bit(values[index]);
    const Arguments arguments(given);

    platform::onVoiceTrouble = [](const QString& reason) { Log::write("system voice: " + reason); };
    platform::savedFiles::onTrouble = [](const QString& trouble) { Log::write("settings: " + trouble); };
    chooseDisplay();
    const Modes::Run mode = Modes::find(arguments);
    if (!mode)
        return runApplication(count, values);
    // Made before the mode runs, since widgets and the event loop need an application object.
    const QApplication application(count, values);
    ControlStyle::install();
    platform::endProcess(mode(arguments));
}
