/*
 * Opens the desktop's sound settings by running the first fitting program of a fixed table. Both
 * public functions search the table afresh, so a program installed or removed in the meantime is
 * noticed.
 */
#include "platform/sound/Microphone.h"

#include <QStandardPaths>

#include "platform/system/Processes.h"

namespace platform::microphone {

namespace {

struct Settings {
    const char* desktop;     // the one that it belongs to; empty: it runs on all
    const char* command;
};

// The first match wins, so a desktop's own settings must stand before the mixers that fit
// everywhere.
constexpr Settings kSettings[] = {
    { "GNOME", "gnome-control-center sound" },
    { "KDE", "systemsettings kcm_pulseaudio" },
    { "Cinnamon", "cinnamon-settings sound" },
    { "MATE", "mate-volume-control --page=input" },
    { "", "pavucontrol --tab=4" },
    { "", "pavucontrol-qt --tab=4" },
};

// Empty when none is installed.
QStringList settingsCommand()
{
    for (const Settings& settings : kSettings) {
        QStringList words = QString(settings.command).split(' ');
        words.first() = QStandardPaths::findExecutable(words.first());
        // The variable can name several desktops: "ubuntu:GNOME" contains "GNOME" and so picks the
        // first entry.
        if (!words.first().isEmpty() && qEnvironmentVariable("XDG_CURRENT_DESKTOP", "none").contains(settings.desktop))
            return words;
    }
    return {};
}

}

bool canOpenSettings()
{
    return !settingsCommand().isEmpty();
}

bool openSettings()
{
    const QStringList command = settingsCommand();
    ChildProcess::Options options;
    options.ownSession = true;
    return !command.isEmpty() && ChildProcess::start(command.first(), command.mid(1), options);
}

}
