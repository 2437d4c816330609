#include <cstdio>

#include <QApplication>

#include "cli/Modes.h"
#include "panel/ControlStyle.h"
#include "platform/Processes.h"

int main(int count, char** values)
{
    QStringList given;
    for (int index = 1; index < count; ++index)
        given += QString::fromLocal8Bit(values[index]);
    const Arguments arguments(given);

    if (const Modes::Run mode = Modes::find(arguments)) {
        if (qEnvironmentVariableIsEmpty("DISPLAY") && qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
            qputenv("QT_QPA_PLATFORM", "offscreen");
        const QApplication application(count, values);
        ControlStyle::install();
        platform::endProcess(mode(arguments));
    }
    std::fputs("The application does not exist yet.\n", stderr);
    return 1;
}
