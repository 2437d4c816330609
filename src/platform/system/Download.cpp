#include "platform/system/Download.h"

#include <memory>
#include <optional>

#include <QEventLoop>
#include <QNetworkAccessManager>
#include <QNetworkReply>

namespace platform {

std::variant<QByteArray, DownloadFailure> download(
    const QUrl& address, qint64 mostBytes, const std::function<bool(qint64)>& goOn)
{
    constexpr int kSilenceMs = 30'000;
    QNetworkRequest request(address);
    request.setTransferTimeout(kSilenceMs);
    request.setRawHeader("Accept-Encoding", "identity");     // the bytes as they were signed

    QNetworkAccessManager manager;
    const std::unique_ptr<QNetworkReply> reply(manager.get(request));
    QByteArray content;
    std::optional<QString> givenUp;
    QEventLoop loop;
    QObject::connect(reply.get(), &QNetworkReply::finished, &loop, &QEventLoop::quit);
    QObject::connect(reply.get(), &QNetworkReply::readyRead, &loop, [&] {
        content += reply->readAll();
        if (content.size() > mostBytes)
            givenUp = QString("it is longer than %1 bytes").arg(mostBytes);
        else if (goOn && !goOn(content.size()))
            givenUp = "it was cancelled";
        if (givenUp)
            loop.quit();
    });
    loop.exec();

    if (givenUp || reply->error() != QNetworkReply::NoError)
        return DownloadFailure { givenUp.value_or(reply->errorString()) };
    return content;
}

}
