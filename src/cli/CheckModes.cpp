/*
 * Runs the unit tests named after the flag, in a home folder of their own. A process without such
 * a home makes a temporary one, starts the same program again with the same arguments and an
 * environment that points there, and hands on its exit status. The variable set in that
 * environment tells the second process to run the tests itself, which keeps it from starting a
 * third.
 */
#include <csignal>
#include <cstdio>

#include <QCoreApplication>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>

#include "BuildConfig.h"
#include "cli/Modes.h"
#include "foundation/AppPaths.h"
#include "selfcheck/support/UnitTests.h"

namespace {

constexpr const char* kOwnHome = "QUORVANE_CHECKS_HOME";     // set for the process that runs in a home made here

// A release build knows no test home, so the user's folders are moved as well.
std::optional<QProcessEnvironment> environmentFor(const QString& home)
{
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(kOwnHome, home);
    // The X authority file is looked for under HOME by default, so its present place is written
    // down before HOME changes.
    environment.insert("XAUTHORITY", environment.value("XAUTHORITY", environment.value("HOME") + "/.Xauthority"));
    environment.insert("HOME", home);
    // Once unset, these fall back to folders below the new HOME.
    for (const char* folder : { "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_STATE_HOME", "XDG_CACHE_HOME" })
        environment.remove(folder);
    if (kIsReleaseVariant)
        return environment;

    QProcess script;
    script.start(QString(build::kSourceDir) + "/scripts/test-home", { home });
    if (!script.waitForFinished() || script.exitCode() != 0)
        return std::nullopt;
    for (const QString& line : QString(script.readAllStandardOutput()).split('\n', Qt::SkipEmptyParts)) {
        // Only the first equals sign divides: "export A=b=c" gives the name A and the value "b=c".
        const QString assignment = line.section(' ', 1);     // "export NAME=value"
        environment.insert(assignment.section('=', 0, 0), assignment.section('=', 1));
    }
    return environment;
}

void endEngineOf(const QString& home)
{
    QFile file(home + "/support/tts_server.pid");
    // A missing or unreadable file gives 0. To kill, 0 and negative numbers mean whole groups of
    // processes and 1 is the init process, so only larger numbers are signalled.
    if (const int pid = file.open(QIODevice::ReadOnly) ? file.readAll().trimmed().toInt() : 0; pid > 1)
        kill(pid, SIGTERM);
}

// The program's places are fixed before `main` begins, so it starts itself anew.
int runInTemporaryHome(const Arguments& arguments)
{
    const QTemporaryDir home("/tmp/quorvane.XXXXXX");     // short, because the path of a socket in it must be
    const auto environment = home.isValid() ? environmentFor(home.path()) : std::nullopt;
    if (!environment) {
        std::fputs("A home for the checks could not be made.\n", stderr);
        return 1;
    }
    QProcess checks;
    checks.setProcessEnvironment(*environment);
    checks.setProcessChannelMode(QProcess::ForwardedChannels);
    checks.start(QCoreApplication::applicationFilePath(), arguments.all());
    // Waits without a time limit. After a crash the exit code means nothing, so that counts as not
    // ended.
    const bool hasEnded = checks.waitForFinished(-1) && checks.exitStatus() == QProcess::NormalExit;
    // Must come before the temporary folder is removed on return, since the process id is read
    // from a file in it.
    endEngineOf(home.path());
    if (!hasEnded)
        std::fputs("The checks ended early.\n", stderr);
    return hasEnded ? checks.exitCode() : 1;
}

}

int Modes::unitTest(const Arguments& arguments)
{
    if (!kTestHome && !qEnvironmentVariableIsSet(kOwnHome))
        return runInTemporaryHome(arguments);
    QStringList names;
    // Names are taken up to the next flag or the end: "--unit-test a b --log" gives a and b, then
    // place 3 holds a flag and the loop stops.
    while (const auto name = arguments.text("--unit-test", int(names.size()) + 1))
        names += *name;
    return UnitTests::run(names);
}
