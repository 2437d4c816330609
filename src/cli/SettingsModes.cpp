/*
 * Prints what the program knows about itself: version, places, settings and the report for an
 * issue. Each mode gathers its values, writes them to standard output as plain lines and ends with
 * status 0. None of them waits on the main loop.
 */
#include <cstdio>

#include "cli/Modes.h"
#include "cli/Print.h"
#include "foundation/AppPaths.h"
#include "foundation/Log.h"
#include "foundation/settings/PrefsStore.h"
#include "foundation/text/Numbers.h"
#include "platform/system/Bundle.h"
#include "recognition/WhisperModel.h"
#include "windows/report/ReportLog.h"
#include "windows/report/ReportText.h"

namespace Modes {

namespace {

QString described(const std::vector<LanguagePref>& languages)
{
    QStringList items;
    // Each language becomes code/provider/voice, and commas separate the languages.
    for (const LanguagePref& language : languages)
        items += language.code + '/' + Providers::rawValue(language.provider) + '/' + language.voice;
    return items.join(", ");
}

}

// The updater of an older version reads the first line, scripts/publish-update both.
int version(const Arguments&)
{
    print("Quorvane " + platform::bundle::version());
    // Printed only when there is a key, and after the version, which has to stay on the first
    // line.
    if (!platform::bundle::updateKey().isEmpty())
        print("update key " + platform::bundle::updateKey());
    return 0;
}

int paths(const Arguments&)
{
    const std::pair<const char*, QString> entries[] = {
        { "variant:", kIsReleaseVariant ? "release" : "dev" },
        { "bundle id:", kBundleID },
        { "config dir:", PrefsStore::dir() },
        { "config file:", PrefsStore::path() },
        { "support dir:", kSupportDir },
        { "socket:", kSocketPath },
        { "venv python:", kVenvPython },
        { "whisper model:", WhisperModel::path() },
        { "log:", Log::url() },
        { "engine agent:", kEngineAgentLabel },
        { "agent plist:", kEngineAgentPlist },
        { "engine http:", kEngineHTTP },
    };
    // Labels are padded to 15 places. The longest, "whisper model:", has 14, so a space always
    // remains before the value; a longer label would need a wider column.
    for (const auto& [label, value] : entries)
        std::printf("%-15s%s\n", label, qUtf8Printable(value));
    return 0;
}

int issueReport(const Arguments& arguments)
{
    using namespace IssueReport;
    // Without the flag there is no log at all. With it, a log that could not be had becomes an
    // empty text, so the report can still tell "not asked for" from "nothing there".
    const auto log = arguments.has("--log") ? std::optional(recentLog().value_or(QString())) : std::nullopt;
    print(diagnosticsText(fields(collect()), log));
    return 0;
}

int prefsCheck(const Arguments&)
{
    const Prefs prefs = PrefsStore::load();
    const QStringList dictation = prefs.dictationLanguages();
    // Strings handed to one arg call are put in together, so a "%2" inside the first of them is
    // not taken for a place to fill. The numbers of the list sizes need a call of their own.
    const QString lines[] = {
        QString("voice=%1 speed=%2 vocab=%3")
            .arg(prefs.voice, decimal(prefs.speed))
            .arg(prefs.vocabularyEntries.size()),
        QString("dictationLanguage=%1 (legacy) dictationLanguages=%2 voiceKey=%3")
            .arg(prefs.dictationLanguage, dictation.join(','), prefs.voiceKey.label),
        QString("renderMarkdown=%1 opacity=%2 dock=%3")
            .arg(truth(prefs.renderMarkdown), decimal(prefs.panelOpacity), truth(prefs.showInDock)),
        "languages: " + described(prefs.languages),
    };
    for (const QString& line : lines)
        print(line);
    return 0;
}

}
