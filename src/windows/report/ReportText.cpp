/*
 * Puts a draft into words for mail and the clipboard. subject() and body() are made from the
 * draft, and mailtoURL() and clipboardText() wrap those two texts for their destination.
 * diagnosticsText() is shared with the web request, so the facts read the same by either route.
 */
#include "windows/report/ReportText.h"

#include <QUrl>

#include "BuildConfig.h"
#include "platform/text/Unicode.h"

namespace unicode = platform::unicode;

namespace IssueReport {

std::vector<Topic> topics()
{
    return { { "dictation", L("Dictation") }, { "read-aloud", L("Read aloud") }, { "setup", L("Setup or downloads") },
        { "other", L("Something else") } };
}

QString diagnosticsText(const Fields& fields, const std::optional<QString>& log)
{
    QStringList lines;
    for (const auto& [label, value] : fields)
        lines += label + ": " + value;
    // No log leaves the section out, while a log with nothing in it is shown as "(empty)", so the
    // two can be told apart.
    if (log)
        lines << ""
              << "-- Recent log (redacted) --" << (log->isEmpty() ? "(empty)" : *log);
    return lines.join('\n');
}

QString body(const Draft& draft)
{
    const QString replyTo = draft.replyTo.trimmed();
    return draft.message.trimmed() + "\n\n" + (replyTo.isEmpty() ? "" : "Reply to: " + replyTo + '\n')
        + "Topic: " + draft.topic + "\n\n-- Diagnostics (no dictated or read-aloud text is included) --\n"
        + diagnosticsText(draft.fields, draft.log) + '\n';
}

QString subject(const Draft& draft, const QString& version)
{
    constexpr size_t kLongest = 60, kKept = 57;
    // (?s) lets the dot run across line ends, so everything from the first break on goes. The
    // message is trimmed before that, or a leading blank line would leave an empty subject.
    static const unicode::Regex laterLines(R"((?s)[\u000A-\u000D\u0085\u2028\u2029].*)");
    QString line = laterLines.replaced(draft.message.trimmed(), QString());
    // Boundaries include both ends, so 60 characters have 61. A line of 61 characters is cut to 57
    // and "…". Cutting at a boundary avoids splitting a character that takes several units.
    if (const auto boundaries = unicode::characterBoundaries(line); boundaries.size() > kLongest + 1)
        line = line.left(boundaries[kKept]) + "…";
    return "Quorvane " + version + " [" + draft.topic + ']' + (line.isEmpty() ? "" : ": " + line);
}

bool isPlausibleEmail(const QString& address)
{
    static const unicode::Regex form(R"(^[^@\s]+@[^@\s]+\.[^@\s]+$)");
    return address.trimmed().isEmpty() || form.contains(address.trimmed());
}

QString supportAddress()
{
    return build::kSupportAddress;
}

QString mailtoURL(const QString& to, const QString& subject, const QString& body)
{
    // Mail links want CRLF line ends. Existing ones are first reduced to "\n", or they would
    // become "\r\r\n". Encoding also covers "&", which would otherwise end the subject or body
    // early.
    const auto encoded = [](QString text) {
        return QString::fromLatin1(QUrl::toPercentEncoding(text.replace("\r\n", "\n").replace("\n", "\r\n")));
    };
    return "mailto:" + to + "?subject=" + encoded(subject) + "&body=" + encoded(body);
}

QString clipboardText(const QString& to, const QString& subject, const QString& body)
{
    // Without an address the "To:" line is left out, and the text starts with the subject.
    return (to.isEmpty() ? "" : "To: " + to + '\n') + "Subject: " + subject + "\n\n" + body;
}

}
