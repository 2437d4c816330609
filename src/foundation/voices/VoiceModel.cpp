/*
 * Holds the rules by which voices are named, timed, ranked and offered. Provider names and ranks
 * come from tables indexed by the enum, and language rules look only at the part of a tag before
 * the region. LanguageCapability builds on both: its choices start from usableVoices, which hides
 * Kokoro voices while a package is still needed, and its upgrade offer weighs word timing before
 * voice quality. A separate table grades the Kokoro voices by identifier.
 */
#include "foundation/voices/VoiceModel.h"

#include <algorithm>
#include <array>

#include "foundation/text/L10n.h"
#include "platform/text/Unicode.h"

namespace Providers {

namespace {

// Both arrays are indexed by the value of Provider, so their order must follow the enum's. The
// ranks put Kokoro first, Supertonic second and Apple last.
constexpr std::array kRawValues { "kokoro", "apple", "supertonic" };
constexpr std::array kRanks { 0, 2, 1 };

}

QString rawValue(Provider provider)
{
    return kRawValues[size_t(provider)];
}

std::optional<Provider> fromRawValue(const QString& value)
{
    // The position found is the enum value itself. The comparison minds case, so "Kokoro" gives
    // none.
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
        // The tag is lowercased because the set holds lowercase parts: "EN-US" is looked up as
        // "en".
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
    // Empty sections are skipped, and a tag without a hyphen comes back whole. The case is left as
    // it is.
    return tag.section('-', 0, 0, QString::SectionSkipEmpty);
}

bool isSameLanguage(const QString& tag, const QString& other)
{
    return languagePart(tag) == languagePart(other);
}

WordTiming wordTiming(Provider provider, const QString& code, const LanguageParts& kokoroTimed)
{
    const QString part = languagePart(code);
    switch (provider) {
    case Provider::Kokoro:
        return kokoroTimed.contains(part) ? WordTiming::Words : WordTiming::Block;
    case Provider::Apple:
        return WordTiming::Words;
    case Provider::Supertonic:
        // For languages written without spaces between words Supertonic times only blocks; "ja-JP"
        // gives Block and "de-DE" gives Words.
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
    // The first letter of the identifier tells the language, so "af_heart" gives "en-US". An empty
    // identifier looks up a null character, which is not in the table, and like an unknown letter
    // ends at "en-GB".
    return kokoroPrefixes().value(voice.isEmpty() ? QChar() : voice.front(), "en-GB");
}

QString displayName(const QString& tag)
{
    // Three names are tried in turn: the one of the whole tag, the one of its language alone, and
    // last the bare tag, so there is something to show for an unknown tag too.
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
    return name ? *name : displayName(tag);
}

}

std::vector<VoiceOption> LanguageCapability::usableVoices() const
{
    std::vector<VoiceOption> usable = voices;
    // Only Kokoro voices wait for the package; those of the other providers stay usable.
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
    // Engine voices have quality 0, so a result of 0 means that no system voice is usable here.
    int best = 0;
    for (const VoiceOption& voice : usableVoices())
        best = std::max(best, voice.quality);
    return best;
}

bool LanguageCapability::offersMacOSUpgrade(const VoiceOption& chosen) const
{
    // Once a single voice of quality 2 or 3 is usable, the best is no longer 1 and the offer ends,
    // even if the chosen voice itself is a plain one.
    return chosen.provider == Provider::Apple && hasUpgrade && bestQuality() == 1;
}

std::optional<VoiceOption> LanguageCapability::defaultVoice() const
{
    const std::vector<VoiceOption> usable = usableVoices();
    if (usable.empty())
        return std::nullopt;
    // The first voice of the preferred provider wins, so the order of the list matters. Without
    // one the first usable voice is taken.
    const auto wanted = std::find_if(
        usable.begin(), usable.end(), [this](const VoiceOption& voice) { return voice.provider == preferred; });
    return wanted == usable.end() ? usable.front() : *wanted;
}

VoiceUpgrade LanguageCapability::upgrade(const VoiceOption& chosen) const
{
    if (needsExtra) {
        if (chosen.provider == Provider::Kokoro)
            return {};
        // The package is offered only if Kokoro would time words at least as finely as the chosen
        // voice. For "en-US" Kokoro reaches Words and is offered over an Apple voice; for "ko-KR"
        // it has only Block, so an Apple voice falls through to the system's offer.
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

struct Graded {
    Grade grade;
    const char* voices;
};

constexpr Graded kGraded[] = {
    { A, "af_heart" },
    { AMinus, "af_bella" },
    { BMinus, "af_nicole bf_emma ff_siwis" },
    { CPlus, "af_aoede af_kore af_sarah am_fenrir am_michael am_puck jf_alpha" },
    { C,
        "af_alloy af_nova bf_isabella bm_fable bm_george jf_gongitsune jf_tebukuro hf_alpha hf_beta "
        "hm_omega hm_psi if_sara im_nicola" },
    { CMinus, "af_sky jf_nezumi jm_kumo" },
    { DPlus, "bm_lewis" },
    { D,
        "af_jessica af_river am_echo am_eric am_liam am_onyx bf_alice bf_lily bm_daniel zf_xiaobei "
        "zf_xiaoni zf_xiaoxiao zf_xiaoyi zm_yunjian zm_yunxi zm_yunxia zm_yunyang" },
    { DMinus, "am_santa" },
    { FPlus, "am_adam" },
};

const QHash<QString, Grade>& grades()
{
    static const QHash<QString, Grade> table = [] {
        QHash<QString, Grade> grades;
        // The identifiers of a grade are parted by single spaces, and each becomes a key of its
        // own.
        for (const auto& [grade, voices] : kGraded)
            for (const QString& voice : QString(voices).split(' '))
                grades.insert(voice, grade);
        return grades;
    }();
    return table;
}

}

int rank(const QString& voice)
{
    // An ungraded voice counts as C, which is 6, and so passes isGood.
    return grades().value(voice, C);
}

bool isGood(const QString& voice)
{
    // Good starts at C-: af_sky has 5 and passes, bm_lewis has 4 and does not.
    return rank(voice) > DPlus;
}

}
