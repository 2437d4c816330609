/*
 * Keeps, under one mutex, the last characters before the caret and the spot where they stood,
 * until the user acts, another text lands or forget() is called.
 */
#include "dictation/field/InsertionMemory.h"

#include "platform/text/Unicode.h"

quint64 InsertionMemory::currentEpoch() const
{
    const std::lock_guard lock(m_mutex);
    return m_epoch;
}

quint64 InsertionMemory::generation() const
{
    const std::lock_guard lock(m_mutex);
    return m_generation;
}

void InsertionMemory::userActed()
{
    const std::lock_guard lock(m_mutex);
    ++m_epoch;
    ++m_generation;
    m_tail.reset();
}

void InsertionMemory::landed(const QString& text, const Spot& spot, quint64 epoch)
{
    const QString tail = platform::unicode::lastCharacters(text, kTail);
    const std::lock_guard lock(m_mutex);
    ++m_generation;
    m_spot = spot;
    // A key or click since `epoch` was taken has moved m_epoch on, so the text may no longer end
    // at the caret and no tail is kept.
    m_tail = epoch == m_epoch && !tail.isEmpty() ? std::optional(tail) : std::nullopt;
}

void InsertionMemory::forget()
{
    const std::lock_guard lock(m_mutex);
    ++m_generation;
    m_tail.reset();
}

std::optional<QString> InsertionMemory::tail(const Spot& spot) const
{
    const std::lock_guard lock(m_mutex);
    return spot == m_spot ? m_tail : std::nullopt;
}
