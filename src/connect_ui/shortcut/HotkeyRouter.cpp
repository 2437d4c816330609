/*
 * Takes each press of the shortcut from handlePress() to conclude(), with its whole state in
 * m_press. route() settles the press at once, asks a connected client or wakes the application.
 * The answers of the client, a timer or a closed connection then move the press on. Answers are
 * matched by request id and connection, so those that come late or from elsewhere change nothing.
 * Whatever ends a press passes through conclude(), which records the outcome and runs the fallback
 * if one is due.
 */
#include "connect_ui/shortcut/HotkeyRouter.h"

#include <algorithm>
#include <utility>

#include "connect/programs/ConnectCatalog.h"
#include "connect/protocol/ClientText.h"
#include "connect/server/ConnectServer.h"
#include "connect_ui/shortcut/SystemHotkeyEnvironment.h"
#include "foundation/Log.h"
#include "foundation/Tell.h"
#include "platform/text/Unicode.h"

namespace {

constexpr size_t kRemembered = 64;

// Whether nothing is read after a press that ended for this reason, because the user no longer waits for it.
bool isSilent(const QString& reason)
{
    return reason == "superseded" || reason == "superseded-late" || reason == "cancelled";
}

// A client's text reaches the log only as a plain token. One of 200 characters that fails the test
// is logged as " detail=<200 chars withheld>".
QString safeDetail(const QString& detail)
{
    if (detail.isEmpty())
        return {};
    if (isPlainToken(detail, 40, u"._:- "))
        return " detail=" + detail;
    return QString(" detail=<%1 chars withheld>").arg(platform::unicode::characterCount(detail));
}

QString shown(std::optional<pid_t> pid)
{
    return pid ? QString::number(*pid) : "-";
}

}

HotkeyRouter& HotkeyRouter::shared()
{
    // Built before the router and therefore destroyed after it, as the router keeps a reference to
    // it.
    static SystemHotkeyEnvironment system;
    static HotkeyRouter router(system);
    return router;
}

HotkeyRouter::HotkeyRouter(HotkeyEnvironment& environment)
    : connections([] { return ConnectServer::shared().connections(); })
    , settings([] { return ConnectStore::shared().settings(); })
    , log([](const QString& line) { Log::connect("hotkey: " + line); })
    , catalogWakeTemplate(ConnectCatalogEntry::wakeTemplate)
    , m_environment(environment)
{
}

QString HotkeyRouter::newRequestId()
{
    return ConnectStore::randomText(16);
}

void HotkeyRouter::handlePress(const std::optional<Frontmost>& frontmost, std::function<void()> fallback)
{
    // The old press must end while m_press still holds it. Its reason is silent, so its fallback
    // does not run beside the new press.
    if (m_press)
        fallBack("superseded");
    // Read once and handed to route(), so one press is judged by one state of the settings.
    const ConnectSettings now = settings();
    m_press = PendingRequest { .number = ++m_presses,
        .frontmost = frontmost,
        .prefer = now.prefer == "document" ? "document" : "selection",
        .startedAt = m_environment.now(),
        .fallback = std::move(fallback) };
    // Without a desktop entry the id is the window's class, which may be any text.
    const QString front = !frontmost ? "none" : frontmost->bundleId ? safeToken(*frontmost->bundleId) : "-";
    logPress("front=" + front + " pid=" + shown(frontmost ? frontmost->pid : std::nullopt));
    route(now);
}

void HotkeyRouter::debugPress(pid_t pid)
{
    handlePress(Frontmost::synthetic(pid), debugFallback);
}

void HotkeyRouter::cancelPress()
{
    if (m_press)
        fallBack("cancelled");
}

// The order matters: the steps after the first use the application in front, and a live session is
// toggled only once the settings allow routing. With routing off, the press falls back even if
// that application owns the session.
void HotkeyRouter::route(const ConnectSettings& now)
{
    if (!m_press->frontmost) {
        if (sessions)
            sessions->preemptByQuorvane();
        return fallBack("noFrontmost");
    }
    if (m_press->frontmost->isSelf)
        return fallBack("self");
    if (!now.enabled)
        return fallBack("disabled");
    if (!now.routeHotkey)
        return fallBack("routingOff");
    if (togglesLiveSession())
        return conclude(Outcome::toggled());

    m_press->candidates = candidates();
    logPress("candidates=" + QString::number(m_press->candidates.size()));
    if (m_press->candidates.empty())
        wake();
    else
        askNext("noTarget");
}

// The session of the application in front pauses or goes on; that of another one ends.
bool HotkeyRouter::togglesLiveSession()
{
    const std::optional<int> ownerId = sessions ? sessions->activeOwnerConnectionId() : std::nullopt;
    const std::optional<SessionPhase> phase = sessions ? sessions->activePhase() : std::nullopt;
    if (!ownerId || !phase || phase == SessionPhase::Ended)
        return false;
    // An owner whose connection is gone counts as another application: its session is preempted
    // and the press is routed on.
    if (const ConnectConnection* owner = find(*ownerId); owner && belongs(*owner, *m_press->frontmost)) {
        sessions->toggleActive();
        logPress(QString("toggle conn#%1 was=%2").arg(*ownerId).arg(rawValue(*phase)));
        return true;
    }
    logPress(QString("preempts the session of conn#%1").arg(*ownerId));
    sessions->preemptByQuorvane();
    return false;
}

// The connections to ask, first the one that spoke last: it most likely belongs to the window in front.
std::deque<int> HotkeyRouter::candidates()
{
    Connections able = connections();
    std::erase_if(able, [this](const auto& connection) {
        return !connection->isOpen() || connection->phase != ConnectConnection::Phase::Ready
            || !connection->capabilities.contains("hotkey-target") || !belongs(*connection, *m_press->frontmost);
    });
    // Pairs compare the last message first and the time of acceptance second. With (50, 10), (50,
    // 30) and (40, 60) the order is (50, 30), (50, 10), (40, 60).
    std::ranges::stable_sort(able, std::greater(),
        [](const auto& connection) { return std::pair(connection->lastInboundAt, connection->acceptedAt); });
    // Ids and not pointers, because a connection may close while an earlier one is being asked.
    // askNext() looks each one up again.
    std::deque<int> ids;
    for (const auto& connection : able)
        ids.push_back(connection->id);
    return ids;
}

void HotkeyRouter::askNext(const QString& reasonWithoutOne)
{
    while (!m_press->candidates.empty()) {
        ConnectConnection* next = find(m_press->candidates.front());
        m_press->candidates.pop_front();
        if (next && next->isOpen() && next->phase == ConnectConnection::Phase::Ready)
            return ask(*next, newRequestId());
    }
    fallBack(reasonWithoutOne);
}

// Each candidate is asked under a fresh id, so a late answer to an earlier question no longer
// matches. A woken client is asked under the id from its wake URL.
void HotkeyRouter::ask(ConnectConnection& connection, const QString& requestId)
{
    m_press->stage = Stage::Asking;
    m_press->requestId = requestId;
    m_press->connectionId = connection.id;
    m_press->sentAt = m_environment.now();
    connection.send({ { "type", "readRequest" }, { "requestId", requestId }, { "trigger", "hotkey" },
        { "prefer", m_press->prefer }, { "answerMs", answerMs }, { "acceptedMs", acceptedMs } });
    logPress(QString("→ asked conn#%1 pid=%2 req=%3").arg(connection.id).arg(shown(connection.peerPid()), requestId));
    arm(answerMs, "answerTimeout");
}

// A press has one timer, which ends with it.
void HotkeyRouter::arm(int milliseconds, const QString& reason)
{
    // The callback needs no check of the stage: claimsRead() drops the timer, and conclude()
    // destroys it with the press.
    m_press->timer = m_environment.after(milliseconds, [this, reason] {
        logPress(reason + " → fallback req=" + m_press->requestId);
        fallBack(reason);
    });
}

// False once the read is claimed, so the same request cannot be claimed twice.
bool HotkeyRouter::isAsked(const ConnectConnection& connection, const QString& requestId) const
{
    return m_press && (m_press->stage == Stage::Asking || m_press->stage == Stage::Accepted)
        && m_press->requestId == requestId && m_press->connectionId == connection.id;
}

void HotkeyRouter::readAccepted(ConnectConnection& connection, const QString& requestId)
{
    // A repeated acceptance is ignored and does not set the timer again.
    if (!isAsked(connection, requestId) || m_press->stage == Stage::Accepted)
        return;
    m_press->stage = Stage::Accepted;
    // The time counts from the question, not from the acceptance. If acceptedMs were 1000 and the
    // client accepted after 300 ms, 700 ms would be left; past the limit it is 0.
    arm(std::max(0, acceptedMs - millisecondsSince(m_press->sentAt)), "acceptedTimeout");
    logPress("accepted " + since(m_press->sentAt) + " req=" + requestId);
}

void HotkeyRouter::readDeclined(ConnectConnection& connection, const QString& requestId, const QString& reason,
    const std::optional<QString>& detail)
{
    if (!isAsked(connection, requestId))
        return;
    logPress("declined " + safeToken(reason) + safeDetail(detail.value_or(QString())) + ' ' + since(m_press->sentAt)
        + " req=" + requestId);
    // Another window of the same application may hold the focus, so only this reason moves on to
    // the next candidate. The limit counts from the press, which keeps a row of refusals from
    // delaying the fallback without end.
    if (reason == "notFocused" && millisecondsSince(m_press->startedAt) < acceptedMs)
        askNext("declined");
    else
        fallBack("declined");
}

bool HotkeyRouter::claimsRead(ConnectConnection& connection, const QString& requestId)
{
    if (!isAsked(connection, requestId)) {
        log(QString("conn#%1 read for a dead request %2").arg(connection.id).arg(safeToken(requestId)));
        return false;
    }
    // From here no timer runs and a closed connection no longer ends the press. The caller must
    // report through readOutcome(); otherwise the press stays until the next one or cancelPress()
    // ends it.
    m_press->stage = Stage::Claimed;
    m_press->timer.reset();
    logPress("read " + since(m_press->sentAt) + " req=" + requestId);
    return true;
}

void HotkeyRouter::readOutcome(const QString& requestId, const std::optional<QString>& startedSessionId)
{
    if (m_press && m_press->stage == Stage::Claimed && m_press->requestId == requestId)
        conclude(startedSessionId ? Outcome::routed(*startedSessionId) : Outcome::fellBack("readRejected"));
}

void HotkeyRouter::connectionClosed(ConnectConnection& connection)
{
    // Comes before the checks of the press, since a connect-only wake can end without one.
    endConnectWake(connection, ConnectWake::End::Declined);
    if (!m_press || m_press->stage == Stage::Claimed || m_press->connectionId != connection.id)
        return;
    // Other candidates are not tried after this, unlike after a "notFocused" refusal.
    logPress(QString("conn#%1 closed mid-request").arg(connection.id));
    fallBack("disconnected");
}

// The only way in which a press ends.
void HotkeyRouter::conclude(const Outcome& outcome)
{
    // Silent reasons are still logged and remembered; they just start no ordinary read.
    const bool fallsBack = outcome.kind == Outcome::Kind::FellBack && !isSilent(outcome.detail);
    QString told = "toggled";
    if (outcome.kind == Outcome::Kind::Routed)
        told = "routed session=" + safeToken(outcome.detail) + (m_press->viaWake ? " via=wake" : " via=connection");
    else if (outcome.kind == Outcome::Kind::FellBack)
        told = (fallsBack ? "fallback reason=" : "superseded reason=") + outcome.detail;
    logPress("outcome " + told + ' ' + since(m_press->startedAt));

    m_history.push_back(outcome);
    if (m_history.size() > kRemembered)
        m_history.pop_front();
    // The fallback is moved out and the press cleared before the call, so a fallback that handles
    // a new press does not find the old one or have its own cleared.
    const std::function<void()> fallback = std::move(m_press->fallback);
    m_press.reset();
    if (fallsBack)
        tell(fallback);
}

void HotkeyRouter::logPress(const QString& text) const
{
    log('#' + QString::number(m_press->number) + ' ' + text);
}

// The list is a temporary, so the pointer holds only as long as the connection has another owner.
// Use it at once and keep the id instead.
ConnectConnection* HotkeyRouter::find(int connectionId) const
{
    for (const auto& connection : connections())
        if (connection->id == connectionId)
            return connection.get();
    return nullptr;
}

bool HotkeyRouter::belongs(const ConnectConnection& connection, const Frontmost& application)
{
    const std::optional<pid_t> peer = connection.peerPid();
    // A connection without a known process belongs to no application.
    return peer && m_environment.resolves(*peer, application);
}

int HotkeyRouter::millisecondsSince(Nanoseconds time) const
{
    // A time later than now gives 0 instead of a negative span. Fractions are cut: 2,500,000 ns is
    // 2 ms.
    return int((std::max(m_environment.now(), time) - time) / 1'000'000);
}

QString HotkeyRouter::since(Nanoseconds time) const
{
    return QString("+%1ms").arg(millisecondsSince(time));
}
