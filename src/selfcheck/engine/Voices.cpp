/*
 * Checks the rules for choosing, naming and offering voices, mostly on language descriptions put
 * together by hand, so that the result does not hang on what is installed. Most of them rest on
 * one function that combines engine voices, system voices, a missing extra and the languages with
 * word times into a capability, which then gives the default voice and the offer. Other groups
 * cover the wording of offers, the merging of refreshes and voices that have vanished. Just the
 * last group asks for voices that are really installed.
 */
#include <algorithm>
#include <deque>

#include "engine/VoiceCatalog.h"
#include "engine/VoiceDiscovery.h"
#include "foundation/voices/SystemVoices.h"
#include "foundation/voices/VoiceModel.h"
#include "panel/voices/VoicePickerButton.h"
#include "reading/speech/RunSynthesizer.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/UnitTests.h"
#include "windows/languages/BetterVoices.h"

using ProviderRegistry::capability;
using UnitTests::check;

namespace {

// The number after the provider is the quality of a system voice: 1 for the compact ones here, 2
// for the enhanced one. Engine voices have 0.
const VoiceOption kCompactKyoko { "com.apple.voice.compact.ja-JP.Kyoko", "Kyoko", Provider::Apple, 1, {}, {} };
const VoiceOption kEnhancedKyoko { "com.apple.voice.enhanced.ja-JP.Kyoko", "Kyoko", Provider::Apple, 2, {}, {} };
const VoiceOption kAlpha { "jf_alpha", "Alpha", Provider::Kokoro, 0, {}, {} };
const VoiceOption kKoreanFemale { "st_ko_F1", "Female 1", Provider::Supertonic, 0, {}, {} };
const VoiceOption kSamantha { "com.apple.voice.compact.en-US.Samantha", "Samantha", Provider::Apple, 1, {}, {} };
const VoiceOption kHeart { "af_heart", "Heart", Provider::Kokoro, 0, {}, {} };
const VoiceOption kEnglishAria { "st_en_F1", "Aria", Provider::Supertonic, 0, {}, {} };
const VoiceOption kXiaobei { "zf_xiaobei", "Xiaobei", Provider::Kokoro, 0, {}, {} };
const VoiceOption kTingting { "com.apple.voice.compact.zh-CN.Tingting", "Tingting", Provider::Apple, 1, {}, {} };

// An offer made without arguments must equal the answer for a language that has nothing better.
const VoiceUpgrade kNoOffer;
const VoiceUpgrade kSystemOffer { VoiceUpgrade::Kind::System, {} };

VoiceUpgrade inApp(const QString& extra)
{
    return { VoiceUpgrade::Kind::InApp, extra };
}

// Used for the message of a failed check. The return after the switch is there for a value outside
// the listed kinds.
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
    // Kyoko merely stands for a basic system voice here. What differs from the Japanese entry is
    // the last field: false means that the system has nothing better to download, so no prompt
    // follows.
    const LanguageCapability korean { "ko-KR", "Korean", { kCompactKyoko }, Provider::Apple, {}, false };
    check("no system-voice prompt when an engine voice is chosen", !japanese.offersMacOSUpgrade(kAlpha));
    check("system-voice prompt when a basic system voice is chosen", japanese.offersMacOSUpgrade(kCompactKyoko));
    check("no prompt where the system has no better voice", !korean.offersMacOSUpgrade(kCompactKyoko));

    // The missing extra is named, so Kokoro's voice is listed but cannot be used yet, and a system
    // voice is preferred.
    const LanguageCapability waiting { "ja-JP", "Japanese", { kAlpha, kCompactKyoko }, Provider::Apple, "misaki[ja]",
        true };
    LanguageCapability enhanced = waiting;
    // Placed between Kokoro's voice and the basic Kyoko, so the better system voice comes first
    // among those of the system.
    enhanced.voices.insert(enhanced.voices.begin() + 1, kEnhancedKyoko);
    // Built by the real function instead of by hand, because the list of timed languages has its
    // effect there.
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
    // The in-app offer goes before the system one: a waiting extra wins on the basic and on the
    // enhanced Kyoko. When just "en" has word times, that extra would bring no gain, and the basic
    // Kyoko gets the system offer instead.
    const Case cases[] = {
        { "Japanese without its extra: Kokoro's Japanese offered in the app", waiting, kCompactKyoko,
            inApp("misaki[ja]") },
        { "Japanese on a better system voice: still the in-app offer, never the system one", enhanced, kEnhancedKyoko,
            inApp("misaki[ja]") },
        { "while Kokoro Japanese has no word timings, no offer over Kyoko", japaneseTimedIn({ "en" }), kCompactKyoko,
            kSystemOffer },
        { "once Kokoro Japanese has word timings, its offer is back", japaneseTimedIn({ "en", "ja" }), kCompactKyoko,
            inApp("misaki[ja]") },
        { "Japanese with its extra and an engine voice: no prompt", japanese, kAlpha, kNoOffer },
        { "Korean: no better system voice exists, so no prompt", korean, kCompactKyoko, kNoOffer },
        { "Korean on a Supertonic voice: no prompt", koreanWithEngine, kKoreanFemale, kNoOffer },
        { "English with only a basic system voice: the system route", english, kSamantha, kSystemOffer },
    };
    for (const auto& [name, language, chosen, expected] : cases) {
        const VoiceUpgrade offer = language.upgrade(chosen);
        check(name, offer == expected, [&] { return named(offer); });
    }
}

void expectText(const QString& name, const QString& text, const QString& expected)
{
    check(name, text == expected, [&] { return text; });
}

void offerTexts()
{
    using namespace BetterVoices;
    // The display language is shared by the whole program, so it is remembered here and put back
    // at the end. Otherwise later checks would compare English texts with Spanish ones.
    const AppLanguage before = L10n::language();
    L10n::use(AppLanguage::English);
    // Four English regions beside one Norwegian and one Japanese entry: enough to show when a
    // region has to be named.
    const Codes six { "en-US", "en-GB", "en-AU", "en-IN", "nb-NO", "ja-JP" };
    QString names;
    for (const char* code : { "ja-JP", "en-AU", "zh-CN", "yue-HK" })
        names += upgradeLanguageName(code) + ' ';
    // A space follows each name, hence the one at the end.
    expectText("offer names the language, not the locale", names, "Japanese English Chinese Cantonese ");

    // An alert is expected here, and it is read without a test for an empty result.
    const Alert japanese = *upgradeAlert(kSystemOffer, "ja-JP", kOlderSettings, { "ja-JP", "en-US" });
    check("system offer: plain name in the title and in step 3",
        japanese.message == "A better Japanese voice is available"
            && japanese.information.contains("3. Find Japanese and download"),
        [&] { return japanese.message; });
    const Alert own = *upgradeAlert(inApp("misaki[ja]"), "ja-JP");
    expectText("in-app offer: plain name", own.message, "Quorvane can download a better Japanese voice");
    check("in-app offer does not claim a system voice", !own.information.contains("system"),
        [&] { return own.information; });
    // English occurs four times in the list, so the name alone would not tell which entry to pick.
    // Norwegian occurs once and needs no region.
    expectText("step 3: a regional variant names its region", upgradeStepName("en-AU", six), "English (Australia)");
    expectText(
        "step 3: a language with one locale is named plainly", upgradeStepName("nb-NO", six), "Norwegian Bokmål");
    const Alert australian = *upgradeAlert(kSystemOffer, "en-AU", kOlderSettings, six);
    check("en-AU offer: plain name in the title, region in step 3",
        australian.message == "A better English voice is available"
            && australian.information.contains("3. Find English (Australia) and download"),
        [&] { return australian.information; });

    // The steps are compared as one joined text, so a missing, added or reordered step fails the
    // check as well as a changed word.
    expectText("newer steps: the Voice sheet, by language then region, no Manage Voices…",
        systemUpgradeSteps("en-AU", six, kNewerSettings).join(" / "),
        "1. In Read & Speak, click ⓘ next to System voice / 2. Choose English on the left, or search for it / 3. In the "
        "English (Australia) section, click the download icon next to a voice marked Enhanced or Premium / 4. Then pick "
        "it in Quorvane's voice menu");
    // Takes the third step up to its first comma. If there are fewer steps, the text is empty and
    // the check fails in the normal way.
    expectText("newer steps: the section is named by region even for a one-locale language",
        systemUpgradeSteps("ja-JP", { "ja-JP" }, kNewerSettings).value(2).section(',', 0, 0),
        "3. In the Japanese (Japan) section");
    expectText("older steps unchanged", systemUpgradeSteps("en-AU", six, kOlderSettings).join(" / "),
        "1. In Spoken Content, open the menu next to System voice / 2. Choose Manage Voices… / 3. Find English "
        "(Australia) and download a voice marked Enhanced or Premium / 4. Then pick it in Quorvane's voice menu");
    expectText("install notes name the language as the offer does", installingNote("ja-JP") + installedNote("ja-JP"),
        "Downloading Japanese voices…Japanese voices installed.");

    // Switches the language for the names alone: the same code must now give the name that
    // speakers of that language use.
    L10n::use(AppLanguage::Japanese);
    expectText("offer's language name follows the display language (ja)", upgradeLanguageName("ja-JP"), "日本語");
    L10n::use(AppLanguage::Spanish);
    expectText("offer's language name follows the display language (es, lower case mid-sentence)",
        upgradeLanguageName("ja-JP"), "japonés");
    L10n::use(before);
}

void switchAfterInstall()
{
    const VoiceOption aria { "st_ja_F1", "Aria", Provider::Supertonic, 0, {}, {} };
    // Varies two things: the extra that is still missing, if any, and the languages with word
    // times. The voices stay the same throughout.
    const auto japanese = [&](const std::optional<QString>& extra, const LanguageParts& timed) {
        return capability("ja-JP", "Japanese", { kAlpha, aria }, { kCompactKyoko }, extra, true, timed);
    };
    // The languages that the program itself counts as timed, so these cases also notice a change
    // to that list.
    const LanguageParts& usual = ProviderRegistry::kokoroTimedLanguages();
    struct Case {
        const char* name;
        LanguageCapability language;
        // The first is what a newly added language would get; the second is what the user has
        // already chosen when an extra is installed.
        VoiceOption byDefault, declared;
        // The voice to change to, or nothing if the declared one should stay.
        std::optional<VoiceOption> afterInstall;
    };
    // With the extra installed and the usual word times, Alpha is the default, and a declared
    // Kyoko or Aria moves to it. With just "en" timed, Kokoro's Japanese would light up as one
    // block, so Kyoko stays the default and no switch follows. A user who already has Alpha is not
    // switched either.
    const Case cases[] = {
        { "Japanese without its extra: added on Kyoko, not Supertonic's one block", japanese("misaki[ja]", usual),
            kCompactKyoko, kCompactKyoko, {} },
        { "Japanese with its extra: Kokoro, which now lights each word", japanese({}, usual), kAlpha, kAlpha, {} },
        { "after the install, Japanese on Kyoko moves to Kokoro", japanese({}, usual), kAlpha, kCompactKyoko, kAlpha },
        { "while Kokoro Japanese has no timings: Kyoko, and no switch to one block", japanese({}, { "en" }),
            kCompactKyoko, kCompactKyoko, {} },
        { "after the install, Japanese on Supertonic moves to Kokoro", japanese({}, usual), kAlpha, aria, kAlpha },
        { "once Kokoro Japanese has word timings: default and switch move to Kokoro", japanese({}, { "en", "ja" }),
            kAlpha, kCompactKyoko, kAlpha },
        { "Chinese with its extra: Kokoro, and Tingting moves to it after the install",
            capability("zh-CN", "Chinese", { kXiaobei }, { kTingting }, {}, false), kXiaobei, kTingting, kXiaobei },
    };
    for (const auto& [name, language, byDefault, declared, afterInstall] : cases) {
        const std::optional<VoiceOption> voice = language.defaultVoice();
        // Three answers must agree: the default voice, the preferred provider, which has to be the
        // one of that voice, and the switch after an installation.
        check(name,
            voice == byDefault && language.preferred == byDefault.provider
                && BetterVoices::voiceAfterInstall({ language.code, declared.provider, declared.id }, language)
                    == afterInstall,
            [&] { return voice ? voice->id : "none"; });
    }

    const VoiceOption dora { "ef_dora", "Dora", Provider::Kokoro, 0, {}, {} };
    const VoiceOption spanishAria { "st_es_F1", "Aria", Provider::Supertonic, 0, {}, {} };
    const VoiceOption monica { "com.apple.voice.compact.es-ES.Monica", "Mónica", Provider::Apple, 1, {}, {} };
    const LanguageCapability spanish = capability("es-ES", "Spanish", { dora, spanishAria }, { monica }, {}, true);
    // The hidden voice has to be missing from the list altogether, not just come after the
    // default.
    check("Spanish keeps Kokoro (words, aligned by the app), Supertonic hidden",
        spanish.defaultVoice() == dora && std::ranges::count(spanish.voices, spanishAria) == 0);
}

void wordTimingGrades()
{
    // No list of timed languages is passed, so the program's own list decides.
    for (const char* code : { "en-GB", "en-US", "es-ES", "fr-FR", "it-IT", "pt-BR", "hi-IN", "ja-JP", "zh-CN" }) {
        check(QString("Kokoro %1 graded words").arg(code),
            ProviderRegistry::wordTiming(Provider::Kokoro, code) == WordTiming::Words);
    }
    // The list passed here takes the place of the usual one: Japanese is not in it, so the same
    // voice drops from words to one block.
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

    // The flag before the timed languages is false: unlike Japanese, Chinese has no better system
    // voice to fall back on.
    const auto chinese = [](const LanguageParts& timed) {
        return capability("zh-CN", "Chinese", { kXiaobei }, { kTingting }, "misaki[zh]", false, timed);
    };
    const LanguageCapability waiting = chinese(ProviderRegistry::kokoroTimedLanguages());
    check("Chinese without its extra: Tingting, with Kokoro's Chinese offered in the app",
        waiting.defaultVoice() == kTingting && waiting.upgrade(kTingting) == inApp("misaki[zh]"),
        [&] { return named(waiting.upgrade(kTingting)); });
    // Without word times the in-app offer goes, and as the system has nothing better either, no
    // offer is left. Japanese in the same position gets the system offer.
    check("Chinese while Kokoro Chinese has no timings: no offer over Tingting",
        chinese({ "en" }).upgrade(kTingting) == kNoOffer);
}

void voicesOfOtherRegions()
{
    // A fixed list stands in for the installed voices. The less usual regions come first on
    // purpose, so taking the first match would give the wrong voice.
    const std::vector<platform::SystemVoice> installed {
        { "caribbean", "English (Caribbean)", "en-029" },
        { "american", "English (America)", "en-US" },
        { "belgian", "French (Belgium)", "fr-BE" },
        { "french", "French (France)", "fr-FR" },
        { "konkani", "Konkani", "kok-IN" },
        { "korean", "Korean", "ko-KR" },
    };
    // A tag with an exact match gets that voice; en-IN has none and falls to American English, not
    // to the Caribbean voice listed before it. The codes kok and kos begin like ko, but must not
    // be given the Korean voice: a language code is compared whole.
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
    // The first argument tells whether there are engine voices, the second whether the list is the
    // saved copy. Either a saved copy or missing engine voices is reason enough to refresh.
    check("refresh when the list came from the saved copy", VoiceCatalog::shouldRefresh(true, true));
    check("refresh when engine voices are missing", VoiceCatalog::shouldRefresh(false, false));
    check("no refresh when the list is live", !VoiceCatalog::shouldRefresh(true, false));
}

// Requests that come during a refresh lead to one more, after which all are answered in their order.
void refreshesCoalesce()
{
    // Holds the completion of each discovery, so the check decides when one ends. Ending the first
    // may add the second while the first function is still running; a deque leaves its existing
    // elements in place when one is added at the end, which a vector would not promise.
    std::deque<std::function<void(const ProviderRegistry::Discovery&)>> running;
    VoiceCatalog catalog([&](auto done) { running.push_back(done); });
    QString answered;
    for (const char* request : { "a", "b", "c" })
        catalog.refresh([&answered, request] { answered += request; });
    // A request of another kind, which has to wait for the running discovery just like the others.
    catalog.refreshIfMissingEngineVoices();
    const bool heldBack = running.size() == 1;
    running[0]({});
    // The end of the first discovery answers nobody, not even the request that started it. It
    // starts one more, and that one answers a, b and c in this order.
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
    // The names must come from the id or from what the program knows itself, since these voices
    // need not be in a list at this point.
    const Case cases[] = {
        { "a vanished system voice is named, not shown raw", "com.apple.voice.super-compact.ja-JP.Kyoko", "Kyoko" },
        { "a Supertonic voice is named without the engine's list", "st_ko_F3", "Mira" },
        { "a Kokoro voice is named without the engine's list", "af_bella", "Bella" },
    };
    for (const auto& [name, voice, expected] : cases) {
        const QString shown = VoicePickerButton::displayName(voice);
        check(name, shown == expected, [&] { return shown; });
    }

    // An id made up to match no voice, in a language for which a system voice can be expected.
    const QString gone = "com.apple.voice.super-compact.en-US.Samantha-gone";
    const QString standIn = RunSynthesizer::appleVoiceID({ "en-US", Provider::Apple, gone });
    // It is not enough that the id differs: the voice put in its place must really be installed,
    // or the reading would have no voice after all.
    check("a vanished system voice reads with one that exists",
        standIn != gone && ProviderRegistry::installedAppleVoice(standIn), [&] { return standIn; });
    const auto installed = ProviderRegistry::installedAppleVoice(standIn);
    // Looks the voice up by its own id and compares the id that comes back, since the system may
    // answer with a different voice.
    check("a voice with exactly the id asked is returned", installed && installed->id == standIn);
    check("the system's stand-in voice for a Korean voice id is not that voice",
        !ProviderRegistry::installedAppleVoice("com.apple.voice.compact.ko-KR.Yuna"));
    // An engine's id means nothing to the system, so the lookup must come back empty instead of
    // passing on some default voice.
    check("the system's stand-in voice for an engine voice id is not that voice",
        !ProviderRegistry::installedAppleVoice("st_ko_F3"));
}

}

void Suites::voices()
{
    betterVoiceOffers();
    offerTexts();
    switchAfterInstall();
    wordTimingGrades();
    defaultsAndOffers();
    voicesOfOtherRegions();
    refreshRule();
    refreshesCoalesce();
    vanishedVoices();
}
