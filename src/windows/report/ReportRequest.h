#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <variant>

#include <QNetworkRequest>

#include "windows/report/ReportText.h"

// A problem report on its way to the makers' endpoint: one POST of JSON.
namespace IssueReport {

inline constexpr qsizetype kMaxMessage = 8000;
inline constexpr qsizetype kMaxDiagnostics = 8000;
inline constexpr qsizetype kMaxRequestBytes = 65536;

struct Payload {
    QString topic;
    QString message;
    std::optional<QString> replyTo;
    QString diagnostics;
    std::optional<QString> log;
    QString appVersion;

    bool operator==(const Payload&) const = default;
};
Payload payload(const Draft& draft, const QString& version);

// None in a test home and where the build names no web host.
std::optional<QUrl> endpoint();
QString userAgent(const QString& version);

struct Request {
    QNetworkRequest head;
    QByteArray body;
};
struct TooLong { };
[[nodiscard]] std::variant<Request, TooLong> request(const Payload& payload, const QUrl& to, const QString& userAgent);

struct Outcome {
    enum class Kind { Sent, Refused, RateLimited, Failed };

    Kind kind = Kind::Failed;
    QString id = {};     // this and the next: of a report that was sent
    bool delivered = false;
    int status = 0;     // the server's, for a report that was refused

    bool operator==(const Outcome&) const = default;
};
Outcome outcome(std::optional<int> status, const QByteArray& answer);

// Runs for as long as the result is kept; `done` is called once on the main thread, unless the result was dropped.
[[nodiscard]] std::shared_ptr<void> send(const Request& request, std::function<void(const Outcome&)> done);

}
