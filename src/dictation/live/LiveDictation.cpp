/*
 * Keeps track of the dictation languages that can be typed live. Each `prepare` goes through the
 * user's languages, passes over those that are ready or being fetched, and has the rest installed.
 * As one model serves them all, a language becomes ready at once when that model is there, or else
 * when its download ends. The result goes into `ready`, which `locale` reads under the mutex.
 */
#include "dictation/live/LiveDictation.h"

#include <map>
#include <mutex>
#include <set>

#include "foundation/Log.h"
#include "foundation/voices/VoiceModel.h"
#include "platform/tasks/MainLoop.h"
#include "recognition/SpeechModel.h"
#include "recognition/WhisperModel.h"

namespace LiveDictation {

namespace {

std::mutex mutex;
std::map<QString, QString> ready;     // locales by language; guarded by the mutex
// A language stays in here while its download runs, so that another `prepare` in the meantime does
// not ask for it again.
std::set<QString> preparing;

// That of the first declared language of its kind: "en-GB" for "en".
QString wantedLocale(const Prefs& prefs, const QString& language)
{
    for (const LanguagePref& declared : prefs.languages)
        if (ProviderRegistry::languagePart(declared.code).toLower() == language)
            return declared.code;
    return language;
}

void becomeReady(const QString& language, const QString& locale)
{
    Log::write(QString("live: %1 ready (%2)").arg(language, locale));
    const std::lock_guard lock(mutex);
    ready[language] = locale;
}

// One model serves all languages.
void install(const QString& language, const QString& locale)
{
    constexpr auto kSmall = WhisperModel::Size::Small;
    if (WhisperModel::isInstalled(kSmall))
        return becomeReady(language, locale);
    preparing.insert(language);
    Log::write("live: downloading the " + locale + " model");
    WhisperModel::startDownload(kSmall, [language, locale] {
        // Taken out on failure too: the language is then neither ready nor preparing, and the next
        // `prepare` tries again.
        preparing.erase(language);
        if (WhisperModel::isInstalled(kSmall))
            return becomeReady(language, locale);
        Log::write("live: " + locale + " model install failed — "
            + WhisperModel::downloadFailure(kSmall).value_or("no download"));
    });
}

}

bool isSupportedOS()
{
    return true;     // the program brings its own recogniser
}

void prepare(const Prefs& prefs)
{
    platform::expectMainThread();
    if (!prefs.liveTyping)
        return;
    for (const QString& language : prefs.dictationLanguages()) {
        if (locale(language) || preparing.contains(language))
            continue;
        // Such a language enters neither collection, so this is logged at each `prepare`.
        if (!SpeechModel::languageNumber(language))
            Log::write("live: no streaming model for " + language + "; it dictates on release");
        else
            install(language, wantedLocale(prefs, language));
    }
}

std::optional<QString> locale(const QString& language)
{
    const std::lock_guard lock(mutex);
    const auto found = ready.find(language);
    return found == ready.end() ? std::nullopt : std::optional(found->second);
}

}
