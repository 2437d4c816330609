/*
 * Builds the list of languages and their voices by merging what the speech engine reports with the
 * system's voices. discover asks the engine, falls back to the saved list, joins both sources by
 * language tag and lets capability choose and order the voices of each language; discoverAsync
 * does this in the background and delivers on the main thread. The Supertonic languages, the count
 * of finished discoveries and the test gate are shared between threads under one mutex.
 */
#include "engine/VoiceDiscovery.h"

#include <algorithm>
#include <map>
#include <mutex>

#include <QJsonArray>
#include <QJsonDocument>

#include "engine/EngineControl.h"
#include "engine/TTSClient.h"
#include "foundation/AppPaths.h"
#include "foundation/voices/LanguageList.h"
#include "foundation/voices/SystemVoices.h"
#include "platform/tasks/MainLoop.h"

namespace ProviderRegistry {

namespace {

std::mutex mutex;     // guards what follows
std::set<QString> supertonic;
int finished = 0;
std::optional<platform::Signal> testGate;

// Nothing means that no valid answer came, which sends the caller to the saved list. An empty
// array is a valid answer and does not.
std::optional<QJsonArray> askEngine(double timeout)
{
    if (!TTSClient::isUp())
        return std::nullopt;
    const platform::HttpReply reply = EngineControl::ask("GET", "/languages", {}, timeout);
    if (reply.status != 200)
        return std::nullopt;
    const QJsonValue languages = QJsonDocument::fromJson(reply.body)["languages"];
    return LanguageList::isList(languages) ? std::optional(languages.toArray()) : std::nullopt;
}

struct EngineList {
    QJsonArray languages;
    bool fromCache = false;
};

EngineList engineLanguages(double timeout)
{
    if (const std::optional<QJsonArray> languages = askEngine(timeout)) {
        // An empty answer is passed on but not saved, so the last useful list survives for a time
        // when the engine is down.
        if (!languages->isEmpty())
            LanguageList::keep(*languages);
        return { *languages, false };
    }
    const std::optional<QJsonArray> saved = LanguageList::cached();
    // Marked as cached only if it holds something; with no saved list the result is simply empty.
    return { saved.value_or(QJsonArray()), saved && !saved->isEmpty() };
}

struct EngineVoices {
    std::vector<VoiceOption> voices;
    std::optional<QString> extra;
};

// By language tag; the list may name the same one for each provider.
std::map<QString, EngineVoices> byCode(const std::vector<EngineLanguage>& list)
{
    std::map<QString, EngineVoices> languages;
    for (const EngineLanguage& entry : list) {
        EngineVoices& language = languages[entry.code];
        std::ranges::copy(entry.voices, std::back_inserter(language.voices));
        // One entry that needs an extra marks the whole language, and a later entry without one
        // does not clear it.
        if (entry.needsExtra)
            language.extra = entry.needsExtra;
    }
    return languages;
}

// Voices that still wait for an extra do not count, so the system's Japanese voices stay until the
// engine can really speak.
bool speaksJapanese(const EngineLanguage& entry)
{
    return isJapanese(entry.code) && !entry.voices.empty() && !entry.needsExtra;
}

void rememberSupertonic(const std::vector<EngineLanguage>& list)
{
    std::set<QString> languages;
    for (const EngineLanguage& entry : list) {
        if (entry.provider == Provider::Supertonic)
            languages.insert(languagePart(entry.code));
    }
    const std::lock_guard lock(mutex);
    // An empty result, as from an engine that is down with nothing saved, leaves the languages
    // known so far in place.
    if (!languages.empty())
        supertonic = languages;
}

}

bool isJapanese(const QString& tag)
{
    return languagePart(tag) == "ja";
}

Discovery discover(double timeout)
{
    std::map<QString, std::vector<VoiceOption>> apple = appleVoices();
    const EngineList answer = engineLanguages(timeout);
    const std::vector<EngineLanguage> list = LanguageList::parse(answer.languages);
    rememberSupertonic(list);
    std::map<QString, EngineVoices> engine = byCode(list);
    // Must come before the loop below, which would otherwise add the system's Japanese tags to the
    // result again.
    if (std::ranges::any_of(list, speaksJapanese))
        std::erase_if(apple, [](const auto& entry) { return isJapanese(entry.first); });
    // Adds languages that only the system speaks, with no engine voices. Tags the engine already
    // has are left as they are.
    for (const auto& [tag, voices] : apple)
        engine.try_emplace(tag);

    Discovery found { {}, answer.fromCache };
    for (const auto& [code, language] : engine) {
        const auto system = apple.find(code);
        found.languages.push_back(capability(code, displayName(code), language.voices,
            system == apple.end() ? std::vector<VoiceOption>() : system->second, language.extra,
            offersAppleUpgrade(code)));
    }
    // Languages are grouped by the rank of their preferred provider and ordered by name within a
    // group.
    std::ranges::stable_sort(found.languages, {}, [](const LanguageCapability& language) {
        return std::pair(Providers::rank(language.preferred), language.name);
    });
    return found;
}

void discoverAsync(std::function<void(const Discovery&)> done)
{
    platform::inBackground([done = std::move(done)] {
        const Discovery found = discover();
        std::optional<platform::Signal> gate;
        {
            const std::lock_guard lock(mutex);
            ++finished;
            // Copied under the lock and waited for outside it, so that a closed gate does not
            // block the other functions that need the mutex. The discovery has been counted by
            // then, though its result is not yet delivered.
            gate = testGate;
        }
        if (gate)
            gate->wait();
        platform::onMain([done, found] { done(found); });
    });
}

LanguageCapability capability(const QString& code, const QString& name, const std::vector<VoiceOption>& engine,
    const std::vector<VoiceOption>& apple, const std::optional<QString>& extra, bool hasUpgrade,
    const LanguageParts& kokoroTimed)
{
    const auto timing = [&](Provider provider) { return wordTiming(provider, code, kokoroTimed); };
    // Apple is only the starting value for the preferred provider; it remains when the language
    // has no usable voice.
    LanguageCapability language { code, name, engine, Provider::Apple, extra, hasUpgrade, kokoroTimed };

    // Kokoro sounds better; Supertonic stays where it alone speaks now or times its words better.
    const bool kokoroSpeaks = !extra && std::ranges::count(engine, Provider::Kokoro, &VoiceOption::provider) > 0;
    // While an extra is missing, kokoroSpeaks is false even if Kokoro voices are listed, and the
    // Supertonic voices stay. Equal timing is enough for Kokoro to replace them.
    if (kokoroSpeaks && timing(Provider::Kokoro) >= timing(Provider::Supertonic))
        std::erase_if(language.voices, [](const VoiceOption& voice) { return voice.provider == Provider::Supertonic; });
    std::ranges::copy(apple, std::back_inserter(language.voices));

    // The finest word times win, then the better sound.
    const auto merit = [&](const VoiceOption& voice) {
        // The rank is negated because the largest pair wins while a lower rank is better: at equal
        // timing, ranks 0 and 1 become 0 and -1, and the first wins.
        return std::pair(timing(voice.provider), -Providers::rank(voice.provider));
    };
    const std::vector<VoiceOption> usable = language.usableVoices();
    // The maximum of an empty range is undefined, hence the check.
    if (!usable.empty())
        language.preferred = std::ranges::max(usable, {}, merit).provider;

    // Sorted by provider first, then with the higher Kokoro grade ahead; equal voices keep their
    // order. Word timing plays no part here, so the first voice need not come from the preferred
    // provider.
    std::ranges::stable_sort(language.voices, {}, [](const VoiceOption& voice) {
        return std::pair(Providers::rank(voice.provider), -KokoroGrade::rank(voice.id));
    });
    return language;
}

std::set<QString> supertonicLanguages()
{
    const std::lock_guard lock(mutex);
    return supertonic;
}

int discoveries()
{
    const std::lock_guard lock(mutex);
    return finished;
}

void setTestGate(const std::optional<platform::Signal>& gate)
{
    const std::lock_guard lock(mutex);
    testGate = gate;
}

}
