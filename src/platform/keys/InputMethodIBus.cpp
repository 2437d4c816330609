/*
 * Reads and switches the input engine through the `ibus engine` command; a run that does not
 * finish within five seconds reads like empty output.
 */
#include "platform/keys/InputMethod.h"

#include <QProcess>

namespace platform::inputMethod {

namespace {

QString engineCommand(const QStringList& arguments = {})
{
    QProcess ibus;
    ibus.start("ibus", QStringList("engine") + arguments);
    return ibus.waitForFinished(5000) ? QString::fromUtf8(ibus.readAllStandardOutput()).trimmed() : QString();
}

}

std::optional<QString> current()
{
    const QString engine = engineCommand();
    return engine.isEmpty() ? std::nullopt : std::optional(engine);
}

bool select(const QString& engine)
{
    engineCommand({ engine });
    // Success is judged by reading the engine back, not by what the command printed.
    return current() == engine;
}

}
