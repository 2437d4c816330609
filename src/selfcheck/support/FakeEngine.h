#pragma once

#include <functional>

#include <QByteArray>
#include <QList>
#include <QLocalServer>
#include <QStringList>
#include <QTcpServer>

class QLocalSocket;
class QTcpSocket;

// Answers in place of the speech engine, where the program looks for it. Works while the main loop turns.
class FakeEngine {
public:
    struct Reply {
        int status = 200;
        QByteArray body;
    };

    FakeEngine();

    bool isListening() const { return m_socket.isListening() && m_http.isListening(); }
    QString error() const { return m_socket.errorString() + m_http.errorString(); }

    // Answers the client that has waited longest (one at a time does): a sound of that length, with a time for each word.
    void speak(double seconds);

    QByteArray speech;     // answers every text; when empty, the client waits
    QStringList texts;     // that were to be spoken
    int unanswered = 0;     // clients that wait now
    std::function<Reply(const QString& request)> answer;     // "GET /settings"
    QStringList requests;

private:
    void serve(QTcpSocket& client);

    QLocalServer m_socket;
    QList<QLocalSocket*> m_waiting;     // for the last of `texts`
    QTcpServer m_http;
};
