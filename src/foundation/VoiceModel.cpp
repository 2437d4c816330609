/*
 * Maps speech providers, voices and language tags to the names, ranks and word timing used for
 * choosing and showing voices. LanguageCapability answers for one language: usableVoices drops the
 * Kokoro voices while an extra is needed, and availability, best quality and the default voice
 * build on that list. The choice of an upgrade also weighs the providers' timing for the language.
 * The language and grade tables are function-local statics, filled on first use and constant
 * afterwards, while display names ask for the interface language on each call.
 */
#include "foundation/VoiceModel.h"

#include <algorithm>
#include <array>

#include "foundation/L10n.h"
#include "platform/Unicode.h"

namespace Providers {

namespace {

// The position is the provider's integer value, here and in the ranks below. The order must follow
// the enum, since fromRawValue casts a position straight back to a Provider.
constexpr std::array kRawValues { "kokoro", "apple", "supertonic" };
constexpr std::array kRanks { 0, 2, 1 };

}

QString rawValue(Provider provider)
{
    return kRawValues[size_t(provider)];
}

std::optional<Provider> fromRawValue(const QString& value)
{
    const auto found = std::find(kRawValues.begin(), kRawValues.end(), value);
    return found == kRawValues.end() ? std::nullopt : std::optional(Provider(found - kRawValues.begin()));
}

int rank(Provider provider)
{
    return kRanks[size_t(provider)];
}

bool wordTimings(Provider provider, const QString& tag)
{
    switch (provider) {
    case Provider::Kokoro:
        // The tag is lowered before its first part is looked up, so "EN-us" is found as "en".
        return ProviderRegistry::kokoroTimedLanguages().contains(ProviderRegistry::languagePart(tag.toLower()));
    case Provider::Apple:
        return true;
    case Provider::Supertonic:
        return false;
    }
    return false;
}

}

QString VoiceOption::genderLabel() const
{
    if (gender == "Female")
        return L("Female");
    if (gender == "Male")
        return L("Male");
    return gender;
}

QString VoiceOption::label() const
{
    return gender.isEmpty() ? name : name + " · " + genderLabel();
}

namespace ProviderRegistry {

namespace {

const LanguageParts& unspacedLanguages()
{
    static const LanguageParts parts { "ja", "zh", "yue", "th", "lo", "km", "my" };
    return parts;
}

QString interfaceLocale()
{
    return AppLanguages::locale(L10n::language());
}

std::optional<QString> languageAlone(const QString& tag)
{
    return platform::unicode::languageName(languagePart(tag), interfaceLocale());
}

}

const LanguageParts& kokoroTimedLanguages()
{
    static const LanguageParts parts { "en", "es", "fr", "it", "pt", "hi", "ja", "zh" };
    return parts;
}

QString languagePart(const QString& tag)
{
    // Empty parts are skipped: "pt-BR" and "-pt" both give "pt", and a tag without a hyphen comes
    // back whole.
    return tag.section('-', 0, 0, QString::SectionSkipEmpty);
}

// The code is compared as it stands, so its first part must be in lower case to be found in either
// set.
WordTiming wordTiming(Provider provider, const QString& code, const LanguageParts& kokoroTimed)
{
    const QString part = languagePart(code);
    switch (provider) {
    case Provider::Kokoro:
        return kokoroTimed.contains(part) ? WordTiming::Words : WordTiming::Block;
    case Provider::Apple:
        return WordTiming::Words;
    case Provider::Supertonic:
        return unspacedLanguages().contains(part) ? WordTiming::Block : WordTiming::Words;
    }
    return WordTiming::None;
}

const QHash<QChar, QString>& kokoroPrefixes()
{
    static const QHash<QChar, QString> locales { { 'a', "en-US" }, { 'b', "en-GB" }, { 'e', "es-ES" }, { 'f', "fr-FR" },
        { 'h', "hi-IN" }, { 'i', "it-IT" }, { 'j', "ja-JP" }, { 'p', "pt-BR" }, { 'z', "zh-CN" } };
    return locales;
}

QString languageForKokoroVoice(const QString& voice)
{
    // "zf_xiaobei" gives "zh-CN" by its 'z'. An empty name has no front() to read, so it looks up
    // the null character instead and gets "en-GB", as an unknown letter does.
    return kokoroPrefixes().value(voice.isEmpty() ? QChar() : voice.front(), "en-GB");
}

QString displayName(const QString& tag)
{
    // Falls back from the name of the full tag to that of the language alone, and last to the tag
    // itself.
    const auto whole = platform::unicode::localeName(tag, interfaceLocale());
    return platform::unicode::capitalized(whole ? *whole : languageAlone(tag).value_or(tag), interfaceLocale());
}

QString menuName(const QString& tag)
{
    return platform::unicode::capitalized(shortName(tag), interfaceLocale());
}

QString shortName(const QString& tag)
{
    const auto name = languageAlone(tag);
    // The fallback cannot loop, because displayName calls languageAlone and not shortName.
    return name ? *name : displayName(tag);
}

}

std::vector<VoiceOption> LanguageCapability::usableVoices() const
{
    std::vector<VoiceOption> usable = voices;
    if (needsExtra)
        std::erase_if(usable, [](const VoiceOption& voice) { return voice.provider == Provider::Kokoro; });
    return usable;
}

bool LanguageCapability::isAvailable() const
{
    return !usableVoices().empty();
}

int LanguageCapability::bestQuality() const
{
    // Stays 0 without usable voices, which therefore never passes the test for 1 in
    // offersMacOSUpgrade.
    int best = 0;
    for (const VoiceOption& voice : usableVoices())
        best = std::max(best, voice.quality);
    return best;
}

bool LanguageCapability::offersMacOSUpgrade(const VoiceOption& chosen) const
{
    // The best usable voice of any provider counts: one of quality 2 ends the offer, even when the
    // chosen voice has quality 1.
    return chosen.provider == Provider::Apple && hasUpgrade && bestQuality() == 1;
}

std::optional<VoiceOption> LanguageCapability::defaultVoice() const
{
    const std::vector<VoiceOption> usable = usableVoices();
    if (usable.empty())
        return std::nullopt;
    // The first voice of the preferred provider wins, so the order of `voices` matters, also for
    // the fallback to the front.
    const auto wanted = std::find_if(
        usable.begin(), usable.end(), [this](const VoiceOption& voice) { return voice.provider == preferred; });
    return wanted == usable.end() ? usable.front() : *wanted;
}

VoiceUpgrade LanguageCapability::upgrade(const VoiceOption& chosen) const
{
    if (needsExtra) {
        if (chosen.provider == Provider::Kokoro)
            return {};
        // Equal timing is enough, as when both give Words. The comparison uses the enum's values
        // and so depends on the order of WordTiming. When it fails, the system upgrade below is
        // still considered.
        if (timing(Provider::Kokoro) >= timing(chosen.provider))
            return { VoiceUpgrade::Kind::InApp, *needsExtra };
    }
    if (offersMacOSUpgrade(chosen))
        return { VoiceUpgrade::Kind::System, {} };
    return {};
}

WordTiming LanguageCapability::timing(Provider provider) const
{
    return ProviderRegistry::wordTiming(provider, code, kokoroTimed);
}

namespace KokoroGrade {

namespace {

// From F (0) over F+, D- and so on to A (12); nothing is graded F, B or B+.
enum Grade { FPlus = 1, DMinus, D, DPlus, CMinus, C, CPlus, BMinus, AMinus = 11, A };

const QHash<QString, Grade>& grades()
{
    static const QHash<QString, Grade> table {
        { "af_heart", A },
        { "af_bella", AMinus },
        { "af_nicole", BMinus }, { "bf_emma", BMinus }, { "ff_siwis", BMinus },
        { "af_aoede", CPlus }, { "af_kore", CPlus }, { "af_sarah", CPlus }, { "am_fenrir", CPlus },
        { "am_michael", CPlus }, { "am_puck", CPlus }, { "jf_alpha", CPlus },
        { "af_alloy", C }, { "af_nova", C }, { "bf_isabella", C }, { "bm_fable", C }, { "bm_george", C },
        { "jf_gongitsune", C }, { "jf_tebukuro", C }, { "hf_alpha", C }, { "hf_beta", C }, { "hm_omega", C },
        { "hm_psi", C }, { "if_sara", C }, { "im_nicola", C },
        { "af_sky", CMinus }, { "jf_nezumi", CMinus }, { "jm_kumo", CMinus },
        { "bm_lewis", DPlus },
        { "af_jessica", D }, { "af_river", D }, { "am_echo", D }, { "am_eric", D }, { "am_liam", D }, { "am_onyx", D },
        { "bf_alice", D }, { "bf_lily", D }, { "bm_daniel", D }, { "zf_xiaobei", D }, { "zf_xiaoni", D },
        { "zf_xiaoxiao", D }, { "zf_xiaoyi", D }, { "zm_yunjian", D }, { "zm_yunxi", D }, { "zm_yunxia", D },
        { "zm_yunyang", D },
        { "am_santa", DMinus },
        { "am_adam", FPlus },
    };
    return table;
}

}

int rank(const QString& voice)
{
    // A voice that the table does not list counts as C (6), so isGood accepts it.
    return grades().value(voice, C);
}

bool isGood(const QString& voice)
{
    // The line runs between D+ (4) and C- (5): "bm_lewis" fails and "af_sky" passes.
    return rank(voice) > DPlus;
}

}
