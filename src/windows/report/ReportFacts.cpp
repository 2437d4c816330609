/*
 * Gathers what a problem report tells of the installation and the computer, then puts it into
 * labelled rows. collect() does the looking: it takes one snapshot of preferences, disk, engine
 * and platform into a Facts value. fields() then works from that snapshot and words it, so the
 * state of the machine is not asked for again while the rows are built. The helpers divide the
 * same way: some look at the disk, the others only turn values into English. An empty text means
 * "unknown", and fields() drops such rows at the end.
 */
#include "windows/report/ReportFacts.h"

#include <set>

#include <QCoreApplication>
#include <QDirIterator>
#include <QLocale>

#include "engine/TTSClient.h"
#include "foundation/AppPaths.h"
#include "foundation/settings/PrefsStore.h"
#include "foundation/settings/Speeds.h"
#include "platform/keys/Trust.h"
#include "platform/sound/Microphone.h"
#include "platform/system/Bundle.h"
#include "platform/system/Computer.h"
#include "platform/system/Folders.h"
#include "platform/system/SavedFiles.h"
#include "platform/text/Languages.h"
#include "recognition/WhisperModel.h"
#include "windows/report/ReportLog.h"

namespace IssueReport {

namespace {

// A file that links lead to counts once.
int64_t folderBytes(const QString& folder)
{
    // Holds real paths, with links resolved. insert() succeeds only the first time a path is seen,
    // so a 100 MB file with two links to it in the folder adds 100 MB and not 300: size() of a
    // link is the size of the file it leads to.
    std::set<QString> counted;
    int64_t bytes = 0;
    // Linked folders are not entered, as FollowSymlinks is not given, so a link to a parent cannot
    // make this run forever. A folder that does not exist yields no files and so 0 bytes.
    for (QDirIterator files(folder, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories); files.hasNext();) {
        const QFileInfo file = files.nextFileInfo();
        if (counted.insert(file.canonicalFilePath()).second)
            bytes += file.size();
    }
    return bytes;
}

// The engine keeps each in a folder of its name.
std::vector<VoiceModel> voiceModelsOnDisk()
{
    std::vector<VoiceModel> models;
    // Sorted by name, so that two reports from one computer list the models in the same order.
    // Without a models folder the list is empty, which fields() words as "none on disk".
    for (const QFileInfo& folder :
        QDir(kSupportDir + "/models").entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Name))
        models.push_back({ folder.fileName(), folderBytes(folder.filePath()) });
    return models;
}

// The file being there is asked first, so a download fraction is reported only while there is no
// finished model.
ModelState dictationModel()
{
    const DownloadState model = WhisperModel::state();
    if (model.isThere())
        return ModelInstalled { QFileInfo(WhisperModel::path()).size() };
    if (model.isComing())
        return ModelDownloading { model.fraction };
    return ModelMissing {};
}

QString size(int64_t bytes)
{
    // The C locale keeps the number and unit in English form whatever the system language. Units
    // are powers of 1000 with one decimal: 1500000 bytes gives "1.5 MB".
    return QLocale::c().formattedDataSize(bytes, 1, QLocale::DataSizeSIFormat);
}

// Joins the described items with commas. An empty list gives the text `none`, not an empty string,
// since fields() would drop the row and the reader could not tell "none" from "not asked".
template <typename Items, typename Describe> QString listed(const Items& items, const char* none, Describe describe)
{
    QStringList texts;
    for (const auto& item : items)
        texts += describe(item);
    return texts.isEmpty() ? QString(none) : texts.join(", ");
}

QString described(const ModelState& model)
{
    if (const auto* installed = std::get_if<ModelInstalled>(&model))
        return WhisperModel::filename() + " (" + size(installed->bytes) + ')';
    // int() cuts off the decimals: a fraction of 0.756 reads "75%", and "100%" needs the full
    // fraction.
    if (const auto* downloading = std::get_if<ModelDownloading>(&model))
        return "downloading, " + QString::number(int(downloading->fraction * 100)) + '%';
    return "not installed";
}

// Without an engine the other facts mean nothing and are left out. Otherwise the parts are joined,
// as in "ready, voice not ready, env v3"; the last one is there only if the version file could be
// read.
QString engineState(const Facts& facts)
{
    if (!facts.engineInstalled)
        return "not installed";
    QStringList parts { facts.engineReady ? "ready" : "setup incomplete",
        facts.voiceReady ? "voice ready" : "voice not ready" };
    if (facts.engineEnvVersion)
        parts += "env v" + *facts.engineEnvVersion;
    return parts.join(", ");
}

}

Facts collect()
{
    const platform::Computer computer = platform::Computer::find();
    const Prefs prefs = PrefsStore::load();
    const auto environment = platform::savedFiles::read(kSupportDir + "/.engine-env-version");
    // The initializers must stay in the order in which Facts declares its members, or this does
    // not compile; appName keeps its default. The program's path goes through redact() because it
    // may lie in the home folder, which then reads "~". The version file is trimmed, as a line end
    // in it would break the row.
    return {
        .version = platform::bundle::version(),
        .build = platform::bundle::version(),
        .isRelease = kIsReleaseVariant,
        .bundlePath = redact(QCoreApplication::applicationFilePath(), platform::homeFolder()),
        .osVersion = computer.system,
        .osBuild = computer.kernel,
        .hwModel = computer.model,
        .chip = computer.processor,
        .arch = computer.architecture,
        .memoryBytes = computer.memoryBytes,
        .freeDiskBytes = computer.freeDiskBytes,
        .locale = QLocale::system().name(),
        .preferredLanguages = platform::preferredLanguages().mid(0, 4),
        .dictationModel = dictationModel(),
        .voiceModels = voiceModelsOnDisk(),
        .engineInstalled = TTSClient::isInstalled(),
        .engineReady = TTSClient::isSetupComplete(),
        .voiceReady = TTSClient::isVoiceReady(),
        .engineEnvVersion = environment ? std::optional(QString::fromUtf8(*environment).trimmed()) : std::nullopt,
        .languages = prefs.languages,
        .readVoice = prefs.voice,
        .speed = prefs.speed,
        .dictationEnabled = prefs.dictationEnabled,
        .liveTyping = prefs.liveTyping,
        .separateShortcuts = prefs.separateShortcuts,
        .accessibility = platform::isTrusted(),
        .microphone = platform::microphone::isPresent() ? "found" : "not found",
    };
}

Fields fields(const Facts& facts)
{
    QStringList computer { facts.hwModel, facts.chip, facts.arch };
    // Parts that are not known go before the join, or the row would show separators with nothing
    // between them.
    computer.removeAll(QString());
    const QString preferred =
        facts.preferredLanguages.isEmpty() ? "" : " (preferred: " + facts.preferredLanguages.join(", ") + ')';
    const QStringList dictation { facts.dictationEnabled ? "on" : "off",
        facts.liveTyping ? "live typing on" : "live typing off",
        facts.separateShortcuts ? "separate shortcuts" : "double-tap to read" };
    const auto model = [](const VoiceModel& model) { return model.name + " (" + size(model.bytes) + ')'; };
    const auto language = [](const LanguagePref& language) {
        return language.code + ' ' + Providers::rawValue(language.provider) + ':' + language.voice;
    };

    // The order here is the order in the report. Memory is shifted down to whole units of 2^30
    // bytes, dropping the rest: 16500000000 bytes reads "15 GB".
    Fields rows {
        { "App",
            QString("%1 %2 (build %3, %4)")
                .arg(facts.appName, facts.version, facts.build, facts.isRelease ? "release" : "dev") },
        { "App location", facts.bundlePath },
        { "System", facts.osVersion + " (" + facts.osBuild + ')' },
        { "Computer", computer.join(" · ") },
        { "Memory", QString::number(facts.memoryBytes >> 30) + " GB" },
        { "Free disk", facts.freeDiskBytes ? size(*facts.freeDiskBytes) : QString() },
        { "Locale", facts.locale + preferred },
        { "Dictation model", described(facts.dictationModel) },
        { "Voice models", listed(facts.voiceModels, "none on disk", model) },
        { "Engine", engineState(facts) },
        { "Languages", listed(facts.languages, "none declared", language) },
        { "Reading", "voice " + facts.readVoice + ", speed " + speedTitle(facts.speed) },
        { "Dictation", dictation.join(", ") },
        { "Permissions",
            QString("Accessibility %1, microphone %2")
                .arg(facts.accessibility ? "granted" : "not granted", facts.microphone) },
    };
    // Drops rows with nothing to tell, such as "Free disk" when it is not known. Rows with fixed
    // words in their value, such as "System", stay even if the facts in them are empty.
    std::erase_if(rows, [](const auto& row) { return row.second.isEmpty(); });
    return rows;
}

}
