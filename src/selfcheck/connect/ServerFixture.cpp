/*
 * Runs a real server and store in a temporary folder, with a fake consent prompt, sink and hotkey
 * around them. Clients connect through the real socket, and server and clients share one main
 * loop, so an answer arrives only while a wait turns that loop. handshake() takes a client through
 * consent to its welcome, and expectFatal() reads a client to its end. The destructor stops the
 * server before it removes the folder.
 */
#include "selfcheck/connect/ServerFixture.h"

#include <unistd.h>

#include <QDir>
#include <QUuid>

namespace ConnectTestsA {

namespace {

// Counts into the `withdrawn` of the FakeConsentUI that made it, by reference, so that object must
// outlive the handle.
struct CountingHandle final : ConsentHandle {
    explicit CountingHandle(int& count)
        : count(count)
    {
    }
    void withdraw() override { ++count; }

    int& count;
};

// Short: the socket lies in it.
QString newFolder()
{
    return QString("/tmp/qc-%1-%2").arg(getpid()).arg(QUuid::createUuid().toString(QUuid::Id128).first(8));
}

}

std::shared_ptr<ConsentHandle> FakeConsentUI::ask(const ConsentRequest& request, std::function<void(bool)> completion)
{
    requests.push_back(request);
    lastCompletion = completion;
    // The answer is posted to a later turn, not given inside ask(), and is fixed now, so a later
    // change of mode does not alter it. TimeoutNow denies just after the request's own time has
    // run out. With Never, only the check can answer, through lastCompletion.
    if (mode != Mode::Never)
        platform::onMainAfter(mode == Mode::TimeoutNow ? request.timeoutSeconds + 0.01 : 0,
            [completion, allows = mode == Mode::Allow] { completion(allows); });
    return std::make_shared<CountingHandle>(withdrawn);
}

Fixture::Fixture(const FixtureOptions& options)
    : dir(options.dir.isEmpty() ? newFolder() : options.dir)
    , store(dir + '/' + ConnectPaths::kStateFileName)
    , server(dir, store)
{
    server.autograntOverride = false;
    server.debugTriggerOverride = options.debugTrigger;
    server.maxPendingConsentPerPeer = 100;     // all clients live in this process
    server.consentUI = &ui;
    server.sink = options.sink ? &sink : nullptr;
    server.hotkey = &hot;
    if (const auto error = options.start ? server.start() : std::nullopt)
        check("server: starts", false, [&] { return error->description(); });
}

Fixture::~Fixture()
{
    server.stop();
    QDir(dir).removeRecursively();
}

RawTestClient& Fixture::client()
{
    // A std::list does not move its elements, so references handed out earlier stay valid as
    // clients are added. The short turn of the loop gives the server a chance to take the
    // connection.
    RawTestClient& client = m_clients.emplace_back(server.socketPath());
    platform::turnFor(0.01);
    return client;
}

RawTestClient& Fixture::client(const ConnectMessage& first)
{
    RawTestClient& made = client();
    made.send(first);
    return made;
}

Fixture::Admitted Fixture::handshake(const QString& clientId)
{
    // The prompt is asked only while next() turns the loop, so the mode must stay on Allow until
    // all three answers are read. The braces guarantee that they are read from left to right.
    const FakeConsentUI::Mode mode = std::exchange(ui.mode, FakeConsentUI::Mode::Allow);
    RawTestClient& made = client(hello(clientId));
    const Messages answers { made.next(), made.next(), made.next() };
    ui.mode = mode;
    if (types(answers) != QStringList { "consentPending", "consentGranted", "welcome" })
        check("server: handshake", false, [&] { return described(answers); });
    return { made, answers[1]["token"].toString(), answers[2] };
}

void Fixture::setEnabled(bool enabled)
{
    ConnectSettings settings = store.settings();
    settings.enabled = enabled;
    store.setSettings(settings);
}

ConnectMessage Fixture::hello(const QString& clientId, const ConnectMessage& more, const QString& name)
{
    ConnectMessage hello { { "type", "hello" }, { "protocol", "quorvane-connect" }, { "versions", QJsonArray { 1 } },
        { "client", QJsonObject { { "id", clientId }, { "name", name }, { "version", "1.0" } } },
        { "capabilities", QJsonArray { "word-events", "sentence-events" } } };
    // Fields in `more` replace the defaults whole: a "client" given there must bring its own id,
    // name and version.
    for (const QString& key : more.keys())
        hello[key] = more[key];
    return hello;
}

bool waitFor(const std::function<bool()>& condition)
{
    return platform::turnUntil(condition, RawTestClient::kPatience);
}

void expectFatal(RawTestClient& client, const QString& expected, const QString& name, const ConnectMessage& more)
{
    const RawTestClient::Rest rest = client.readUntilClosed();
    const ConnectMessage error = rest.first();
    check(name,
        rest.closed && rest.messages.size() == 1 && code(error) == expected && error.boolean(u"fatal") == true
            && error.string(u"message") && has(error, more),
        [&] { return "got " + described(rest.messages) + (rest.closed ? " closed=true" : " closed=false"); });
}

}
