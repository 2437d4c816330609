#include "platform/system/Http.h"

#include <QEventLoop>
#include <QNetworkAccessManager>
#include <QNetworkProxy>
#include <QNetworkReply>
#include <QUrl>

#include "platform/tasks/MainLoop.h"
#include "platform/tasks/SerialQueue.h"

namespace platform {

void http(const QByteArray& method, const QString& url, const QByteArray& json, double seconds,
    std::function<void(HttpReply)> done)
{
    inBackground([=, done = std::move(done)]() mutable {
        HttpReply reply = httpAndWait(method, url, json, seconds);
        onMain([done = std::move(done), reply = std::move(reply)] { done(reply); });
    });
}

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

}
