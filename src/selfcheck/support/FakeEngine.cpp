#include "selfcheck/support/FakeEngine.h"

#include <QLocalSocket>
#include <QTcpSocket>

#include "foundation/AppPaths.h"
#include "platform/tasks/MainLoop.h"

FakeEngine::FakeEngine()
{
    QObject::connect(&m_socket, &QLocalServer::newConnection, [this] {
        QLocalSocket* client = m_socket.nextPendingConnection();
        QObject::connect(client, &QLocalSocket::disconnected, client, &QObject::deleteLater);
        QObject::connect(client, &QLocalSocket::readyRead, client, [=, this] {
            if (client->canReadLine() && speech.isEmpty()) {
                ++unanswered;
                QObject::connect(client, &QLocalSocket::disconnected, client, [this] { --unanswered; });
            } else if (client->canReadLine()) {
                client->write(speech);
                client->disconnectFromServer();
            }
        });
    });
    QObject::connect(&m_http, &QTcpServer::newConnection, [this] {
        QTcpSocket* client = m_http.nextPendingConnection();
        QObject::connect(client, &QTcpSocket::disconnected, client, &QObject::deleteLater);
        QObject::connect(client, &QTcpSocket::readyRead, client, [=, this] { serve(*client); });
    });
    m_socket.listen(kSocketPath);
    // An engine that has just ended may hold the port for a moment longer.
    platform::turnUntil([this] { return m_http.listen(QHostAddress::LocalHost, quint16(kEnginePort)); }, 5);
}

void FakeEngine::serve(QTcpSocket& client)
{
    // The answer depends on the first line only, and small requests arrive whole.
    const QList<QByteArray> words = client.readAll().split(' ');
    const QString request = words.value(0) + ' ' + words.value(1);
    requests += request;
    const Reply reply = answer(request);
    client.write("HTTP/1.1 " + QByteArray::number(reply.status) + " -\r\nConnection: close\r\nContent-Length: "
        + QByteArray::number(reply.body.size()) + "\r\n\r\n" + reply.body);
    client.disconnectFromHost();
}
