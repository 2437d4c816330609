/*
 * Checks how a client's process is matched to an application, and how an application's desktop
 * entry is judged fit to take the shortcut. The first group asks about this process and a child it
 * starts, so the answers come from the running system. The second parses entries built in memory,
 * then writes one to a temporary folder twice to see that a change on disk is noticed.
 */
#include <unistd.h>

#include <QDateTime>
#include <QFile>
#include <QTemporaryDir>

#include "connect/programs/Frontmost.h"
#include "connect/programs/HotkeyDeclaration.h"
#include "connect/programs/ProcessAncestry.h"
#include "platform/system/Folders.h"
#include "platform/system/Processes.h"
#include "selfcheck/connect_ui/Groups.h"
#include "selfcheck/support/UnitTests.h"

// The conditions are plain bools, worked out before the first is reported. One that needs an
// earlier one to hold must guard itself with &&, as a failed check does not stop those after it.
static void checkAll(const QString& prefix, std::initializer_list<std::pair<const char*, bool>> rules)
{
    for (const auto& [name, held] : rules)
        UnitTests::check(prefix + name, held);
}

// Which application a client's process belongs to, asked of real processes.
void ConnectTestsC::ancestry()
{
    using namespace ProcessAncestry;
    const pid_t me = getpid();
    const std::vector<pid_t> mine = chain(me);
    const std::set<pid_t> distinct(mine.begin(), mine.end());
    // The chain leaves out pid 1, so the parent is looked for only when getppid() is at least 2; a
    // process adopted by the first process has no parent to find there.
    checkAll("connect: ancestry: ",
        { { "chain starts with this process", !mine.empty() && mine.front() == me },
            { "chain contains getppid()", getppid() < 2 || distinct.contains(getppid()) },
            { "chain stops before the first process and has no repeats",
                !distinct.contains(0) && !distinct.contains(1) && distinct.size() == mine.size() && mine.size() < 18 },
            { "pid 0 / negative → empty", chain(0).empty() && chain(-5).empty() } });

    // The child sleeps for 30 seconds so that it outlives the checks that ask about it. If it
    // can't be started, one failed check is recorded and the rest are skipped.
    const auto sleeper = platform::ChildProcess::start("/bin/sleep", { "30" }, {});
    if (!sleeper)
        return UnitTests::check("connect: ancestry: spawn /bin/sleep", false);
    const pid_t child = sleeper->pid();
    // The second folder lies inside the first, so a worker under /opt/foo/helper fits both; the
    // inner application must win although it is listed last.
    const std::vector<platform::Program> installed {
        { .id = "foo", .file = "foo.desktop", .executable = "/opt/foo/foo", .folder = "/opt/foo" },
        { .id = "helper", .file = "helper.desktop", .executable = "/opt/foo/helper/run", .folder = "/opt/foo/helper" },
    };
    // /bin may be a link, so the child's path is compared with the canonical one. Chopping the
    // last letter gives a folder such as /usr/bi, which is a prefix of the path as text but not
    // one of its parent folders, so it must not match.
    checkAll("connect: ancestry: ",
        { { "spawned child's chain is [child, me, …]", chain(child, 1) == std::vector { child, me } },
            { "spawned child resolves to this process by ancestry", resolves(child, me, {}) },
            { "a parent does not resolve to its child", !resolves(me, child, {}) },
            { "executablePath of the child", executablePath(child) == canonical("/bin/sleep") },
            { "child resolves by containment in /bin", resolves(child, {}, "/bin") },
            { "containment needs a component boundary", !resolves(child, {}, canonical("/bin").chopped(1)) },
            { "/ never contains", !resolves(child, {}, "/") }, { "pid 1 does not resolve", !resolves(1, me, {}) },
            { "the first process is never the app", !resolves(me, 1, {}) },
            { "enclosing application",
                enclosingAppBundle("/opt/foo/helper/bin/worker", installed) == "helper.desktop"
                    && !enclosingAppBundle("/bin/sleep", installed) },
            { "synthetic frontmost from a bare pid", Frontmost::synthetic(child) == Frontmost { child } },
            { "synthetic frontmost of self is self", Frontmost::synthetic(me).isSelf } });
    // Ends the child now instead of leaving it to sleep out its time.
    sleeper->terminate();
    sleeper->waitForExit(10);
}

// What a desktop entry must say to take the shortcut.
void ConnectTestsC::declaration()
{
    const QByteArray plain = "[Desktop Entry]\nType=Application\nName=Folioview\nExec=folioview %u\n";
    const auto entry = [&](const QByteArray& keys) { return plain + "\n[X-QuorvaneConnect]\n" + keys + '\n'; };
    // False covers both an entry that does not parse and one that parses but can't be used, so the
    // checks built on it do not tell the two apart.
    const auto usable = [&](const QByteArray& keys) {
        const std::optional<HotkeyDeclaration> declared = HotkeyDeclaration::parse(entry(keys));
        return declared && declared->usable();
    };
    const QByteArray sample = "Versions=1;\nHotkeyTarget=true\nWakeURLScheme=folioview";
    checkAll("connect: declaration: ",
        { { "the sample parses and is usable",
              HotkeyDeclaration::parse(entry(sample)) == HotkeyDeclaration { { 1 }, true, "folioview" }
                  && usable(sample) },
            { "absent → nil",
                !HotkeyDeclaration::parse(plain) && !HotkeyDeclaration::parse(plain + "X-QuorvaneConnect=yes\n") },
            { "missing scheme → not usable", !usable("Versions=1;\nHotkeyTarget=true") },
            { "HotkeyTarget false → not usable", !usable("Versions=1;\nHotkeyTarget=false\nWakeURLScheme=x") },
            { "Versions [2] → not usable", !usable("Versions=2;\nHotkeyTarget=true\nWakeURLScheme=x") },
            { "uppercase / digit-first scheme → not usable",
                !usable("Versions=1;\nHotkeyTarget=true\nWakeURLScheme=Folioview")
                    && !usable("Versions=1;\nHotkeyTarget=true\nWakeURLScheme=1app") },
            { "HotkeyTarget as integer is ill-typed", !usable("Versions=1;\nHotkeyTarget=1\nWakeURLScheme=x") },
            { "Versions [2, 1] is usable", usable("Versions=2;1;\nHotkeyTarget=true\nWakeURLScheme=x-app") },
            { "wake URL shape",
                HotkeyDeclaration::wakeURL("folioview", "h1")
                    == "folioview://quorvane-connect/read?requestId=h1&v=1" } });

    const QTemporaryDir folder(platform::temporaryFolder() + "/entries");
    const auto loaded = [&](const QByteArray& keys, int secondsAhead) {
        QFile file(folder.filePath("decl.desktop"));
        // Unbuffered writing puts the bytes in the file before its time is set; a later flush
        // would move the modification time again.
        if (file.open(QIODevice::WriteOnly | QIODevice::Unbuffered) && file.write(entry(keys)) > 0)
            file.setFileTime(QDateTime::currentDateTime().addSecs(secondsAhead), QFile::FileModificationTime);
        return HotkeyDeclaration::load(file.fileName());
    };
    // Both loads use the same path, and their order matters. The second file is dated five seconds
    // ahead, so its time differs from the first even where file times are coarse, and the old
    // usable answer must give way to the new one.
    const auto first = loaded(sample, 0);
    const auto second = loaded("Versions=1;\nHotkeyTarget=false\nWakeURLScheme=folioview", 5);
    checkAll("connect: declaration: ",
        { { "read from an entry on disk", first && first->usable() },
            { "cache re-reads a changed entry", second && !second->usable() },
            { "no entry → nil", !HotkeyDeclaration::load(folder.filePath("none.desktop")) } });
}
