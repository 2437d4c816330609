/*
 * Runs two servers on the main loop's events, a local socket for texts to speak and HTTP on the
 * loopback address for everything else. A text arrives as one line of JSON and is either answered
 * at once with `speech` or queued until `speak` writes a sound and its word times to files and
 * replies with their paths. An HTTP request goes through `serve` to `answer`, which the suite has
 * to set before the first one comes in. Both servers close the connection after one reply.
 */
#include "selfcheck/support/FakeEngine.h"

#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLocalSocket>
#include <QTcpSocket>

#include "foundation/AppPaths.h"
#include "platform/sound/Sound.h"
#include "platform/system/Folders.h"
#include "platform/tasks/MainLoop.h"

FakeEngine::FakeEngine()
{
    QObject::connect(&m_socket, &QLocalServer::newConnection, [this] {
        QLocalSocket* client = m_socket.nextPendingConnection();
        QObject::connect(client, &QLocalSocket::disconnected, client, &QObject::deleteLater);
        QObject::connect(client, &QLocalSocket::readyRead, client, [=, this] {
            // A line can arrive in pieces. What has come so far stays in the socket's buffer until
            // a later signal completes it.
            if (!client->canReadLine())
                return;
            texts += QJsonDocument::fromJson(client->readLine())["text"].toString();
            if (speech.isEmpty()) {
                ++unanswered;
                m_waiting += client;
                // Also runs when `speak` closes the connection, so a client leaves the count and
                // the queue here, whether it was answered or gave up.
                QObject::connect(client, &QLocalSocket::disconnected, client, [=, this] {
                    --unanswered;
                    m_waiting.removeOne(client);
                });
            } else {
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

// Needs a waiting client and at least one text, since it takes the first of one list and the last
// of the other.
void FakeEngine::speak(double seconds)
{
    constexpr int kRate = 24000;
    const QStringList spoken = texts.last().simplified().split(' ');
    QJsonArray words;
    // Each word gets an equal share of the time: with four words in 2 seconds, the second lasts
    // from 0.5 to 1.0.
    for (qsizetype word = 0; word < spoken.size(); ++word)
        words += QJsonObject { { "t", spoken[word] }, { "s", seconds * double(word) / double(spoken.size()) },
            { "e", seconds * double(word + 1) / double(spoken.size()) } };
    // The number of texts so far tells the files of one text from those of the next.
    const QString path = platform::temporaryFolder() + "/fake-engine." + QString::number(texts.size());
    // Silence, as the samples start at zero: 2 seconds are 48000 of them.
    platform::writeSound(path + ".wav", { kRate, std::vector<float>(size_t(seconds * kRate)) });
    QFile file(path + ".json");
    if (file.open(QIODevice::WriteOnly))
        file.write(QJsonDocument(words).toJson());
    const QJsonObject reply { { "status", "ok" }, { "audio_file", path + ".wav" }, { "words_file", path + ".json" } };
    m_waiting.first()->write(QJsonDocument(reply).toJson(QJsonDocument::Compact) + '\n');
    m_waiting.first()->disconnectFromServer();
}

void FakeEngine::serve(QTcpSocket& client)
{
    // The answer depends on the first line only, and small requests arrive whole.
    const QList<QByteArray> words = client.readAll().split(' ');
    // "GET /settings HTTP/1.1" becomes "GET /settings". `value` gives an empty word where a
    // request is too short, instead of reading past the end.
    const QString request = words.value(0) + ' ' + words.value(1);
    requests += request;
    const Reply reply = answer(request);
    client.write("HTTP/1.1 " + QByteArray::number(reply.status) + " -\r\nConnection: close\r\nContent-Length: "
        + QByteArray::number(reply.body.size()) + "\r\n\r\n" + reply.body);
    client.disconnectFromHost();
}
