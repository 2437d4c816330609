/*
 * Carries a draft to the web endpoint and makes sense of the answer. payload() tidies the draft,
 * endpoint() says where it goes, request() checks the sizes and builds the POST, and send() runs
 * it and passes the answer through outcome(). Only send() touches the network, and the pointer it
 * returns keeps the exchange alive.
 */
#include "windows/report/ReportRequest.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QSysInfo>

#include "BuildConfig.h"
#include "foundation/AppPaths.h"
#include "windows/report/ReportLog.h"

namespace IssueReport {

Payload payload(const Draft& draft, const QString& version)
{
    const QString replyTo = draft.replyTo.trimmed();
    // The log travels in a field of its own, so the diagnostics are written without it, or it
    // would be sent twice. A blank reply address becomes none, and request() then leaves out its
    // key.
    return { draft.topic, draft.message.trimmed(), replyTo.isEmpty() ? std::nullopt : std::optional(replyTo),
        diagnosticsText(draft.fields, std::nullopt), draft.log, version };
}

std::optional<QUrl> endpoint()
{
    // Read only in builds that are not releases. It comes before the test home check, so a test
    // can name its own server. A given address that is not valid yields none and does not fall
    // back to the built-in host.
    if (const QString given = qEnvironmentVariable("QUORVANE_REPORT_URL"); !kIsReleaseVariant && !given.isEmpty())
        return QUrl(given).isValid() ? std::optional(QUrl(given)) : std::nullopt;
    const QString host = build::kWebHost;
    if (kTestHome || host.isEmpty())
        return std::nullopt;
    return QUrl("https://" + host + "/api/report");
}

QString userAgent(const QString& version)
{
    return QString("Quorvane/%1 (Linux %2; %3)")
        .arg(version, QSysInfo::kernelVersion(), kIsReleaseVariant ? "release" : "dev");
}

std::variant<Request, TooLong> request(const Payload& payload, const QUrl& to, const QString& userAgent)
{
    // These limits count UTF-16 units, while the one on the body counts bytes after encoding. Both
    // are needed: 8000 + 8000 + 32000 units pass here, but at three bytes each they would make
    // 144000 bytes, far over 65536.
    if (payload.message.size() > kMaxMessage || payload.diagnostics.size() > kMaxDiagnostics
        || payload.log.value_or(QString()).size() > kMaxLog)
        return TooLong {};
    QJsonObject json { { "topic", payload.topic }, { "message", payload.message },
        { "diagnostics", payload.diagnostics }, { "appVersion", payload.appVersion } };
    if (payload.replyTo)
        json["replyTo"] = *payload.replyTo;
    if (payload.log)
        json["log"] = *payload.log;

    Request request { QNetworkRequest(to), QJsonDocument(json).toJson(QJsonDocument::Compact) };
    if (request.body.size() > kMaxRequestBytes)
        return TooLong {};
    request.head.setRawHeader("Content-Type", "application/json");
    request.head.setRawHeader("X-Quorvane-Report", "1");
    request.head.setRawHeader("User-Agent", userAgent.toUtf8());
    // In milliseconds. A transfer that times out still emits finished, so `done` is called then
    // too.
    request.head.setTransferTimeout(20'000);
    return request;
}

Outcome outcome(std::optional<int> status, const QByteArray& answer)
{
    using Kind = Outcome::Kind;
    // Must come before the 400 to 499 range, which would otherwise report it as refused.
    if (status == 429)
        return { Kind::RateLimited };
    // A 200 alone is not enough: a page that is not JSON, or lacks a true "ok", falls through to
    // Failed. A missing "delivered" counts as true.
    if (const QJsonDocument json = QJsonDocument::fromJson(answer); status == 200 && json["ok"].toBool())
        return { Kind::Sent, json["id"].toString(), json["delivered"].toBool(true) };
    // A missing status compares as less than any number, so it fails the first test and *status is
    // reached only when there is one.
    if (status >= 400 && status <= 499)
        return { .kind = Kind::Refused, .status = *status };
    return { Kind::Failed };
}

std::shared_ptr<void> send(const Request& request, std::function<void(const Outcome&)> done)
{
    auto* const session = new QNetworkAccessManager;     // its own, so that no cookie outlives it
    QNetworkReply* const reply = session->post(request.head, request.body);
    const auto answered = QObject::connect(reply, &QNetworkReply::finished, reply, [reply, done = std::move(done)] {
        const QVariant status = reply->attribute(QNetworkRequest::HttpStatusCodeAttribute);
        done(outcome(status.isValid() ? std::optional(status.toInt()) : std::nullopt,
            reply->isOpen() ? reply->readAll() : QByteArray()));
    });
    // Disconnecting comes first because abort() emits finished, which would call `done` for a
    // report that was dropped. The reply belongs to the session and is deleted with it.
    return { session, [reply, answered](QNetworkAccessManager* session) {
                QObject::disconnect(answered);
                reply->abort();
                session->deleteLater();     // `done` may be what drops it
            } };
}

}
