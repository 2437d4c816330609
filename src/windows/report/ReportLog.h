#pragma once

#include <optional>

#include <QString>

// The end of the log as a problem report may carry it.
namespace IssueReport {

inline constexpr int kLogLines = 80;
inline constexpr qsizetype kMaxLog = 32000;

// Redacted and capped; none when there is no log.
std::optional<QString> recentLog(int lines = kLogLines);

// Removes the lines that may hold what was said or read, and from the others the home folder, addresses, identifiers and
// secrets.
QString redact(const QString& log, const QString& home);

// Without its oldest lines, so that it fits.
QString capped(const QString& log, qsizetype most = kMaxLog);

}
