/*
 * Queues outgoing frames and counts their unwritten bytes. A frame moves from m_waiting to
 * m_started with the first advance(), and from then on neither drop method can remove it. Call
 * next() only while the queue isn't empty, and then advance() with no more than next() offered.
 */
#include "connect/server/SendQueue.h"

void SendQueue::push(QByteArray frame, const std::optional<QString>& key)
{
    m_bytes += frame.size();
    m_waiting.push_back({ std::move(frame), key });
    if (key)
        m_waitingByKey.emplace(*key, std::prev(m_waiting.end()));
}

int SendQueue::dropSuperseded(const QString& key)
{
    const auto [first, last] = m_waitingByKey.equal_range(key);
    for (auto entry = first; entry != last; ++entry) {
        m_bytes -= entry->second->data.size();
        m_waiting.erase(entry->second);
    }
    return int(m_waitingByKey.erase(key));
}

int SendQueue::dropWaiting()
{
    const int keyed = int(m_waitingByKey.size());
    m_waitingByKey.clear();
    m_waiting.clear();
    // What remains is the rest of the started frame, or 0 if there is none.
    m_bytes = m_started.size() - m_written;
    return keyed;
}

QByteArrayView SendQueue::next() const
{
    return m_started.isEmpty() ? QByteArrayView(m_waiting.front().data) : QByteArrayView(m_started).sliced(m_written);
}

void SendQueue::advance(qsizetype written)
{
    if (m_started.isEmpty()) {
        Frame& frame = m_waiting.front();
        // Frames leave in the order of their push, so the first entry of this key is this frame's.
        if (frame.key)
            m_waitingByKey.erase(m_waitingByKey.lower_bound(*frame.key));
        m_started = std::move(frame.data);
        m_waiting.pop_front();
    }
    m_bytes -= written;
    m_written += written;
    if (m_written == m_started.size()) {
        m_started.clear();
        m_written = 0;
    }
}
