/*
 * Carries one client's messages over a local socket, from accepting it to closing it. Bytes read
 * are cut into lines, and handle() passes each decoded message to onMessage; send() queues frames
 * and writes what the socket takes. Closing has two stages: stopReading() ends the traffic while
 * drain() lets the queue empty, then finish() releases the stream. Callbacks may close the
 * connection at any step, so the methods check m_life again and hold a shared pointer where they
 * could lose the last owner.
 */
#include "connect/server/ConnectConnection.h"

#include <algorithm>
#include <array>
#include <utility>

#include "connect/protocol/ClientText.h"
#include "foundation/Log.h"
#include "foundation/Stopwatch.h"
#include "foundation/text/Numbers.h"
#include "platform/system/Processes.h"
#include "platform/tasks/MainLoop.h"

using Status = platform::LocalStream::Status;

namespace {

// A connection's share of one turn of the main loop: whatever a client pours in, the rest of the program gets its turns.
constexpr size_t kReadBytes = 16'384;
constexpr double kTurnSeconds = 0.005;

// How long a closing connection may still try to write what is queued.
constexpr double kLingerSeconds = 1;

}

ConnectConnection::ConnectConnection(int id, std::unique_ptr<platform::LocalStream> stream)
    : id(id)
    , acceptedAt(uptime())
    , m_stream(std::move(stream))
    , m_peerPid(m_stream->peerPid())
    , m_peerStart(platform::processStart(m_peerPid.value_or(0)))
{
    // shared_from_this() keeps the object alive through read(), which may end in finish(). It
    // needs a shared_ptr to own the connection before the first callback.
    m_stream->whenReadable([this] { shared_from_this()->read(); });
}

// Has no stream: send() collects messages in sentForTests and close() takes effect at once.
ConnectConnection::ConnectConnection(int testId, std::optional<pid_t> peerPid)
    : id(testId)
    , clientId("test.client")
    , clientName("Test")
    , m_peerPid(peerPid)
{
}

// The system may give a process id to another program once the first has ended. The id therefore
// counts only while the process has the start noted at the beginning; if that was unreadable, the
// answer is none.
std::optional<pid_t> ConnectConnection::peerPid() const
{
    if (!m_peerPid || !m_peerStart)
        return m_peerPid;
    return !m_peerStart->isEmpty() && platform::processStart(*m_peerPid) == *m_peerStart ? m_peerPid : std::nullopt;
}

void ConnectConnection::log(const QString& text) const
{
    Log::connect("conn#" + QString::number(id) + ' ' + text);
}

std::function<void()> ConnectConnection::whileAlive(void (ConnectConnection::*step)())
{
    return [weak = weak_from_this(), step] {
        if (const auto self = weak.lock())
            ((*self).*step)();
    };
}

void ConnectConnection::read()
{
    // Lines still waiting come first. Until they are handled nothing more is read, which bounds
    // what a client can pile up here.
    if (!m_unhandled.empty())
        return;
    std::array<char, kReadBytes> buffer;
    const auto [status, bytes] = m_stream->read(buffer);
    if (status == Status::WouldBlock)
        return;
    if (status == Status::Ended)
        log("peer closed");
    // An ended or broken stream skips the draining, as nobody is left to write to.
    if (status != Status::Done)
        return finish();

    const auto framed = m_framer.push({ buffer.data(), bytes });
    if (const auto* tooLarge = std::get_if<NDJSONFramer::FrameTooLarge>(&framed))
        return closeFatal({ "protocolError", QString("Frame exceeds %1 bytes.").arg(tooLarge->limit) });
    std::ranges::copy(std::get<NDJSONFramer::Lines>(framed), std::back_inserter(m_unhandled));
    handleLines();
}

void ConnectConnection::handleLines()
{
    // Checked anew for each line, because handling one may close the connection; the lines after
    // it are then not handled.
    for (const Stopwatch turn; isOpen() && !m_unhandled.empty();) {
        // The rest stays in m_unhandled for a later turn, in order, as read() adds nothing
        // meanwhile.
        if (turn.seconds() > kTurnSeconds)
            return platform::onMain(whileAlive(&ConnectConnection::handleLines));
        handle(m_unhandled.takeFirst());
    }
}

void ConnectConnection::handle(const QByteArray& line)
{
    lastInboundAt = uptime();
    const auto decoded = ConnectWire::decode(line);
    const auto* message = std::get_if<ConnectMessage>(&decoded);
    // Reports only the size, so the client's text does not get into the error.
    if (!message)
        return closeFatal({ "protocolError", QString("Malformed JSON (%1 bytes).").arg(line.size()) });
    const std::optional<QString> type = message->messageType();
    if (!type)
        return closeFatal({ "protocolError", "Message without a string type." });
    if (onMessage)
        onMessage(*this, *type, *message);
}

void ConnectConnection::send(const ConnectMessage& message, const std::optional<QString>& coalesceKey)
{
    if (!isOpen())
        return;
    if (!m_stream)
        return sentForTests.push_back(message);
    const auto framed = ConnectWire::frame(message);
    const auto* frame = std::get_if<QByteArray>(&framed);
    if (!frame)
        return;
    // Once much is unsent, a newer event replaces queued ones with its key. Messages without a key
    // drop nothing.
    if (coalesceKey && m_queue.bytes() > kCoalesceBytes)
        m_droppedEvents += m_queue.dropSuperseded(*coalesceKey);
    // Noted before the push. If frames were already waiting, a callback is set and will send this
    // one in its turn.
    const bool isBackedUp = !m_queue.isEmpty();     // then the socket says when it takes more
    m_queue.push(*frame, coalesceKey);
    if (m_queue.bytes() > kCloseBytes)
        giveUpOnSlowClient();
    else if (!isBackedUp && !flush())
        closeLater();
}

void ConnectConnection::sendError(const ConnectError& error)
{
    send(error.toMessage());
    log("error code=" + error.code + " fatal=" + truth(error.fatal)
        + (error.sessionId ? " session=" + safeToken(*error.sessionId) : QString()));
}

void ConnectConnection::giveUpOnSlowClient()
{
    log(QString("slow consumer unsent=%1; closing").arg(m_queue.bytes()));
    // Makes room for the error, which goes straight into the queue because send() could lead back
    // here.
    m_droppedEvents += m_queue.dropWaiting();
    const ConnectError error {
        .code = "slowConsumer", .message = "The client is not reading; closing.", .fatal = true
    };
    m_queue.push(std::get<QByteArray>(ConnectWire::frame(error.toMessage())));
    closeLater();
}

// False means that the stream failed. True means that the queue is empty or that a callback will
// go on once the socket has room.
bool ConnectConnection::flush()
{
    while (!m_queue.isEmpty()) {
        const auto [status, bytes] = m_stream->write(m_queue.next());
        if (status == Status::WouldBlock) {
            m_stream->whenWritable([this] { shared_from_this()->writeMore(); });
            return true;
        }
        if (status != Status::Done)
            return false;
        // A write may take only part of a frame, so the queue advances by the bytes really taken.
        m_queue.advance(bytes);
    }
    m_stream->whenWritable({});
    return true;
}

void ConnectConnection::writeMore()
{
    // An empty queue ends the connection only when it is closing; an open one waits for the next
    // send().
    if (!flush() || (!isOpen() && m_queue.isEmpty()))
        finish();
}

void ConnectConnection::closeFatal(ConnectError error)
{
    if (!isOpen())
        return;
    error.fatal = true;
    // Must come before close(), after which send() does nothing.
    sendError(error);
    close();
}

void ConnectConnection::close()
{
    if (!isOpen())
        return;
    if (!m_stream) {
        m_life = Life::Closed;
        return;
    }
    stopReading();
    shared_from_this()->drain();
}

// Closes on a later turn: the caller may be in the middle of the very session that ends with this connection.
void ConnectConnection::closeLater()
{
    stopReading();
    platform::onMain(whileAlive(&ConnectConnection::drain));
}

void ConnectConnection::stopReading()
{
    m_life = Life::Closing;
    m_stream->whenReadable({});
    // Lets go of the unfinished line, which can be nearly 1 MiB.
    m_framer = NDJSONFramer(ConnectLimits::kMaxFrameBytes);
}

void ConnectConnection::drain()
{
    tellGone();
    // Asked twice, because tellGone() runs foreign code and writeMore() finishes at once if the
    // queue is empty or the stream fails. What is left gets the linger time and is then dropped.
    if (m_life == Life::Closing)
        writeMore();
    if (m_life == Life::Closing)
        platform::onMainAfter(kLingerSeconds, whileAlive(&ConnectConnection::finish));
}

void ConnectConnection::finish()
{
    if (m_life == Life::Closed)
        return;
    // onFinished may release the last other owner, and the log line after it still needs the
    // object.
    const auto self = shared_from_this();
    m_life = Life::Closed;
    m_stream.reset();
    m_queue = {};
    // Does nothing if drain() has told already; it matters when the stream ended without a drain.
    tellGone();
    if (const auto finished = std::exchange(onFinished, {}))
        finished(*this);
    log(QString("closed dropped=%1").arg(m_droppedEvents));
}

void ConnectConnection::tellGone()
{
    // Taken out before it runs, so it is called once even if it leads back here.
    if (const auto gone = std::exchange(onGone, {}))
        gone(*this);
}
