#include "selfcheck/connect_ui/HotkeyRig.h"

#include <QUrl>
#include <QUrlQuery>

#include "foundation/Tell.h"
#include "selfcheck/support/UnitTests.h"

namespace ConnectTestsC {

static constexpr Nanoseconds kMillisecond = 1'000'000;

HotkeyEnvironment::Timer Clock::after(int milliseconds, std::function<void()> action)
{
    const auto timer = std::make_shared<std::function<void()>>(std::move(action));
    // The map holds only a weak pointer, so the returned handle is the timer's sole owner: a
    // caller that drops it cancels the timer.
    m_timers.emplace(m_now + Nanoseconds(milliseconds) * kMillisecond, timer);
    return timer;
}

void Clock::advance(int milliseconds)
{
    const Nanoseconds target = m_now + Nanoseconds(milliseconds) * kMillisecond;
    while (!m_timers.empty() && m_timers.begin()->first <= target) {
        // The entry leaves the map before its action runs, so the action may set new timers, and
        // one that falls due by the target still fires in this call. With a timer at 1500 ms,
        // advance(1499) leaves it alone; advance(2) then runs it at 1500 and ends at 1501.
        const auto due = m_timers.extract(m_timers.begin());
        m_now = due.key();
        if (const auto action = due.mapped().lock())
            (*action)();
    }
    m_now = target;
}

std::optional<QString> Clock::handler(const QString&)
{
    ++handlerLookups;
    return handlerId;
}

void Clock::open(const QString& url, const QString& bundleURL, bool activates, std::function<void(bool)> completion)
{
    opened.push_back({ url, bundleURL, activates });
    // The URL is already recorded here, so a hook can use wakeId() to answer while the router is
    // still inside open.
    tell(onOpen);
    completion(openResult);
}

QString Clock::wakeId() const
{
    return QUrlQuery(QUrl(lastURL())).queryItemValue("requestId");
}

void Sessions::toggleActive()
{
    ++toggles;
    phase = phase == SessionPhase::Paused ? SessionPhase::Playing : SessionPhase::Paused;
}

void Sessions::preemptByQuorvane()
{
    ++preempts;
    owner.reset();
    phase.reset();
}

Frontmost front(pid_t pid, const std::optional<QString>& bundleURL, const QString& bundleId)
{
    return { pid, bundleId, bundleURL };
}

Rig::Rig()
{
    // The router keeps a pointer to a member and lambdas that capture this, so a rig must stay
    // where it was built.
    router.sessions = &sessions;
    router.connections = [this] { return conns; };
    router.settings = [this] { return settings; };
    router.log = [this](const QString& line) { logs += line; };
}

ConnectConnection& Rig::conn(int id, const Client& client)
{
    // The list owns the connection through a shared pointer, so the returned reference survives
    // later additions to the list.
    ConnectConnection& made = *conns.emplace_back(std::make_shared<ConnectConnection>(id, client.pid));
    made.phase = client.phase;
    made.capabilities = { "word-events" };
    if (client.target)
        made.capabilities.insert("hotkey-target");
    made.lastInboundAt = client.inbound;
    made.acceptedAt = Nanoseconds(id);
    return made;
}

void Rig::press(const std::optional<Frontmost>& frontmost)
{
    router.handlePress(frontmost, [this] { ++fallbacks; });
}

void Rig::declare()
{
    clock.decl = HotkeyDeclaration { { 1 }, true, "notesapp" };
    clock.handlerId = kNotes;
}

ConnectConnection& Rig::woken(int id, pid_t pid, bool target)
{
    ConnectConnection& client = conn(id, { .pid = pid, .target = target, .phase = Phase::AwaitingHello });
    router.helloWakeRequestId(client, clock.wakeId());
    return client;
}

bool Rig::read(ConnectConnection& client, const std::optional<QString>& sessionId)
{
    // The outcome is reported only for a claimed read. A client that was sent no request offers an
    // empty id.
    const bool claimed = router.claimsRead(client, lastRid(client));
    if (claimed)
        router.readOutcome(lastRid(client), sessionId);
    return claimed;
}

void Rig::decline(ConnectConnection& client, const QString& reason, const std::optional<QString>& detail)
{
    router.readDeclined(client, lastRid(client), reason, detail);
}

bool Rig::ended(const Outcome& outcome) const
{
    // A press that is still pending does not count, even if an earlier one ended in the same way.
    return !router.press() && !router.history().empty() && router.history().back() == outcome;
}

std::vector<ConnectMessage> requests(const ConnectConnection& client)
{
    std::vector<ConnectMessage> sent = client.sentForTests;
    std::erase_if(sent, [](const ConnectMessage& message) { return message.messageType() != "readRequest"; });
    return sent;
}

QString lastRid(const ConnectConnection& client)
{
    const std::vector<ConnectMessage> sent = requests(client);
    return sent.empty() ? QString() : sent.back().string(u"requestId").value_or(QString());
}

void checkEach(const QString& prefix, std::initializer_list<Scenario> scenarios)
{
    for (const auto& [name, holds] : scenarios) {
        Rig rig;
        UnitTests::check(prefix + name, holds(rig), [&] { return rig.logs.join(" | "); });
    }
}

}
