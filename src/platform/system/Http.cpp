#include "platform/system/Http.h"

#include <unistd.h>

#include <QEventLoop>
#include <QFile>
#include <QNetworkAccessManager>
#include <QNetworkProxy>
#include <QNetworkReply>
#include <QUrl>

namespace platform {

HttpReply httpAndWait(const QByteArray& method, const QString& url, const QByteArray& json, double seconds)
{
    QNetworkRequest request { QUrl(url) };
    request.setTransferTimeout(int(seconds * 1000));
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::ManualRedirectPolicy);
    if (!json.isEmpty())
        request.setHeader(QNetworkRequest::ContentTypeHeader, "application/json");

    QNetworkAccessManager manager;
    manager.setProxy(QNetworkProxy::NoProxy);
    const std::unique_ptr<QNetworkReply> reply(manager.sendCustomRequest(request, method, json));
    QEventLoop loop;
    QObject::connect(reply.get(), &QNetworkReply::finished, &loop, &QEventLoop::quit);
    if (!reply->isFinished())
        loop.exec();

    HttpReply result;
    result.status = reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    result.body = reply->readAll();
    if (result.status == 0)
        result.error = reply->errorString();
    return result;
}

bool isPortOfThisUser(int port)
{
    enum Column { kAddress = 1, kState = 3, kUser = 7 };
    const QByteArray listening = "0A";
    const QByteArray ending = ':' + QByteArray::number(port, 16).toUpper().rightJustified(4, '0');
    bool isOurs = false;
    for (const char* table : { "/proc/net/tcp", "/proc/net/tcp6" }) {
        QFile file(table);
        if (!file.open(QIODevice::ReadOnly))
            continue;
        for (const QByteArray& line : file.readAll().split('\n')) {
            const QList<QByteArray> socket = line.simplified().split(' ');
            if (socket.value(kState) != listening || !socket[kAddress].endsWith(ending))
                continue;
            if (socket.value(kUser) != QByteArray::number(geteuid()))
                return false;
            isOurs = true;
        }
    }
    return isOurs;
}

}
