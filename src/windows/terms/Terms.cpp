/*
 * Reads the terms from Markdown files among the program's resources, and compares the version
 * named in the English one with the version that the settings hold as accepted.
 */
#include "windows/terms/Terms.h"

#include <QFile>
#include <QRegularExpression>

#include "platform/system/Bundle.h"

std::optional<QString> Terms::document(AppLanguage language)
{
    for (const AppLanguage candidate : { language, AppLanguage::English }) {
        const auto path =
            platform::bundle::resource("resources/" + AppLanguages::rawValue(candidate) + ".lproj/Terms.md");
        // A file that is missing or cannot be opened sends the loop on to English.
        if (QFile file(path.value_or(QString())); path && file.open(QIODevice::ReadOnly))
            return QString::fromUtf8(file.readAll());
    }
    return std::nullopt;
}

std::optional<QString> Terms::version()
{
    // Takes digits and dots after a first digit: "Version 1.2, revised" gives "1.2".
    const QRegularExpressionMatch match =
        QRegularExpression("Version ([0-9][0-9.]*)").match(document(AppLanguage::English).value_or(QString()));
    return match.hasMatch() ? std::optional(match.captured(1)) : std::nullopt;
}

bool Terms::needsAcceptance(const Prefs& prefs)
{
    return version() != prefs.acceptedTermsVersion;
}
