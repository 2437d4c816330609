/*
 * Checks a problem report from its text to the reading of the server's reply, without sending
 * anything. Fixed fields go through `body`, `subject`, `payload` and `request`, and the results
 * are compared with exact texts; made-up statuses and replies go through `outcome`. The redaction
 * checks also write to the program's log and read it back. The groups share only the two constants
 * below, so their order does not matter.
 */
#include <algorithm>

#include <QJsonDocument>
#include <QJsonObject>
#include <QTemporaryDir>
#include <QUrlQuery>

#include "foundation/AppPaths.h"
#include "foundation/Log.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/UnitTests.h"
#include "windows/report/ReportLog.h"
#include "windows/report/ReportRequest.h"

using namespace IssueReport;
using UnitTests::check;

namespace {

const QString kAddress = "jo@example.org";
// Has a time but no quoted text, so redaction must leave it as it is; it serves both as an
// attached log and as a line that survives.
const QString kLogLine = "2026-10-16 11:13:16.000 dictation: 17 chars as ko";

void reportText()
{
    const Fields rows = fields({ .version = "0.3.21",
        .build = "0.3.21",
        .isRelease = false,
        .osVersion = "Debian 12",
        .osBuild = "6.1.0",
        .hwModel = "Model 15",
        .chip = "Chip 3",
        .arch = "arm64",
        .memoryBytes = 17'179'869'184,
        .locale = "en_US",
        .dictationModel = ModelInstalled { 574'041'195 },
        .voiceModels = { { "kokoro", 350'000'000 } },
        .languages = { { "en-US", Provider::Kokoro, "bf_emma" } } });
    // The reply address is empty and no log is given, which the checks for left-out parts below
    // rely on.
    const QString plain = body({ "Dictation stopped after the update.", "dictation", "", rows });
    // Memory is counted in powers of 1024 and the model's file in powers of 1000: 17179869184
    // bytes are 16 GB, and 574041195 bytes are 574.0 MB.
    const std::pair<const char*, const char*> named[] = {
        { "report names the app, version, build and variant", "App: Quorvane 0.3.21 (build 0.3.21, dev)" },
        { "report names the system's version and build", "System: Debian 12 (6.1.0)" },
        { "report names the computer's model and processor", "Computer: Model 15 · Chip 3 · arm64" },
        { "report names the memory", "Memory: 16 GB" },
        { "report lists the dictation model", "Dictation model: ggml-large-v3-turbo-q5_0.bin (574.0 MB)" },
        { "report lists the voice models", "Voice models: kokoro" },
    };
    for (const auto& [name, row] : named)
        check(name, plain.contains(row), [&] { return plain; });
    check("report carries the user's words", plain.startsWith("Dictation stopped after the update."));
    check("no reply-to line when none was given", !plain.contains("Reply to:"));
    // The blanks around the address must be gone from the report, or the line would not match.
    check("a reply-to address is carried when given",
        body({ "x", "other", ' ' + kAddress + ' ', rows }).contains("Reply to: " + kAddress + '\n'));
    check("the log is left out unless opted in", !plain.contains("Recent log"));
    check("an opted-in log is attached",
        body({ "x", "other", "", rows, kLogLine }).endsWith("Recent log (redacted) --\n" + kLogLine + '\n'));

    // These values come from the computer the checks run on, so only the labels are compared. The
    // line break in front makes sure that each label begins a line and is not found inside another
    // row.
    const QString collected = body({ "x", "other", "", fields(collect()) });
    const QStringList labels { "App", "System", "Computer", "Memory", "Locale", "Dictation model", "Voice models",
        "Engine", "Languages" };
    check("the collected report has every section",
        std::ranges::all_of(labels, [&](const QString& label) { return collected.contains('\n' + label + ": "); }),
        [&] { return collected; });
}

void redaction()
{
    // What remains of a line with quoted text: its time and a fixed notice. The message goes as a
    // whole, including the words outside the quotes.
    const QString time = "2026-10-16 11:13:13.000 ", removed = time + "[line removed: may contain text]";
    // Puts both sides of the limit in one line: 31 hexadecimal digits stay, 32 become [id].
    const QString hex(31, 'a');
    struct Case {
        const char* name;
        QString line, expected;
    };
    // Each line is redacted with /home/jo as the home folder. The path and the address are
    // replaced in place, while a quoted text costs the line everything but its time.
    const Case cases[] = {
        { "a removed line keeps its timestamp", time + R"(dictation: dropped sound annotation "secret words")",
            removed },
        { "the log never carries quoted text", time + R"(live: whisper corrects 1 op(s) — +"hello there")", removed },
        { "the log never carries an email address or the home folder",
            "updater: armed (feed file:///home/jo/x.xml) " + kAddress, "updater: armed (feed file://~/x.xml) [email]" },
        { "ordinary log lines survive redaction", kLogLine, kLogLine },
        { "so do those of the shortcut", "hotkey: reading", "hotkey: reading" },
        { "secrets are removed", "Token: x", "Token=[removed]" },
        { "long identifiers are removed", hex + ' ' + hex + 'a', hex + " [id]" },
    };
    for (const Case& row : cases)
        check(row.name, redact(row.line, "/home/jo") == row.expected, [&] { return redact(row.line, "/home/jo"); });

    const QTemporaryDir folder;
    const QString link = folder.filePath("home");
    QFile::link("/usr/share", link);
    // The log may hold either spelling of the folder, so the link and the place it leads to must
    // both shorten to ~.
    check("the home folder is removed when it is a link, too", redact(link + "/a /usr/share/b", link) == "~/a ~/b",
        [&] { return redact(link + "/a /usr/share/b", link); });

    // The quote stands before the line break and "and more" after it. On a line of its own, the
    // second part would hold no quote and pass redaction, so the entry has to be removed as one.
    // It must also be the newest entry when the log is read, because the check looks at the end.
    Log::write("check: \"said\nand more");
    const QString recent = recentLog().value_or(QString());
    check("text does not escape on a second line", recent.endsWith("may contain text]"),
        [&] { return recent.right(200); });

    // Each line has 24 characters of time and up to 9 of text, about 66,900 in all with the
    // breaks, so the oldest have to go.
    QStringList lines;
    for (int number = 0; number < 2000; ++number)
        lines += time + "line " + QString::number(number);
    const QString log = capped(lines.join('\n'));
    // Beginning with the time shows that the cut falls between two lines and not inside one.
    check("a long log keeps its newest lines and fits the limit",
        log.size() <= kMaxLog && log.startsWith(time) && log.endsWith("line 1999") && !log.contains("line 0\n"));
}

void mailing()
{
    // The signs & + = ? # and % have a meaning in a link. Left as they are, the first & would end
    // the body and the # would cut off the rest.
    const QString link = mailtoURL(kAddress, "S & T", "a & b + c = d?\nline two #1 100%");
    // Parsing the link again tests what a mail program would read from it, not how it was encoded.
    const QUrlQuery query { QUrl(link) };
    check("mailto round-trips the subject", query.queryItemValue("subject", QUrl::FullyDecoded) == "S & T",
        [&] { return link; });
    check("mailto round-trips the body with CRLF breaks",
        query.queryItemValue("body", QUrl::FullyDecoded) == "a & b + c = d?\r\nline two #1 100%", [&] { return link; });
    check("mailto addresses support", link.startsWith("mailto:" + kAddress + '?'));
    check("an empty reply-to is allowed", isPlausibleEmail(""));
    // The second address shows that an at sign between two words is not enough.
    check("a malformed reply-to is refused", !isPlausibleEmail("jo at home") && !isPlausibleEmail("a@b"));
    // Only the first line of the message goes into the subject.
    check("the subject carries version and topic",
        subject({ "It broke\nmore", "dictation", "", {} }, "0.3.21") == "Quorvane 0.3.21 [dictation]: It broke");
    // Of 61 characters, 57 stay and an ellipsis follows. The colon and blank in front make the
    // count exact, since a longer rest would not match.
    check("a long subject is cut",
        subject({ QString(61, 'x'), "other", "", {} }, "1").endsWith(": " + QString(57, 'x') + "…"));
}

void issueReportSending()
{
    // The message and the address have blanks around them on purpose: the text and the payload
    // must both drop them, but keep the line break inside the message.
    const Draft draft { "  Dictation stopped after the update.\nIt worked in 0.3.20.  ", "dictation",
        ' ' + kAddress + ' ',
        { { "App", "Quorvane 0.3.21 (build 0.3.21, release)" }, { "System", "Debian 12 (6.1.0)" } }, kLogLine };
    const QString message = "Dictation stopped after the update.\nIt worked in 0.3.20.";
    const QString rows = "App: Quorvane 0.3.21 (build 0.3.21, release)\nSystem: Debian 12 (6.1.0)";
    check("the body matches the endpoint's fixture",
        body(draft)
            == message
                + "\n\nReply to: jo@example.org\nTopic: dictation\n\n"
                  "-- Diagnostics (no dictated or read-aloud text is included) --\n"
                + rows + "\n\n-- Recent log (redacted) --\n" + kLogLine + '\n',
        [&] { return body(draft); });
    check("the subject matches the endpoint's fixture",
        subject(draft, "0.3.21") == "Quorvane 0.3.21 [dictation]: Dictation stopped after the update.");

    const QUrl to("https://reports.test/api/report");
    // Gives the request if one was made and nothing if it was refused, so a refusal can be tested
    // like a missing value.
    const auto made = [&](const Payload& payload) {
        const auto result = request(payload, to, userAgent("0.3.21"));
        return std::holds_alternative<Request>(result) ? std::optional(std::get<Request>(result)) : std::nullopt;
    };
    // If the request is refused, an empty one takes its place, and the checks below fail one by
    // one instead of reading a value that is not there.
    const Request whole = made(payload(draft, "0.3.21")).value_or(Request());
    check("the request is JSON with the app's header",
        whole.head.url() == to && whole.head.rawHeader("Content-Type") == "application/json"
            && whole.head.rawHeader("X-Quorvane-Report") == "1");
    check("the user agent starts with the product token the endpoint wants",
        whole.head.rawHeader("User-Agent").startsWith("Quorvane/0.3.21 (Linux "));
    check("the request times out rather than hanging",
        whole.head.transferTimeout() > 0 && whole.head.transferTimeout() <= 30'000);
    const QJsonObject expected { { "topic", "dictation" }, { "message", message }, { "replyTo", kAddress },
        { "diagnostics", rows }, { "log", kLogLine }, { "appVersion", "0.3.21" } };
    // Comparing whole objects also catches a field too many; the order of the fields does not
    // count.
    check("the payload has exactly the endpoint's fields, with what the form shows",
        QJsonDocument::fromJson(whole.body).object() == expected, [&] { return QString(whole.body); });

    // Two blanks as the address count as none, and the draft has no log.
    Payload bare = payload({ "x", "other", "  ", draft.fields }, "0.3.21");
    const QJsonObject sent = QJsonDocument::fromJson(made(bare).value_or(Request()).body).object();
    // An empty object would lack these fields as well, so it must not pass for a request without
    // them.
    check("no log is sent unless opted in", !sent.isEmpty() && !sent.contains("log"));
    check("no reply-to is sent when none was given", !sent.isEmpty() && !sent.contains("replyTo"));
    // One character over the limit. The next step takes it away again, so the message is just
    // allowed and the refusal after that can only come from the size of the whole.
    bare.message = QString(kMaxMessage + 1, u'가');
    check("a description over the endpoint's limit is refused before sending", !made(bare));
    bare.message.chop(1);
    // The log is within its limit in characters, but this one takes three bytes in UTF-8, which
    // brings the request over 64 KB.
    bare.log = QString(kMaxLog, u'가');
    check("a request over 64 KB is refused before sending", !made(bare));
    // Means something only in a test home, and the environment variable can name an endpoint on
    // purpose.
    if (kTestHome && !qEnvironmentVariableIsSet("QUORVANE_REPORT_URL"))
        check("a test run has no report endpoint", !endpoint());
}

void answers()
{
    using Kind = Outcome::Kind;
    // No status stands for a request that got no response at all.
    struct Case {
        const char* name;
        std::optional<int> status;
        QByteArray data;
        Outcome expected;
    };
    // 200 alone is not enough: the reply must be JSON that says ok, so a web page with that status
    // is a failure. 429 is also a 4xx but has its own kind, and the status is kept only for a
    // refusal. Whether the mail was delivered is reported without changing the kind.
    const Case cases[] = {
        { "200 ok:true is sent", 200, R"({"ok":true,"id":"abc","delivered":true})", { Kind::Sent, "abc", true } },
        { "stored but not yet mailed still counts as sent", 200, R"({"ok":true,"id":"abc","delivered":false})",
            { Kind::Sent, "abc", false } },
        { "200 without ok:true is a failure", 200, "<html>", { Kind::Failed } },
        { "429 is rate limited", 429, {}, { Kind::RateLimited } },
        { "a 4xx is refused", 413, {}, { .kind = Kind::Refused, .status = 413 } },
        { "a 5xx is a failure", 500, {}, { Kind::Failed } },
        { "no response is a failure", {}, {}, { Kind::Failed } },
    };
    for (const auto& [name, status, data, expected] : cases)
        check(name, outcome(status, data) == expected);
}

}

void Suites::issueReport()
{
    reportText();
    redaction();
    mailing();
    issueReportSending();
    answers();
}
