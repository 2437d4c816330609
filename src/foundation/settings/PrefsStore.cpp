/*
 * Keeps the user's settings in one JSON file and mends what it reads. Loading parses the text,
 * sets a damaged original aside, corrects single values and then the vocabulary and the languages,
 * because later repairs build on values that earlier ones settled. The result goes back to the
 * file only when a repair asks to last. The functions that order languages work on lists handed to
 * them, touch no file and get their voices through a finder, a role that macVoice fits.
 */
#include "foundation/settings/PrefsStore.h"

#include <algorithm>
#include <mutex>

#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include "foundation/AppPaths.h"
#include "foundation/settings/Speeds.h"
#include "foundation/voices/SystemVoices.h"
#include "platform/system/Folders.h"
#include "platform/system/SavedFiles.h"
#include "platform/text/Unicode.h"

namespace savedFiles = platform::savedFiles;

namespace PrefsStore {

namespace {

// Held while loading with its repairs and while saving: no repair may write over what was saved meanwhile.
std::mutex& fileMutex()
{
    // Never destroyed, so a thread that still saves while the program exits finds a valid mutex.
    static std::mutex& mutex = *new std::mutex;
    return mutex;
}

// Whether the file holds more than was read from it: it is no JSON object, or a list of it has a bad entry.
bool isDamaged(const QJsonDocument& document, const Prefs& read)
{
    if (!document.isObject())
        return true;
    const auto holds = [&](const char* key) { return !document[QLatin1String(key)].toArray().isEmpty(); };
    return (read.languages.empty() && holds("languages"))
        || (read.vocabularyEntries.empty() && holds("vocabularyEntries"));
}

QString repairedDictationLanguage(const QString& stored)
{
    // " DE " becomes "de" and "english" becomes "en"; of a two-character text only the length is
    // checked.
    const QString language = stored.trimmed().toLower();
    return language.size() == 2 || language == "auto" ? language : "en";
}

// Each bad value falls back on its own to that of a default Prefs. Nothing is reported to load, so
// these corrections alone cause no write and are made again at the next load.
void repairValues(Prefs& prefs)
{
    static const Prefs fresh;
    if (prefs.voice.isEmpty())
        prefs.voice = fresh.voice;
    if (std::find(kSpeeds.begin(), kSpeeds.end(), prefs.speed) == kSpeeds.end())
        prefs.speed = fresh.speed;
    if (!QStringList { "system", "light", "dark" }.contains(prefs.appearance))
        prefs.appearance = fresh.appearance;
    if (!KeyCombo::holdableLabel(prefs.voiceKey.keyCode))
        prefs.voiceKey = fresh.voiceKey;
    prefs.dictationLanguage = repairedDictationLanguage(prefs.dictationLanguage);
}

// A file may give the vocabulary as a text with one term a line.
bool adoptVocabularyText(Prefs& prefs)
{
    if (!prefs.vocabularyEntries.empty() || prefs.vocabulary.isEmpty())
        return false;
    for (const QString& line : prefs.vocabulary.split('\n'))
        if (const QString term = line.trimmed(); !term.isEmpty())
            prefs.vocabularyEntries.push_back({ term, {}, {} });
    // Left in place, the text would bring its terms back once the last entry had been removed.
    prefs.vocabulary.clear();
    return true;
}

bool isBlank(const LanguagePref& language)
{
    return language.code.isEmpty() || language.voice.isEmpty();
}

bool repairLanguages(Prefs& prefs)
{
    const bool hadNone = prefs.languages.empty();
    if (hadNone)
        prefs.languages = { { ProviderRegistry::languageForKokoroVoice(prefs.voice), Provider::Kokoro, prefs.voice } };
    // Runs after the filling above, so an entry just built with an empty code or voice goes too;
    // the fixed voice below then keeps the list from being empty.
    std::erase_if(prefs.languages, isBlank);
    if (prefs.languages.empty())
        prefs.languages = { { "en-GB", Provider::Kokoro, "bf_emma" } };
    // Only a list that was empty from the start asks for a write; dropping blank entries does not.
    return hadNone;
}

// Dictation follows the declared languages, so a language that the file names for it is declared.
bool declareDictationLanguage(Prefs& prefs)
{
    if (prefs.dictationLanguage == "auto" || prefs.dictationLanguages().contains(prefs.dictationLanguage))
        return false;
    if (const auto added = macVoice(prefs.dictationLanguage))
        prefs.languages.push_back(*added);
    return true;
}

bool speaks(const LanguagePref& declared, AppLanguage language)
{
    return AppLanguages::resolve(declared.code) == language;
}

std::vector<LanguagePref> with(const LanguagePref& first, std::vector<LanguagePref> languages)
{
    languages.insert(languages.begin(), first);
    return languages;
}

}

const QString& dir()
{
    static const QString folder =
        kTestHome ? *kTestHome + "/config" : platform::homeFolder() + "/.config/quorvane" + kVariantSlug;
    return folder;
}

const QString& path()
{
    static const QString file = dir() + "/config.json";
    return file;
}

void save(const Prefs& prefs, const QString& file)
{
    const std::lock_guard lock(fileMutex());
    savedFiles::write(file, prefs.toJson());
}

Prefs load(const QString& file)
{
    const std::lock_guard lock(fileMutex());
    const std::optional<QByteArray> stored = savedFiles::read(file);
    const QJsonDocument document = QJsonDocument::fromJson(stored.value_or(QByteArray()));
    Prefs prefs = Prefs::fromJson(document.object());
    if (stored && isDamaged(document, prefs))
        savedFiles::keepDamaged(file, *stored);     // a slip while editing must not cost the user's words
    repairValues(prefs);
    bool mustLast = adoptVocabularyText(prefs);
    // "|=" runs each repair even when an earlier one has already returned true; "||" would skip
    // it.
    mustLast |= repairLanguages(prefs);
    mustLast |= declareDictationLanguage(prefs);

    // A repair never replaces a file that is there and cannot be read, nor what another process has saved since.
    const QByteArray repaired = prefs.toJson();
    const bool isUnreadable = !stored && QFile::exists(file);
    // The file is read again last, right before the write. When there is no file and both reads
    // give no value, they are equal, so the first settings can be written.
    if (!mustLast || isUnreadable || repaired == stored || savedFiles::read(file) != stored)
        return prefs;
    // Written directly, because save would lock the mutex that this thread already holds.
    savedFiles::write(file, repaired);
    return prefs;
}

std::vector<LanguagePref> seededForMac(
    const std::vector<LanguagePref>& languages, const QString& systemLanguage, const VoiceFinder& voiceFor)
{
    // A second entry, or a first one in another language, counts as the user's own choice and ends
    // the seeding.
    const bool isUntouchedEnglish = languages.size() == 1 && languages.front().code.startsWith("en");
    const QString code = systemLanguage.left(2).toLower();
    if (!isUntouchedEnglish || code.isEmpty() || code == "en")
        return languages;
    const auto found = voiceFor(systemLanguage);
    return found ? with(*found, languages) : languages;
}

std::vector<LanguagePref> promoting(
    const std::vector<LanguagePref>& languages, AppLanguage language, const VoiceFinder& voiceFor)
{
    const auto declared = std::find_if(
        languages.begin(), languages.end(), [language](const LanguagePref& pref) { return speaks(pref, language); });
    if (declared != languages.end()) {
        std::vector<LanguagePref> reordered = languages;
        const auto first = reordered.begin();
        // Brings the match to the front and keeps the order of the rest: with the match at index
        // 2, [a, b, c] becomes [c, a, b].
        std::rotate(first, first + (declared - languages.begin()), first + (declared - languages.begin()) + 1);
        return reordered;
    }
    const auto found = voiceFor(AppLanguages::readingLocale(language));
    return found ? with(*found, languages) : languages;
}

std::optional<LanguagePref> macVoice(const QString& tag)
{
    // Language, script, region: "zh-Hans-CN".
    static const platform::unicode::Regex parts(
        "^([A-Za-z]{2,3})(?:[-_][A-Za-z]{4})?(?:[-_]([A-Za-z]{2}|[0-9]{3}))?(?![A-Za-z0-9])");
    // "zh-Hans-CN" gives "zh" and "CN". "de-1996" gives only "de", because a part may not end
    // inside a longer one. A tag that does not match falls back to its first two characters.
    const auto match = parts.first(tag);
    const auto part = [&](size_t group) {
        return match ? tag.mid((*match)[group].at, (*match)[group].length) : QString();
    };
    const QString language = match ? part(1).toLower() : tag.left(2);
    if (const auto cached = ProviderRegistry::cachedKokoroVoice(language))
        return LanguagePref { cached->first, Provider::Kokoro, cached->second };

    const QString region = part(2).toUpper();
    const auto best = ProviderRegistry::bestAppleVoice(region.isEmpty() ? language : language + '-' + region);
    // The entry records the language of the voice that was found, which may differ from the tag
    // asked for.
    const auto spoken = best ? ProviderRegistry::installedAppleVoiceLanguage(*best) : std::nullopt;
    return spoken ? std::optional(LanguagePref { *spoken, Provider::Apple, *best }) : std::nullopt;
}

}
