// The Connect folder: the socket, the discovery file, the store and the trigger.
#include <sys/stat.h>
#include <unistd.h>

#include <QDir>
#include <QFileInfo>

#include "foundation/AppPaths.h"
#include "selfcheck/connect/Groups.h"
#include "selfcheck/connect/ServerFixture.h"

namespace ConnectTestsA {

namespace {

// Kind and permissions; 0 when nothing is there.
mode_t modeOf(const QString& path)
{
    struct stat status { };
    // lstat does not follow links, so a link shows as a link and not as what it points to. The
    // mask keeps the kind and the nine permission bits, which lets callers compare with values
    // such as S_IFREG | 0600.
    return lstat(QFile::encodeName(path).constData(), &status) == 0 ? status.st_mode & (S_IFMT | 0777) : 0;
}

QByteArray contentOf(const QString& path)
{
    QFile file(path);
    // A file that is missing or cannot be opened reads as empty, and jsonIn then gives an object
    // without members, so the checks on it fail instead of crashing.
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

ConnectMessage jsonIn(const QString& path)
{
    return QJsonDocument::fromJson(contentOf(path)).object();
}

void put(const QString& path, const QByteArray& content)
{
    // Both calls return an error, if there is one, so true means failure. If the folder cannot be
    // made, the write is not tried.
    if (ConnectPaths::ensureDirectory(QFileInfo(path).path()) || ConnectPaths::writeAtomically(content, path))
        check("fixture: a file is written", false, [&] { return path; });
}

QString resolvedWith(const QString& chosen)
{
    QProcessEnvironment environment;
    environment.insert("QUORVANE_CONNECT_DIR", chosen);
    return ConnectPaths::resolveDir(environment, "/x/support");
}

}

void paths()
{
    // An empty variable counts as not set and gives the folder under the support path. A leading ~
    // becomes the home folder, and "a/.." is resolved away.
    expectTexts("paths: QUORVANE_CONNECT_DIR override",
        { resolvedWith("/tmp/qc-chosen"), resolvedWith(""), resolvedWith("~/a/../b") },
        { "/tmp/qc-chosen", "/x/support/Connect", QDir::homePath() + "/b" });
    // "/tmp/" and 85 letters are 90 bytes, and "/connect.sock" adds 13. That makes 103, the most
    // that fits with its final zero into the 104 bytes that macOS has for a socket path.
    const QString longest = "/tmp/" + QString(85, 'a');
    check("paths: short dir keeps connect.sock", ConnectPaths::socketPath(longest) == longest + "/connect.sock");

    const QString fallback = ConnectPaths::fallbackSocketDir();
    // One letter more makes 104 bytes, so the socket has to move.
    const QString one = ConnectPaths::socketPath(longest + 'a');
    // Two folders that are both too long must still get different sockets, or their servers would
    // collide in the shared fallback folder. The owner is checked on the parent of that folder,
    // which may not be /tmp itself, where other users can write.
    check("paths: long path falls back to a folder of the user's own",
        one.startsWith(fallback + '/') && one.toUtf8().size() <= 103 && one != ConnectPaths::socketPath(longest + 'b')
            && QFileInfo(QFileInfo(fallback).path()).ownerId() == getuid() && QFileInfo(fallback).path() != "/tmp",
        [&] { return one; });

    const Fixture fixture;
    // The link points to a good folder that exists, so it can be refused for nothing but being a
    // link.
    QFile::link(fixture.dir, fixture.dir + "/link");
    check("paths: a link is refused as the folder", ConnectPaths::ensureDirectory(fixture.dir + "/link").has_value());
}

void serverFiles()
{
    Fixture fixture;
    ConnectServer& server = fixture.server;
    check("server: dir 0700", modeOf(fixture.dir) == (S_IFDIR | 0700));
    check("server: socket 0600 at <dir>/connect.sock",
        server.socketPath() == fixture.dir + "/connect.sock" && modeOf(server.socketPath()) == (S_IFSOCK | 0600));
    check("server: connect.json 0600", modeOf(server.discoveryURL()) == (S_IFREG | 0600));
    const ConnectMessage found = jsonIn(server.discoveryURL());
    check("server: connect.json has the required keys and a live pid",
        has(found,
            { { "protocol", "quorvane-connect" }, { "versions", QJsonArray { 1 } }, { "socket", server.socketPath() },
                { "pid", getpid() } })
            && has(found["server"].toObject(), { { "name", "Quorvane" }, { "bundleId", kBundleID } })
            && found["server"]["version"].isString() && found.string(u"startedAt"),
        [&] { return described({ found }); });
    // start returns an error or nothing, hence the negation: a second start must report no error
    // and leave the server running.
    check("server: start is idempotent", !server.start() && server.isRunning());
    server.stop();
    check("server: stop removes the socket and connect.json",
        !modeOf(server.socketPath()) && !modeOf(server.discoveryURL()) && !server.isRunning());
}

void staleSocket()
{
    // The server is not started yet, so that the plain file is in the socket's place when start
    // first looks there.
    Fixture fixture({ .start = false });
    put(fixture.dir + "/connect.sock", "old");
    check("server: stale socket file is unlinked before bind",
        !fixture.server.start() && S_ISSOCK(modeOf(fixture.dir + "/connect.sock")));
    check("server: accepts a connection after replacing the stale socket", fixture.client().isOpen());
}

void secondInstance()
{
    Fixture first;
    ConnectServer second(first.dir, first.store);
    const bool isRefused = second.start().has_value();
    // The client must show up in the first server's own list, which proves that the path still
    // leads to that server.
    const bool connects = first.client().isOpen() && waitFor([&] { return first.server.connections().size() == 1; });
    check("server: a second server finds the socket live and does not start",
        isRefused && connects && !second.isRunning());
    // Stopping a server that did not start must not remove files that belong to the one that did.
    second.stop();
    check("server: the first server's socket and connect.json survive the second",
        S_ISSOCK(modeOf(first.server.socketPath())) && modeOf(first.server.discoveryURL()));

    Fixture replaced;
    // Another listener takes over the path while the first server runs, and connect.json is
    // overwritten below. When the first server stops, it has to notice that neither is its own any
    // more.
    const auto other = platform::LocalListener::listen(replaced.server.socketPath(), [](auto) {});
    const QByteArray discovery = R"({"pid": 1, "socket": "x"})";
    put(replaced.server.discoveryURL(), discovery);
    replaced.server.stop();
    check("server: stop leaves another instance's socket and connect.json",
        other.index() == 0 && S_ISSOCK(modeOf(replaced.server.socketPath()))
            && contentOf(replaced.server.discoveryURL()) == discovery);
}

void longDirectory()
{
    // The folder's name alone is longer than the 103 bytes allowed, so the socket goes elsewhere.
    // Clients can then find it through connect.json, which must name the real place.
    Fixture fixture({ .dir = QString("/tmp/qc-long-%1-").arg(getpid()) + QString(90, 'd') });
    const QString socket = fixture.server.socketPath();
    check("server: a too-long ConnectDir binds under a 0700 fallback dir and advertises it",
        socket.toUtf8().size() <= 103 && jsonIn(fixture.server.discoveryURL()).string(u"socket") == socket
            && modeOf(QFileInfo(socket).path()) == (S_IFDIR | 0700),
        [&] { return socket; });
    // A ping before any hello is answered with an error; here any answer will do as proof that the
    // socket is reached.
    expect(
        "server: fallback socket is reachable", fixture.client({ { "type", "ping" } }).next(), { { "type", "error" } });
}

void storeHashOnly()
{
    Fixture fixture;
    const QString token = fixture.handshake("t.store").token;
    const QString saved = contentOf(fixture.store.fileURL);
    // mid(4) cuts off the "qv1_" that all tokens share, so the secret part would also be found if
    // it were saved without its prefix.
    check("store: only SHA-256 of the token is persisted",
        !saved.contains(token.mid(4)) && saved.contains(ConnectStore::hash(token)));
    check("store: state.json is 0600", modeOf(fixture.store.fileURL) == (S_IFREG | 0600));
    const auto reloaded = ConnectStore(fixture.store.fileURL).grantForToken(token);
    check("store: grants survive a reload", reloaded && reloaded->clientId == "t.store");
    check("store: token hash is lowercase SHA-256 hex",
        ConnectStore::hash("abc") == "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
    const QString made = ConnectStore::makeToken();
    // 43 characters of base64url without padding hold 32 bytes; with the four of the prefix that
    // makes 47.
    check("store: tokens are qv1_ + 43 base64url chars, random",
        made.size() == 47 && made.startsWith("qv1_") && made != ConnectStore::makeToken());
}

void storeFile()
{
    const Fixture fixture({ .start = false });
    const QString file = fixture.store.fileURL;
    // The first record lacks its other keys and is left out, while the second and the setting
    // beside it are still read.
    put(file, R"({"enabled":false,"prefer":null,"grants":[{"id":"without the other keys"},
        {"id":"whole","clientId":"a","identity":"b","name":"c","createdAt":"2030-01-01T00:00:00Z","lastUsedAt":"2030-01-01T00:00:00Z"}]})");
    const std::vector<GrantRecord> left = ConnectStore(file).grants();
    check("store: a damaged record costs only itself",
        ConnectStore(file).settings() == ConnectSettings { .enabled = false } && left.size() == 1
            && left[0].id == "whole");

    // Here a setting has the wrong type, which costs the whole file, unlike the damaged record
    // above. The store begins again with its defaults, where enabled is true, and keeps the old
    // content under another name.
    const QByteArray damaged = R"({"enabled":"no"})";
    put(file, damaged);
    ConnectStore store(file);
    const QString token = store.mintGrant("t.file", "unverified:t.file", "Test App");
    check("store: an unreadable file is put aside, not overwritten",
        store.settings().enabled && contentOf(file + ".unreadable") == damaged
            && ConnectStore(file).grantForToken(token));

    QFile::remove(file);
    // With a folder at the file's path the revocation can be kept in memory only. Once the folder
    // is gone, saveIfBehind has to write it, and a store newly read from the file must know of it.
    QDir().mkdir(file);     // nothing can be saved in its place
    store.revoke(ConnectStore::hash(token));
    QDir().rmdir(file);
    store.saveIfBehind();
    check("store: a revocation that could not be saved is saved later", ConnectStore(file).isRecentlyRevoked(token));
}

void debugTrigger()
{
    if (kIsReleaseVariant)
        return;     // a release build has no trigger
    const Fixture on({ .debugTrigger = true });
    const Fixture off;
    // Written before the other file, so this one has waited at least as long when the other has
    // taken effect.
    put(off.dir + "/simulate-hotkey", "4243");
    put(on.dir + "/simulate-hotkey", "4242\n");
    // The newline after the pid must be ignored. The removal is not waited for: the file has to be
    // gone by the time the call is seen.
    check("debug: simulate-hotkey file triggers HotkeyRouting.debugPress(pid) and is removed",
        waitFor([&] { return on.hot.calls.contains("debugPress:4242"); }) && !modeOf(on.dir + "/simulate-hotkey"));
    // An event that should not happen cannot be waited for, so the trigger gets a fixed time in
    // which it could have fired.
    platform::turnFor(0.3);
    check("debug: no trigger when the debug switch is off",
        off.hot.calls.isEmpty() && modeOf(off.dir + "/simulate-hotkey"));
}

}
