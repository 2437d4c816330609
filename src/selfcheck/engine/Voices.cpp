#include <algorithm>
#include <deque>

#include "engine/VoiceCatalog.h"
#include "engine/VoiceDiscovery.h"
#include "foundation/SystemVoices.h"
#include "foundation/VoiceModel.h"
#include "panel/voices/VoicePickerButton.h"
#include "reading/RunSynthesizer.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/UnitTests.h"

using ProviderRegistry::capability;
using UnitTests::check;

namespace {

const VoiceOption kCompactKyoko { "com.apple.voice.compact.ja-JP.Kyoko", "Kyoko", Provider::Apple, 1, {}, {} };
const VoiceOption kEnhancedKyoko { "com.apple.voice.enhanced.ja-JP.Kyoko", "Kyoko", Provider::Apple, 2, {}, {} };
const VoiceOption kAlpha { "jf_alpha", "Alpha", Provider::Kokoro, 0, {}, {} };
const VoiceOption kKoreanFemale { "st_ko_F1", "Female 1", Provider::Supertonic, 0, {}, {} };
const VoiceOption kSamantha { "com.apple.voice.compact.en-US.Samantha", "Samantha", Provider::Apple, 1, {}, {} };
const VoiceOption kHeart { "af_heart", "Heart", Provider::Kokoro, 0, {}, {} };
const VoiceOption kEnglishAria { "st_en_F1", "Aria", Provider::Supertonic, 0, {}, {} };
const VoiceOption kXiaobei { "zf_xiaobei", "Xiaobei", Provider::Kokoro, 0, {}, {} };
const VoiceOption kTingting { "com.apple.voice.compact.zh-CN.Tingting", "Tingting", Provider::Apple, 1, {}, {} };

const VoiceUpgrade kNoOffer;
const VoiceUpgrade kSystemOffer { VoiceUpgrade::Kind::System, {} };

VoiceUpgrade inApp(const QString& extra)
{
    return { VoiceUpgrade::Kind::InApp, extra };
}

QString named(const VoiceUpgrade& offer)
{
    switch (offer.kind) {
    case VoiceUpgrade::Kind::None:
        return "none";
    case VoiceUpgrade::Kind::System:
        return "system";
    case VoiceUpgrade::Kind::InApp:
        return "inApp(extra: \"" + offer.extra + "\")";
    }
    return {};
}

void betterVoiceOffers()
{
    const LanguageCapability japanese { "ja-JP", "Japanese", { kAlpha, kCompactKyoko }, Provider::Kokoro, {}, true };
    const LanguageCapability korean { "ko-KR", "Korean", { kCompactKyoko }, Provider::Apple, {}, false };
    check("no system-voice prompt when an engine voice is chosen", !japanese.offersMacOSUpgrade(kAlpha));
    check("system-voice prompt when a basic system voice is chosen", japanese.offersMacOSUpgrade(kCompactKyoko));
    check("no prompt where Apple has no better voice", !korean.offersMacOSUpgrade(kCompactKyoko));

    const LanguageCapability waiting { "ja-JP", "Japanese", { kAlpha, kCompactKyoko }, Provider::Apple, "misaki[ja]",
        true };
    LanguageCapability enhanced = waiting;
    enhanced.voices.insert(enhanced.voices.begin() + 1, kEnhancedKyoko);
    const auto japaneseTimedIn = [](const LanguageParts& timed) {
        return capability("ja-JP", "Japanese", { kAlpha }, { kCompactKyoko }, "misaki[ja]", true, timed);
    };
    const LanguageCapability koreanWithEngine { "ko-KR", "Korean", { kKoreanFemale, kCompactKyoko },
        Provider::Supertonic, {}, false };
    const LanguageCapability english { "en-US", "English", { kSamantha }, Provider::Apple, {}, true };

    struct Case {
        const char* name;
        LanguageCapability language;
        VoiceOption chosen;
        VoiceUpgrade expected;
    };
    const Case cases[] = {
        { "Japanese without its extra: Kokoro's Japanese offered in the app", waiting, kCompactKyoko,
            inApp("misaki[ja]") },
        { "Japanese on an Enhanced Kyoko: still the in-app offer, never the system one", enhanced, kEnhancedKyoko,
            inApp("misaki[ja]") },
        { "while Kokoro Japanese has no word timings, no offer over Kyoko", japaneseTimedIn({ "en" }), kCompactKyoko,
            kSystemOffer },
        { "once Kokoro Japanese has word timings, its offer is back", japaneseTimedIn({ "en", "ja" }), kCompactKyoko,
            inApp("misaki[ja]") },
        { "Japanese with its extra and an engine voice: no prompt", japanese, kAlpha, kNoOffer },
        { "Korean: no Enhanced voice exists, so no prompt", korean, kCompactKyoko, kNoOffer },
        { "Korean on a Supertonic voice: no prompt", koreanWithEngine, kKoreanFemale, kNoOffer },
        { "English with only a compact voice: the system route", english, kSamantha, kSystemOffer },
    };
    for (const auto& [name, language, chosen, expected] : cases) {
        const VoiceUpgrade offer = language.upgrade(chosen);
        check(name, offer == expected, [&] { return named(offer); });
    }
}

void wordTimingGrades()
{
    for (const char* code : { "en-GB", "en-US", "es-ES", "fr-FR", "it-IT", "pt-BR", "hi-IN", "ja-JP", "zh-CN" }) {
        check(QString("Kokoro %1 graded words").arg(code),
            ProviderRegistry::wordTiming(Provider::Kokoro, code) == WordTiming::Words);
    }
    check("Kokoro graded one block where the engine does not time it",
        ProviderRegistry::wordTiming(Provider::Kokoro, "ja-JP", { "en" }) == WordTiming::Block);
}

void defaultsAndOffers()
{
    const LanguageCapability english =
        capability("en-US", "English", { kHeart, kEnglishAria }, { kSamantha }, {}, true);
    const std::optional<VoiceOption> voice = english.defaultVoice();
    check("English: Kokoro, with Supertonic still hidden",
        voice == kHeart && std::ranges::count(english.voices, kEnglishAria) == 0,
        [&] { return voice ? voice->id : "none"; });

    const auto chinese = [](const LanguageParts& timed) {
        return capability("zh-CN", "Chinese", { kXiaobei }, { kTingting }, "misaki[zh]", false, timed);
    };
    const LanguageCapability waiting = chinese(ProviderRegistry::kokoroTimedLanguages());
    check("Chinese without its extra: Tingting, with Kokoro's Chinese offered in the app",
        waiting.defaultVoice() == kTingting && waiting.upgrade(kTingting) == inApp("misaki[zh]"),
        [&] { return named(waiting.upgrade(kTingting)); });
    check("Chinese while Kokoro Chinese has no timings: no offer over Tingting",
        chinese({ "en" }).upgrade(kTingting) == kNoOffer);
}

void voicesOfOtherRegions()
{
    const std::vector<platform::SystemVoice> installed {
        { "caribbean", "English (Caribbean)", "en-029" },
        { "american", "English (America)", "en-US" },
        { "belgian", "French (Belgium)", "fr-BE" },
        { "french", "French (France)", "fr-FR" },
        { "konkani", "Konkani", "kok-IN" },
        { "korean", "Korean", "ko-KR" },
    };
    const std::pair<const char*, const char*> cases[] = {
        { "en-029", "caribbean" },
        { "en-IN", "american" },
        { "fr", "french" },
        { "ko", "korean" },
        { "kok", "konkani" },
        { "kos-FM", "" },
    };
    for (const auto& [tag, voice] : cases) {
        const QString found = ProviderRegistry::bestAppleVoice(tag, installed).value_or("");
        check(QString("the system voice for %1").arg(tag), found == voice, [&] { return found; });
    }
    check("a language is named by its whole code", ProviderRegistry::menuName("kok-IN") == "Konkani",
        [] { return ProviderRegistry::menuName("kok-IN"); });
}

void refreshRule()
{
    check("refresh when the list came from the saved copy", VoiceCatalog::shouldRefresh(true, true));
    check("refresh when engine voices are missing", VoiceCatalog::shouldRefresh(false, false));
    check("no refresh when the list is live", !VoiceCatalog::shouldRefresh(true, false));
}

// Requests that come during a refresh lead to one more, after which all are answered in their order.
void refreshesCoalesce()
{
    std::deque<std::function<void(const ProviderRegistry::Discovery&)>> running;
    VoiceCatalog catalog([&](auto done) { running.push_back(done); });
    QString answered;
    for (const char* request : { "a", "b", "c" })
        catalog.refresh([&answered, request] { answered += request; });
    catalog.refreshIfMissingEngineVoices();
    const bool heldBack = running.size() == 1;
    running[0]({});
    const bool oneMore = running.size() == 2 && answered.isEmpty();
    running[1]({});
    check("requests during a refresh share the next one",
        heldBack && oneMore && running.size() == 2 && answered == "abc",
        [&] { return QString("%1 discoveries, answered %2").arg(running.size()).arg(answered); });
}

// Voices that are gone, or not in any list, still have a name and a stand-in.
void vanishedVoices()
{
    struct Case {
        const char* name;
        const char* voice;
        const char* expected;
    };
    const Case cases[] = {
        { "a vanished system voice is named, not shown raw", "com.apple.voice.super-compact.ja-JP.Kyoko", "Kyoko" },
        { "a Supertonic voice is named without the engine's list", "st_ko_F3", "Mira" },
        { "a Kokoro voice is named without the engine's list", "af_bella", "Bella" },
    };
    for (const auto& [name, voice, expected] : cases) {
        const QString shown = VoicePickerButton::displayName(voice);
        check(name, shown == expected, [&] { return shown; });
    }

    const QString gone = "com.apple.voice.super-compact.en-US.Samantha-gone";
    const QString standIn = RunSynthesizer::appleVoiceID({ "en-US", Provider::Apple, gone });
    check("a vanished system voice reads with one that exists",
        standIn != gone && ProviderRegistry::installedAppleVoice(standIn), [&] { return standIn; });
    const auto installed = ProviderRegistry::installedAppleVoice(standIn);
    check("a voice with exactly the id asked is returned", installed && installed->id == standIn);
    check("the system's stand-in voice for a Korean voice id is not that voice",
        !ProviderRegistry::installedAppleVoice("com.apple.voice.compact.ko-KR.Yuna"));
    check("the system's stand-in voice for an engine voice id is not that voice",
        !ProviderRegistry::installedAppleVoice("st_ko_F3"));
}

}

void Suites::voices()
{
    betterVoiceOffers();
    wordTimingGrades();
    defaultsAndOffers();
    voicesOfOtherRegions();
    refreshRule();
    refreshesCoalesce();
    vanishedVoices();
}
