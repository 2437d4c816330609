/*
 * Reads the end of the log file and prepares it for a report. recentLog() takes the last lines,
 * redact() blanks them line by line, and capped() then shortens the result. The cap comes last
 * because redaction changes the length. redact() also serves on its own, for the program's path in
 * ReportFacts.cpp.
 */
#include "windows/report/ReportLog.h"

#include <QFile>
#include <QFileInfo>
#include <QStringDecoder>
#include <QStringList>

#include "foundation/Log.h"
#include "platform/system/Folders.h"
#include "platform/text/Unicode.h"

using platform::unicode::Regex;

namespace IssueReport {

namespace {

// Whoever logs what was said or read puts it in quotation marks.
bool mayHoldText(const QString& line)
{
    return line.contains('"') || line.contains(u'“') || line.contains("live-sim:");
}

QString redactedLine(QString line, const QStringList& home)
{
    static const Regex timestamp(R"(^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d\.\d+ )");
    // Applied in this order, each to the result of the one before. The name of a secret stays and
    // its value goes: "token: abc" becomes "token=[removed]".
    static const std::pair<Regex, const char*> blanked[] = {
        { Regex(R"([A-Za-z0-9._%+-]+@[A-Za-z0-9.-]+\.[A-Za-z]{2,})"), "[email]" },
        { Regex("[0-9A-Fa-f]{8}-[0-9A-Fa-f]{4}-[0-9A-Fa-f]{4}-[0-9A-Fa-f]{4}-[0-9A-Fa-f]{12}"), "[id]" },
        { Regex(R"(\b[0-9A-Fa-f]{32,}\b)"), "[id]" },
        { Regex(R"((?i)\b(key|token|secret|password)\s*[=:]\s*\S+)"), "$1=[removed]" },
    };
    // Such a line is dropped whole, since no pattern can tell where the text ends. Its timestamp
    // stays, so the reader still sees when something was logged.
    if (mayHoldText(line)) {
        const auto time = timestamp.first(line);
        return line.left(time ? time->front().length : 0) + "[line removed: may contain text]";
    }
    for (const QString& path : home)
        line.replace(path, "~");
    for (const auto& [pattern, replacement] : blanked)
        line = pattern.replaced(line, QString(replacement));
    return line;
}

}

std::optional<QString> recentLog(int lines)
{
    constexpr qint64 kTail = 65536;
    QFile file(Log::url());
    if (!file.open(QIODevice::ReadOnly) || file.size() == 0)
        return std::nullopt;
    // The jump mostly lands inside a line, perhaps inside a character, so the rest of that line is
    // thrown away.
    if (file.size() > kTail && file.seek(file.size() - kTail))
        file.readLine();     // it has no beginning
    const QByteArray bytes = file.readAll();

    QStringDecoder utf8(QStringDecoder::Utf8);
    const QString decoded = utf8(bytes);
    // One bad byte makes the whole tail be read as Latin-1, which accepts every byte. The minimum
    // below keeps last() in range when the log has fewer lines than asked for.
    const QStringList all = (utf8.hasError() ? QString::fromLatin1(bytes) : decoded).split('\n', Qt::SkipEmptyParts);
    return capped(redact(all.last(std::min<qsizetype>(lines, all.size())).join('\n'), platform::homeFolder()));
}

QString redact(const QString& log, const QString& home)
{
    static const Regex lineEnd(R"([\u000A-\u000D\u0085\u2028\u2029])");
    // The real path goes first. If /home/x is a link to /data/home/x, replacing the short one
    // first would leave "/data~".
    QStringList paths { QFileInfo(home).canonicalFilePath(), home };     // the folder may be a link
    // An empty path would match between all characters, and "/" would turn each slash into "~".
    paths.removeIf([](const QString& path) { return path.isEmpty() || path == "/"; });
    QStringList lines;
    for (const QString& line : lineEnd.replaced(log, QString('\n')).split('\n'))
        if (!line.trimmed().isEmpty())
            lines += redactedLine(line, paths);
    return lines.join('\n');
}

QString capped(const QString& log, qsizetype most)
{
    if (log.size() <= most)
        return log;
    // The search starts one character before the part that fits, so a line that begins exactly
    // there is kept: "aa\nbbb\ncc" with room for 6 gives "bbb\ncc". If no line begins in that
    // part, the result is empty.
    const qsizetype cut = log.indexOf('\n', log.size() - most - 1);
    return cut < 0 ? QString() : log.mid(cut + 1);
}

}
