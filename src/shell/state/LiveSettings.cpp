/*
 * Holds the saved settings and derives from them a second record for the panel's readings, in
 * which a voice and speed for this run take precedence. Each change saves the record, drops run
 * values that it overrides, and then derives the second record anew. Picks by the user and the
 * arrival of the engine's voices go through the same change. Window frames alone bypass it and are
 * saved after a pause.
 */
#include "shell/state/LiveSettings.h"

#include <algorithm>

#include "engine/TTSClient.h"
#include "engine/VoiceCatalog.h"
#include "foundation/Log.h"
#include "foundation/voices/SystemVoices.h"

namespace {

// The language and provider of any voice that can be named, also before the catalogue is there.
std::optional<LanguagePref> languageFor(const QString& voice, const std::vector<LanguagePref>& declared)
{
    // The catalogue is asked first, because the later steps go only by the form of the name.
    if (const auto found = VoiceCatalog::shared().lookup(voice))
        return LanguagePref { found->first, found->second.provider, voice };
    if (const auto tag = ProviderRegistry::installedAppleVoiceLanguage(voice))
        return LanguagePref { *tag, Provider::Apple, voice };

    const QStringList pieces = voice.split('_');
    if (pieces.size() == 3 && pieces[0] == "st") {
        // For "st_pt_x" with "pt-BR" declared as the same language, the declared code is kept, so
        // the voice goes to that entry and no second one for "pt" is added.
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
    // The order counts, as observers are told in the order they came. The run values must be reset
    // before `deriveForReading`, or the derived record would keep the voice or speed that was just
    // replaced. `follow` also fills that record for the first time.
    m_observations = {
        observe([this] { this->save(); }),
        observe([this] { m_runSpeed.reset(); }, &Prefs::speed),
        observe([this] { m_runVoice.reset(); }, &Prefs::languages, &Prefs::voice),
        follow([this] { deriveForReading(); }),
        observe([this] { preferEngineVoices(); }, &Prefs::languages),
        platform::observe(kVoiceCatalogChanged, [this] { preferEngineVoices(); }),
    };
}

void LiveSettings::chooseVoice(const QString& id)
{
    const auto found = VoiceCatalog::shared().lookup(id);
    if (!found)
        return;
    LanguagePref chosen { found->first, found->second.provider, id };
    // If a declared region of the language offers the voice, too, the voice is set for that one and no region is added.
    const auto offersIt = [&](const LanguagePref& declared) {
        return std::ranges::count(VoiceCatalog::shared().voices(declared.code, { id }), id, &VoiceOption::id) > 0;
    };
    const auto sharing = std::ranges::find_if(m_record.languages, offersIt);
    // If the catalogue files the voice under "en-US" and only "en-GB" is declared but offers it,
    // it is set for "en-GB". If "en-US" is declared as well, the voice stays there.
    if (sharing != m_record.languages.end()
        && !std::ranges::count(m_record.languages, chosen.code, &LanguagePref::code))
        chosen.code = sharing->code;
    // Picking the voice that is already saved changes no field, so no observer would clear this
    // run's voice.
    m_runVoice.reset();
    change([&](Prefs& prefs) { prefs.declare(withVoice(prefs.languages, chosen)); });
    deriveForReading();     // also needed when the settings have not changed, but this run had another voice
}

// The system's voices read until all natural voices are there. Then every language moves to these, but only once: what
// the user picks afterwards stays.
void LiveSettings::preferEngineVoices()
{
    const VoiceCatalog& catalogue = VoiceCatalog::shared();
    const bool areNew = !m_record.naturalVoicesAdopted && catalogue.hasEngineVoices() && TTSClient::isSetupComplete();
    const std::vector<LanguagePref> languages = catalogue.withEngineVoices(m_record.languages, areNew);
    if (!areNew && languages == m_record.languages)
        return;
    if (areNew)
        Log::write("voices: the natural ones are there");
    // Changed languages call this function again through their observer. As both fields change
    // together, that call finds the adoption already noted and does not repeat it.
    change([&](Prefs& prefs) {
        prefs.naturalVoicesAdopted |= areNew;
        if (languages != prefs.languages)
            prefs.declare(languages);
    });
}

void LiveSettings::chooseSpeed(double speed)
{
    m_runSpeed.reset();
    set(&Prefs::speed, speed);
    deriveForReading();
}

void LiveSettings::useForThisRun(const std::optional<QString>& voice, const std::optional<double>& speed)
{
    // A value that is not given leaves the one from an earlier call in force.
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
    // Starts from the saved record each time, so a run value that was reset leaves no trace.
    m_forReading.change([this](Prefs& prefs) {
        prefs = m_record;
        prefs.speed = m_runSpeed.value_or(prefs.speed);
        if (!m_runVoice)
            return;
        prefs.languages = withVoice(prefs.languages, *m_runVoice);
        // With English and German declared and a French voice for this run, the list grows from
        // two to three, and the rotation moves French from the end to the front.
        if (prefs.languages.size() > m_record.languages.size())     // a language that is not declared comes first
            std::rotate(prefs.languages.begin(), prefs.languages.end() - 1, prefs.languages.end());
    });
}

void LiveSettings::rememberFrame(QString Prefs::*field, const QString& frame)
{
    constexpr double kQuiet = 0.5;
    // Written straight to the record, past `change`, so that no observer runs.
    m_record.*field = frame;
    // Each frame restarts the wait: frames at 0, 0.1 and 0.2 seconds lead to one save at 0.7.
    m_frameTimer = platform::after(kQuiet, [this] { save(); });
}

void LiveSettings::saveWaitingFrame()
{
    if (m_frameTimer)
        save();
}

void LiveSettings::save()
{
    // Each save writes the whole record, a waiting frame included, so the timer has nothing left
    // to do.
    m_frameTimer.reset();
    m_save(m_record);
}
