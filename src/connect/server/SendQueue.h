#pragma once

#include <list>
#include <map>
#include <optional>

#include <QByteArray>
#include <QString>

// The frames that a client has not taken yet. One that is partly written is always finished, so that every line parses.
class SendQueue {
public:
    // A frame with a key is worth nothing once there is a newer one with the same.
    void push(QByteArray frame, const std::optional<QString>& key = std::nullopt);

    // These give the number of frames with a key that they dropped.
    int dropSuperseded(const QString& key);
    int dropWaiting();

    // What is to be written next, and how much of it was.
    QByteArrayView next() const;
    void advance(qsizetype written);

    qsizetype bytes() const { return m_bytes; }
    bool isEmpty() const { return m_bytes == 0; }

private:
    struct Frame {
        QByteArray data;
        std::optional<QString> key;
    };

    QByteArray m_started;
    qsizetype m_written = 0;     // of the started frame
    std::list<Frame> m_waiting;
    std::multimap<QString, std::list<Frame>::iterator> m_waitingByKey;     // the oldest first
    qsizetype m_bytes = 0;
};
