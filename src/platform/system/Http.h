#pragma once

#include <functional>

#include <QByteArray>
#include <QString>

namespace platform {

struct HttpReply {
    int status = 0;     // 0: no answer; `error` says why
    QByteArray body;
    QString error;
};

// One request to a local service. `done` runs on the main thread. No proxy, no redirects, no cookies.
void http(const QByteArray& method, const QString& url, const QByteArray& json, double seconds,
    std::function<void(HttpReply)> done);

// The same, waiting for the answer. Never on the main thread.
HttpReply httpAndWait(const QByteArray& method, const QString& url, const QByteArray& json, double seconds);

}
