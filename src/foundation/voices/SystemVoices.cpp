/*
 * Groups the system's installed voices by language tag, picks the best one for a tag, looks single
 * voices up by identifier, and finds a ready Kokoro voice in the cached engine list. Raw system
 * voices become VoiceOption values through option. The grouping first drops those that isUsable
 * refuses, while the lookups by identifier do not filter. bestAppleVoice relies on the order that
 * appleVoices leaves in each group.
 */
#include "foundation/voices/SystemVoices.h"

#include <algorithm>
#include <tuple>

#include <QHash>
#include <QJsonArray>

#include "foundation/Log.h"
#include "foundation/voices/LanguageList.h"
#include "platform/text/Unicode.h"

namespace ProviderRegistry {

namespace {

using platform::SystemVoice;

// Old voices do not say what they sound like.
QString legacyGender(const QString& name)
{
    static const QHash<QString, QString> genders { { "Agnes", "Female" }, { "Kathy", "Female" },
        { "Princess", "Female" }, { "Vicki", "Female" }, { "Victoria", "Female" }, { "Albert", "Male" },
        { "Bruce", "Male" }, { "Fred", "Male" }, { "Junior", "Male" }, { "Ralph", "Male" } };
    // A name outside the table gives an empty string, and the voice's label then shows the name
    // alone.
    return genders.value(name);
}

VoiceOption option(const SystemVoice& voice)
{
    const bool isFemale = voice.gender == SystemVoice::Gender::Female;
    const bool isUnknown = voice.gender == SystemVoice::Gender::Unspecified;
    const QString gender = isUnknown ? legacyGender(voice.name) : isFemale ? "Female" : "Male";
    return { voice.identifier, voice.name, Provider::Apple, voice.quality, gender, std::nullopt };
}

bool isUsable(const SystemVoice& voice)
{
    return !voice.novelty && !voice.identifier.startsWith("com.apple.eloquence.");
}

bool isBetter(const VoiceOption& a, const VoiceOption& b)
{
    // Higher quality comes first, then the name in rising order, because the qualities are swapped
    // between the two sides and the names are not. Zoe of quality 3 precedes Ava of quality 2, as
    // (2, Zoe) is less than (3, Ava).
    return std::tie(b.quality, a.name) < std::tie(a.quality, b.name);
}

std::optional<SystemVoice> installed(const QString& identifier)
{
    for (const SystemVoice& voice : platform::systemVoices())
        if (voice.identifier == identifier)
            return voice;
    return std::nullopt;
}

}

std::map<QString, std::vector<VoiceOption>> appleVoices(const std::vector<SystemVoice>& installed)
{
    std::map<QString, std::vector<VoiceOption>> voices;
    for (const SystemVoice& voice : installed)
        if (isUsable(voice))
            voices[voice.language].push_back(option(voice));
    for (auto& [tag, ofTag] : voices)
        std::stable_sort(ofTag.begin(), ofTag.end(), isBetter);
    return voices;
}

std::optional<QString> bestAppleVoice(const QString& tag, const std::vector<SystemVoice>& installed)
{
    auto voices = appleVoices(installed);
    std::erase_if(voices, [&](const auto& entry) { return languagePart(entry.first) != languagePart(tag); });
    if (voices.empty())
        return std::nullopt;
    // For a region without a voice the region with most speakers comes first, such as the United States for English.
    const QString home = platform::unicode::withLikelyRegion(languagePart(tag));
    // The smallest key wins, and false sorts before true: the exact tag first, then the higher
    // quality, then the home region, then the name. With no voice for en-NZ, an en-GB voice of
    // quality 3 beats an en-US one of quality 2; at equal quality the home region decides.
    return std::ranges::min_element(voices, {},
        [&](const auto& entry) {
            // A group comes into being only when a voice is put into it, so it has a front, and
            // sorting has made that its best.
            const VoiceOption& best = entry.second.front();
            return std::tuple(entry.first != tag, -best.quality, entry.first != home, best.name);
        })
        ->second.front()
        .id;
}

bool offersAppleUpgrade(const QString&)
{
    // The initializer runs once, so the log gets a single line however often this is asked.
    static const bool offers = [] {
        Log::write("languages: the system has no better voices to download");
        return false;
    }();
    return offers;
}

std::optional<VoiceOption> installedAppleVoice(const QString& identifier)
{
    const auto voice = installed(identifier);
    return voice ? std::optional(option(*voice)) : std::nullopt;
}

std::optional<QString> installedAppleVoiceLanguage(const QString& identifier)
{
    const auto voice = installed(identifier);
    return voice ? std::optional(voice->language) : std::nullopt;
}

std::optional<std::pair<QString, QString>> cachedKokoroVoice(const QString& languagePrefix)
{
    for (const QJsonValue& language : LanguageList::cached().value_or(QJsonArray())) {
        const QString code = language["code"].toString();
        const QJsonValue voices = language["voices"];
        const QJsonValue first = voices[0]["id"];
        // An entry without a provider counts as Kokoro's, as in LanguageList::parse. Only its
        // first voice is looked at.
        const bool isKokoro = language["provider"].toString("kokoro") == "kokoro";
        const bool isReady = language["needs_extra"].isUndefined() && LanguageList::isList(voices) && first.isString();
        if (language["code"].isString() && isSameLanguage(code, languagePrefix) && isKokoro && isReady)
            return std::pair(code, first.toString());
    }
    return std::nullopt;
}

}
