#pragma once

#include <QByteArray>
#include <QString>

namespace platform {

struct HttpReply {
    int status = 0;     // 0: no answer; `error` says why
    QByteArray body;
    QString error;
};

// One request to a local service: no proxy, no redirects, no cookies. Waits for the answer: never on the main thread.
HttpReply httpAndWait(const QByteArray& method, const QString& url, const QByteArray& json, double seconds);

// Whether a process of this user, and of no other, listens at that port.
bool isPortOfThisUser(int port);

}
