#pragma once

#include <functional>

#include <QByteArray>
#include <QLocalServer>
#include <QStringList>
#include <QTcpServer>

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

    QByteArray speech;     // answers every text; when empty, the client waits
    int unanswered = 0;     // clients that wait now
    std::function<Reply(const QString& request)> answer;     // "GET /settings"
    QStringList requests;

private:
    void serve(QTcpSocket& client);

    QLocalServer m_socket;
    QTcpServer m_http;
};
