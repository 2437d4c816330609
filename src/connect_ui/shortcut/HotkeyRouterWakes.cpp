// An application without a connection is sent a URL with a request's id, which its hello then repeats. It may answer
// before `open` returns, so what follows the opening first asks whether the hello is still awaited.

#include "connect_ui/shortcut/HotkeyRouter.h"
#include "foundation/Tell.h"

namespace {

using Start = ConnectWake::Start;
using End = ConnectWake::End;

// Called only with the two refusals that checkHandler() can return; NoWakeURL is dealt with
// before.
QString refusal(Start start)
{
    return start == Start::NoHandler ? "noHandler" : "handlerMismatch";
}

QString opening(const QString& url, const QString& requestId)
{
    return "wake " + url.section(':', 0, 0) + ":// req=" + requestId;
}

}

// An application's own declaration has the last word, also when it offers no way to wake it.
std::optional<QString> HotkeyRouter::wakeURL(
    const Frontmost& application, const QString& requestId, const std::optional<ConnectWake::Instance>& instance)
{
    if (!application.bundleURL)
        return std::nullopt;
    // An unusable declaration ends the search here, and the catalog is not asked. The instance
    // plays no part in a declared URL.
    if (const std::optional<HotkeyDeclaration> declared = m_environment.declaration(*application.bundleURL))
        return declared->usable() ? HotkeyDeclaration::wakeURL(*declared->wakeURLScheme, requestId) : std::nullopt;

    const std::optional<QString> known =
        application.bundleId ? catalogWakeTemplate(*application.bundleId) : std::nullopt;
    const std::optional<QString> url = known ? HotkeyDeclaration::wakeURLFromTemplate(*known, requestId) : std::nullopt;
    // If the instance cannot be added, the plain URL is used, which wakes the application without
    // naming an instance.
    return url && instance ? HotkeyDeclaration::addressing(*url, instance->name, instance->value).value_or(*url) : url;
}

// The URL goes to whichever program handles its scheme, so that program must be the one meant. An
// application without an id matches no handler and gives HandlerMismatch.
Start HotkeyRouter::checkHandler(const QString& url, const Frontmost& application)
{
    const std::optional<QString> handler = m_environment.handler(url);
    return !handler ? Start::NoHandler : handler == application.bundleId ? Start::Woken : Start::HandlerMismatch;
}

void HotkeyRouter::wake()
{
    // A copy, because the press may end while open() still uses the bundle URL. That URL is
    // present below, as wakeURL() returns nothing without it.
    const Frontmost application = *m_press->frontmost;
    const QString requestId = newRequestId();
    const std::optional<QString> url = wakeURL(application, requestId);
    if (!url)
        return fallBack("noTarget");
    if (const Start start = checkHandler(*url, application); start != Start::Woken) {
        logPress("wake skipped (" + refusal(start) + ')');
        return fallBack(refusal(start));
    }
    // The stage and id are set before the opening, so that a hello arriving during it is
    // recognised.
    m_press->stage = Stage::Waking;
    m_press->viaWake = true;
    m_press->requestId = requestId;
    m_press->sentAt = m_environment.now();
    logPress(opening(*url, requestId));
    m_environment.open(*url, *application.bundleURL, false, m_lifetime.guard([this, requestId](bool opened) {
        // A successful opening proves no connection yet, so the timer goes on waiting for the
        // hello. A failure counts only if this same press still waits.
        if (opened || !pressAwaitsHello(requestId))
            return;
        logPress("wake failed");
        fallBack("wakeFailed");
    }));
    // Without this check a press that has ended would be dereferenced, or one already waiting for
    // consent would get a time limit.
    if (pressAwaitsHello(requestId))
        arm(wakeMs, "wakeTimeout");
}

Start HotkeyRouter::wakeToConnect(const QString& appAt, const QString& bundleId, bool activates,
    const std::optional<ConnectWake::Instance>& instance, std::function<void(End)> onEnd)
{
    if (m_connectWake)
        log("connect-only wake replaced");
    // Dropped before the checks, so the earlier wake is gone even if this one does not start.
    m_connectWake.reset();

    const Frontmost application { .bundleId = bundleId, .bundleURL = appAt };
    const QString requestId = newRequestId();
    const std::optional<QString> url = wakeURL(application, requestId, instance);
    if (!url) {
        log("connect-only wake: " + bundleId + " declares no wake URL");
        return Start::NoWakeURL;
    }
    if (const Start start = checkHandler(*url, application); start != Start::Woken) {
        log("connect-only wake skipped (" + refusal(start) + ')');
        return start;
    }
    // Stored once nothing can refuse any more, so onEnd is not called for a start other than
    // Woken. It must be stored before the opening, which a hello may overtake.
    m_connectWake = ConnectWake { requestId, application, m_environment.now(), std::move(onEnd) };
    log("connect-only " + opening(*url, requestId) + (activates ? " activating" : "") + (instance ? " addressed" : ""));
    m_environment.open(*url, appAt, activates, m_lifetime.guard([this, requestId](bool opened) {
        if (opened || !connectWakeAwaitsHello(requestId))
            return;
        log("connect-only wake failed");
        endConnectWake(End::NoAnswer);
    }));
    // The wake may have been answered or ended during open(). The timer belongs to the wake and
    // goes with it, so its callback needs no id.
    if (connectWakeAwaitsHello(requestId))
        m_connectWake->timer = m_environment.after(connectWakeMs, [this] {
            log(QString("connect-only wake: no hello in %1ms").arg(connectWakeMs));
            endConnectWake(End::NoAnswer);
        });
    return Start::Woken;
}

// The hello ends the request's timer: the user may take long to allow the client.
void HotkeyRouter::helloWakeRequestId(ConnectConnection& connection, const QString& requestId)
{
    const QString name = "conn#" + QString::number(connection.id);
    const auto ordinary = [&](const char* why) { log(name + " wakeRequestId " + why + "; ordinary hello"); };
    // A hello from the wrong application leaves the wake and its timer as they are, so the right
    // one can still answer.
    if (connectWakeAwaitsHello(requestId)) {
        if (!belongs(connection, m_connectWake->app))
            return ordinary("does not resolve to the app asked to connect");
        m_connectWake->connId = connection.id;
        m_connectWake->timer.reset();
        log("connect-only wake → hello " + name + ' ' + since(m_connectWake->openedAt));
    } else if (pressAwaitsHello(requestId)) {
        if (!belongs(connection, *m_press->frontmost))
            return ordinary("does not resolve to the frontmost app");
        m_press->connectionId = connection.id;
        // From now on the press waits for the client to become ready, be refused or close; a new
        // press or cancelPress() also ends it.
        m_press->timer.reset();
        logPress("wake → hello " + name + ' ' + since(m_press->sentAt) + " req=" + requestId);
    } else {
        ordinary("matches no pending wake");
    }
}

void HotkeyRouter::connectionConsentPending(ConnectConnection& connection)
{
    // Nothing is left to stop here, as the hello has already dropped the timer.
    if (pressWoke(connection))
        logPress(QString("wake budget suspended for consent conn#%1").arg(connection.id));
}

void HotkeyRouter::connectionConsentDenied(ConnectConnection& connection)
{
    // A refusal 3000 ms after the press still starts the ordinary read; at 3001 ms the press ends
    // silently.
    if (!endConnectWake(connection, End::Declined) && pressWoke(connection))
        fallBack(millisecondsSince(m_press->startedAt) <= lateConsentMs ? "consentDenied" : "superseded-late");
}

void HotkeyRouter::connectionReady(ConnectConnection& connection)
{
    // A connection that answered a connect-only wake is not asked to read.
    if (endConnectWake(connection, End::Connected) || !pressWoke(connection))
        return;
    // Asks under the id the client already knows. ask() sets sentAt anew, so the time for the
    // answer starts now and excludes the wait for consent.
    if (connection.capabilities.contains("hotkey-target"))
        return ask(connection, m_press->requestId);
    logPress(QString("woken conn#%1 did not announce hotkey-target").arg(connection.id));
    fallBack("noTarget");
}

// The connection id splits the waking stage in two: unset until the hello, which is tested here,
// and set after it, which pressWoke() tests.
bool HotkeyRouter::pressAwaitsHello(const QString& requestId) const
{
    return m_press && m_press->stage == Stage::Waking && m_press->requestId == requestId && !m_press->connectionId;
}

bool HotkeyRouter::pressWoke(const ConnectConnection& connection) const
{
    return m_press && m_press->stage == Stage::Waking && m_press->connectionId == connection.id;
}

bool HotkeyRouter::connectWakeAwaitsHello(const QString& requestId) const
{
    return m_connectWake && m_connectWake->requestId == requestId && !m_connectWake->connId;
}

// Ends the wake if this connection is the one that answered it; false when it is not.
bool HotkeyRouter::endConnectWake(const ConnectConnection& connection, End end)
{
    // Before the hello connId is empty and equals no id, so an unrelated connection that closes
    // does not end the wake.
    const bool answered = m_connectWake && m_connectWake->connId == connection.id;
    if (answered)
        endConnectWake(end);
    return answered;
}

// Needs a pending wake, which each caller makes sure of.
void HotkeyRouter::endConnectWake(End end)
{
    // Indexed by End, so the names must keep the order of its values.
    constexpr const char* kNames[] = { "connected", "declined", "noAnswer" };
    // Moved out before the wake is cleared, so that onEnd can start another wake without that one
    // being wiped.
    const std::function<void(End)> onEnd = std::move(m_connectWake->onEnd);
    m_connectWake.reset();
    log(QString("connect-only wake ended ") + kNames[int(end)]);
    tell(onEnd, end);
}
