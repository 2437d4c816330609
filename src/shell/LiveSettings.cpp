/*
 * Keeps two sets of settings: the record, which is saved, and the ones that count for readings,
 * which are the record with this run's voice and speed laid over it. A change to the record saves
 * it, drops an override that it replaces and derives the reading settings again. Window frames go
 * another way: they are written straight into the record and saved after a short quiet time.
 */
#include "shell/LiveSettings.h"

#include <algorithm>

#include "engine/VoiceCatalog.h"
#include "foundation/Log.h"
#include "foundation/SystemVoices.h"

namespace {

// The language and provider of any voice that can be named, also before the catalogue is there.
std::optional<LanguagePref> languageFor(const QString& voice, const std::vector<LanguagePref>& declared)
{
    if (const auto found = VoiceCatalog::shared().lookup(voice))
        return LanguagePref { found->first, found->second.provider, voice };
    if (const auto tag = ProviderRegistry::installedAppleVoiceLanguage(voice))
        return LanguagePref { *tag, Provider::Apple, voice };

    // A name such as st_de_F1 carries its language in the middle. When the user has declared the
    // same language, the code of that entry is taken instead, so that the voice fits the entry
    // already there.
    const QStringList pieces = voice.split('_');
    if (pieces.size() == 3 && pieces[0] == "st") {
        const auto same = std::ranges::find_if(
            declared, [&](const auto& entry) { return ProviderRegistry::isSameLanguage(entry.code, pieces[1]); });
        return LanguagePref { same == declared.end() ? pieces[1] : same->code, Provider::Supertonic, voice };
    }
    if (pieces.size() == 2 && pieces[0].size() == 2)
        return LanguagePref { ProviderRegistry::languageForKokoroVoice(voice), Provider::Kokoro, voice };
    return std::nullopt;
}

}

LiveSettings::LiveSettings(Prefs prefs, std::function<void(const Prefs&)> save)
    : Watched(std::move(prefs))
    , m_save(std::move(save))
{
    m_observations = {
        observe([this] { this->save(); }),
        observe([this] { m_runSpeed.reset(); }, &Prefs::speed),
        observe([this] { m_runVoice.reset(); }, &Prefs::languages, &Prefs::voice),
        follow([this] { deriveForReading(); }),
        observe([this] { preferJapaneseOfEngine(); }, &Prefs::languages),
        platform::observe(kVoiceCatalogChanged, [this] { preferJapaneseOfEngine(); }),
    };
}

void LiveSettings::chooseVoice(const QString& id)
{
    const auto found = VoiceCatalog::shared().lookup(id);
    if (!found)
        return;
    const LanguagePref chosen { found->first, found->second.provider, id };
    m_runVoice.reset();
    change([&](Prefs& prefs) { prefs.declare(withVoice(prefs.languages, chosen)); });
    deriveForReading();     // also when only this run had another voice
}

void LiveSettings::preferJapaneseOfEngine()
{
    // The change below comes back here through the observer on the languages. The comparison ends
    // that round as soon as the catalogue returns the list unchanged.
    const std::vector<LanguagePref> languages = VoiceCatalog::shared().withJapaneseOfEngine(m_record.languages);
    if (languages != m_record.languages)
        change([&](Prefs& prefs) { prefs.declare(languages); });
}

void LiveSettings::chooseSpeed(double speed)
{
    // Not left to the observer on the speed: when the chosen speed equals the saved one, there may
    // be no change to tell of, yet this run's speed must still go.
    m_runSpeed.reset();
    set(&Prefs::speed, speed);
    deriveForReading();
}

void LiveSettings::useForThisRun(const std::optional<QString>& voice, const std::optional<double>& speed)
{
    // A speed that is not given leaves the one from an earlier call in force.
    if (speed)
        m_runSpeed = speed;
    if (const auto language = voice ? languageFor(*voice, m_record.languages) : std::nullopt)
        m_runVoice = language;
    else if (voice)
        Log::write("reading: unknown voice, using the settings");
    deriveForReading();
}

void LiveSettings::deriveForReading()
{
    m_forReading.change([this](Prefs& prefs) {
        // Starts from a fresh copy of the record, so an override that was dropped leaves no trace.
        prefs = m_record;
        prefs.speed = m_runSpeed.value_or(prefs.speed);
        if (!m_runVoice)
            return;
        prefs.languages = withVoice(prefs.languages, *m_runVoice);
        // Relies on a new language being added at the end: with en and de declared, a French voice
        // gives en, de, fr, and the rotation makes that fr, en, de.
        if (prefs.languages.size() > m_record.languages.size())     // a language of its own comes first
            std::rotate(prefs.languages.begin(), prefs.languages.end() - 1, prefs.languages.end());
    });
}

void LiveSettings::rememberFrame(QString Prefs::*field, const QString& frame)
{
    constexpr double kQuiet = 0.5;
    // Written past change, so no observer runs for it. Another frame within the half second puts a
    // new timer in place of the waiting one.
    m_record.*field = frame;
    m_frameTimer = platform::after(kQuiet, [this] { save(); });
}

void LiveSettings::saveWaitingFrame()
{
    if (m_frameTimer)
        save();
}

void LiveSettings::save()
{
    // The whole record is written, a waiting frame included, so nothing is left for the timer or
    // for saveWaitingFrame to do.
    m_frameTimer.reset();
    m_save(m_record);
}
