#include "dictation/live/LiveDictation.h"

#include <map>
#include <mutex>

#include <QFileInfo>

#include "foundation/AppPaths.h"
#include "foundation/Log.h"
#include "foundation/VoiceModel.h"
#include "recognition/SpeechModel.h"

namespace LiveDictation {

namespace {

std::mutex mutex;
std::map<QString, QString> ready;     // locales by language; guarded by the mutex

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

}

bool isSupportedOS()
{
    return true;     // the program brings its own recogniser
}

void prepare(const Prefs& prefs)
{
    if (!prefs.liveTyping)
        return;
    for (const QString& language : prefs.dictationLanguages()) {
        if (locale(language))
            continue;
        if (!SpeechModel::languageNumber(language))
            Log::write("live: no streaming model for " + language + "; it dictates on release");
        else if (QFileInfo::exists(kSupportDir + "/models/ggml-base-q8_0.bin"))
            becomeReady(language, wantedLocale(prefs, language));
    }
}

std::optional<QString> locale(const QString& language)
{
    const std::lock_guard lock(mutex);
    const auto found = ready.find(language);
    return found == ready.end() ? std::nullopt : std::optional(found->second);
}

}
