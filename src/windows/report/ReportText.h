#pragma once

#include <optional>
#include <vector>

#include <QString>

#include "windows/report/ReportFacts.h"

// A problem report as text, for mail and the clipboard.
namespace IssueReport {

struct Topic {
    QString tag;
    QString title;
};
std::vector<Topic> topics();     // the first is the default

// What the form holds, as the user left it.
struct Draft {
    QString message;
    QString topic;
    QString replyTo;
    Fields fields;
    std::optional<QString> log = {};
};

QString diagnosticsText(const Fields& fields, const std::optional<QString>& log);
QString body(const Draft& draft);
QString subject(const Draft& draft, const QString& version);

// An empty one is: no reply is wanted.
bool isPlausibleEmail(const QString& address);

// Set when the program is built; may be empty.
QString supportAddress();

QString mailtoURL(const QString& to, const QString& subject, const QString& body);
QString clipboardText(const QString& to, const QString& subject, const QString& body);

}
