/*
 * Checks, mostly from tables, which language a take is decoded in and when that decision has to be
 * made again. A detection pass gives a guess with its share among the declared languages; the last
 * language and the declared list step in when the guess is weak. Readings that a watch takes along
 * the audio can then make the pass stale or overrule it. Audio lengths are counted in samples,
 * 16,000 to the second, while readings carry seconds. The groups share no state, so their order is
 * free.
 */
#include "dictation/text/TakeLanguage.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/Describe.h"
#include "selfcheck/support/UnitTests.h"

using Guess = WhisperEngine::LanguageGuess;
using LanguageSwitch::Readings;
using TakeLanguage::Evidence;
using TakeLanguage::Pass;
using UnitTests::check;

namespace {

// A guess that is sure among the declared languages, although these have little probability together.
Guess elsewhere(float declaredP, const std::optional<QString>& undeclared = {})
{
    // The share of 0.98 makes English look certain, but it is a share of declaredP alone. With
    // declaredP at 0.02 the declared languages together hold almost nothing, and that is what the
    // re-detection cases turn on.
    return { "en", 0.02F, 0.98F, undeclared, 0, declaredP };
}

void choice()
{
    // Here heard is the number of samples the pass listened to, and sticky is the last language
    // used, if there is one.
    struct Case {
        const char* name;
        Pass pass;
        size_t heard;
        std::optional<QString> sticky;
        QStringList declared;
        QString expected;
    };
    // Share and length count together. A share of 0.72 over 49,600 samples (3.1 s) beats the last
    // language, but 0.7 over one second does not, and 0.59 fails even over 4 s. At 0.95 one second
    // is enough. Without a guess the choice falls to the first declared language, and to English
    // when none is declared.
    const Case cases[] = {
        { "a clear guess over a long take beats the last language", Guess { "ja", 0.67F, 0.72F }, 49'600, "ko",
            { "en", "ko", "ja" }, "ja" },
        { "a weak one-second guess defers to the last language", Guess { "en", 0.3F, 0.7F }, 16'000, "ko",
            { "en", "ko" }, "ko" },
        { "a guess under 0.6 defers to the last language", Guess { "en", 0.3F, 0.59F }, 64'000, "ko", { "en", "ko" },
            "ko" },
        { "a confident guess wins at any length", Guess { "en", 0.9F, 0.95F }, 16'000, "ko", { "en", "ko" }, "en" },
        { "no guess and no history: the first declared language", {}, 0, {}, { "ko", "en" }, "ko" },
        { "nothing at all: English", {}, 0, {}, {}, "en" },
        { "an undeclared language does not change the declared choice", Guess { "en", 0, 0.92F, "ko" }, 92'800, "de",
            { "en", "de" }, "en" },
    };
    for (const auto& [name, pass, heard, sticky, declared, expected] : cases)
        check(name, TakeLanguage::chooseLanguage(pass, heard, sticky, declared) == expected);
}

void undeclared()
{
    using LanguageSwitch::writtenIn;
    // The script of the decoded text is the evidence: Hangul confirms Korean, and Latin product
    // names among it do no harm.
    check("undeclared kept: a Korean decode in Hangul",
        writtenIn("내 노트에 정리하게 아리마 료칸 리스트 텍스트로 정리해줘.", "ko"));
    check("undeclared kept: Korean naming English products",
        writtenIn("그 API 응답이 너무 느린데 GitHub에 이슈 올려줘", "ko"));
    check("undeclared refused: accented English decoded as Korean stays Latin",
        !writtenIn("Can you check the request before launch?", "ko"));
    check("undeclared refused: Japanese decode of English",
        !writtenIn("I'll send the invoice to the client tomorrow morning.", "ja"));
    // One word in the right script is not enough; the text as a whole has to be written in it.
    check("undeclared refused: mostly English with one Hangul word",
        !writtenIn("Let's sync after the 미팅 tomorrow morning", "ko"));
    // French shares its letters with English, so its script proves nothing, and writtenIn has to
    // refuse even a text that might be French.
    check("undeclared refused: a Latin-script language cannot be confirmed",
        !writtenIn("Il le sent de un vasto de cliente.", "fr") && !LanguageSwitch::hasOwnScript("fr"));
    check("undeclared refused: nothing decoded", !writtenIn("", "ko") && !writtenIn("...", "ko"));

    // The first value is the undeclared language's probability, the second what the declared ones
    // hold together. Both are tested: 0.9 passes beside 0.02, while 0.95 fails beside 0.03 and 0.6
    // fails even beside 0.
    check("undeclared: whisper all but sure, the declared ones near zero",
        Guess::isUndeclared(1, 0.004F) && Guess::isUndeclared(0.9F, 0.02F));
    check("undeclared: not while a declared language keeps some weight", !Guess::isUndeclared(0.95F, 0.03F));
    check("undeclared: not on a split vote among undeclared ones", !Guess::isUndeclared(0.6F, 0));
}

void redetection()
{
    const Guess unsure { "ko", 0.5F, 0.6F };
    const Guess confident { "en", 0.9F, 0.97F };
    const Guess sure { "en", 0.9F, 1 };
    // The last reading ends at 5.48 s, within the 5.5 s (88,000 samples) that the pass has heard
    // in the case below. The French ones are therefore no news that came after it.
    const Readings englishThenFrench { { 1.0, "en", 1 }, { 1.5, "en", 1 }, { 1.9, "en", 1 }, { 2.4, "en", 1 },
        { 2.9, "en", 1 }, { 3.3, "en", 0.99F }, { 3.8, "fr", 0.96F }, { 4.2, "fr", 1 }, { 4.7, "fr", 0.96F },
        { 5.2, "fr", 0.51F }, { 5.48, "en", 0.67F } };
    struct Case {
        const char* name;
        Evidence evidence;
        size_t total;
        bool expected;
    };
    // An Evidence holds the pass, the samples it heard, the watch's readings and a flag that is
    // true in the cases with a watch. What counts is how far the take has grown and what was read
    // after the pass's audio. From 40,000 to 64,000 samples is 1.5 s and enough for an unsure
    // pass; from 59,200 to 65,600 is 0.4 s and too little for any. A "ja" reading at 5.2 s lies
    // after a pass of 14,400 samples (0.9 s) and makes it stale at 1 but not at 0.8.
    const Case cases[] = {
        { "no pass landed and 2 s of audio", {}, 32'000, true },
        { "an unsure pass that grew by 1 s is kept", { unsure, 40'000 }, 56'000, false },
        { "an unsure pass that grew by 1.5 s is not", { unsure, 40'000 }, 64'000, true },
        { "a confident pass is kept", { confident, 40'000 }, 96'000, false },
        { "confident among declared ones that hold almost nothing", { elsewhere(0.02F), 59'200 }, 83'200, true },
        { "not for under 0.5 s more", { elsewhere(0.02F), 59'200 }, 65'600, false },
        { "not once the pass named the undeclared language", { elsewhere(0.02F, "ko"), 59'200 }, 83'200, false },
        { "not while the declared ones hold some weight", { elsewhere(0.2F), 59'200 }, 83'200, false },
        { "the watch read nothing after the detection's audio", { sure, 22'400, {}, true }, 96'000, true },
        { "only the detection's own reading, nothing after it", { sure, 14'400, { { 0.9, "en", 0.95F } }, true },
            96'000, true },
        { "a watch reading after the detection's audio vouches for it",
            { sure, 22'400, { { 6.0, "en", 0.72F } }, true }, 96'000, false },
        { "a short take with nothing after the detection's audio is kept", { sure, 16'000, { { 1.0, "en", 1 } }, true },
            38'400, false },
        { "a host take the watch followed is kept",
            { confident, 44'800, { { 1.0, "en", 1 }, { 3.0, "en", 1 }, { 4.5, "en", 0.98F } }, true }, 80'000, false },
        { "a sure reading in another language after the detection's audio",
            { sure, 14'400, { { 0.9, "en", 1 }, { 5.2, "ja", 1 } }, true }, 110'400, true },
        { "an unsure reading after it does not count",
            { sure, 14'400, { { 0.9, "en", 1 }, { 5.2, "ja", 0.8F } }, true }, 110'400, false },
        { "en-fr on the host is not stale", { confident, 88'000, englishThenFrench, true }, 94'400, false },
        { "a long take that switched after the last pass",
            { confident, 163'200, { { 9.9, "en", 0.96F }, { 12.7, "ko", 0.99F }, { 13.1, "ko", 1 } }, true }, 227'200,
            true },
        { "a reading of the detection's own language is not stale", { sure, 14'400, { { 5.2, "en", 1 } }, true },
            110'400, false },
        { "nothing past 30 s", { sure, 480'000, { { 39.0, "ja", 1 } }, true }, 640'000, false },
    };
    for (const auto& [name, evidence, total, expected] : cases)
        check(QString("re-detect: ") + name, TakeLanguage::needsRedetectAtCommit(evidence, total) == expected);

    // Compares the whole reason text, so its wording and its rounding to two decimals are part of
    // what is checked.
    const auto reason = [](const QString& name, const Evidence& evidence, size_t total, const QString& expected) {
        const std::optional<QString> found = TakeLanguage::redetectReason(evidence, total);
        check("re-detect reason: " + name, found == expected, [&] { return UnitTests::described(found); });
    };
    // 59,200 samples are 3.70 s, and the 24,000 more up to 83,200 are 1.50 s.
    reason("elsewhere", { elsewhere(0.02F), 59'200 }, 83'200,
        " (elsewhere: declared together p=0.02 over 3.70 s, grew 1.50 s)");
    reason("unsure", { unsure, 40'000 }, 64'000, " (unsure: ko share 0.60 over 2.50 s, grew 1.50 s)");
    // Without a pass, growth counts from zero: 32,000 samples are 2.00 s.
    reason("no pass landed", { {}, 0, {}, true }, 32'000, " (unsure: no pass landed, grew 2.00 s)");
}

void overruling()
{
    using TakeLanguage::watchOverrules;
    const Guess unsure { "ko", 0.64F, 0.65F };
    // All of these say English, some as weakly as 0.61. Weak readings do not stop the watch from
    // overruling, as long as there are sure ones such as 0.97 to 0.99 among them.
    const Readings english { { 0.98, "en", 0.85F }, { 1.5, "en", 0.9F }, { 2.0, "en", 0.89F }, { 3.0, "en", 0.91F },
        { 3.5, "en", 0.97F }, { 4.0, "en", 0.86F }, { 4.5, "en", 0.98F }, { 5.0, "en", 0.99F }, { 5.5, "en", 0.63F },
        { 6.0, "en", 0.61F }, { 6.5, "en", 0.86F } };
    // One closing reading of "ko" at only 0.55 is enough to take the watch's right to overrule
    // away.
    Readings withKorean = english;
    withKorean.push_back({ 7.0, "ko", 0.55F });

    check("watch overrules: English throughout decodes as en", watchOverrules("ko", unsure, english) == "en");
    check("watch overrules: not a sure pass", !watchOverrules("ko", Guess { "ko", 0.7F, 0.8F }, english));
    // A reading of 0.95 does not yet count as sure here.
    check("watch overrules: not one sure reading",
        !watchOverrules("ko", unsure, { { 1.5, "en", 0.95F }, { 2.0, "en", 0.7F } }));
    check("watch overrules: not with a reading in another language, even unsure",
        !watchOverrules("ko", unsure, withKorean));
    // The first argument is the language chosen so far, the second the pass. When the pass itself
    // already names English, there is nothing to overrule, although the choice was Korean.
    check("watch overrules: not when the pass names the watch's language",
        !watchOverrules("ko", Guess { "en", 0.5F, 0.55F }, english));
    check("watch overrules: nothing when already settled on it", !watchOverrules("en", unsure, english));
    check("watch overrules: no pass, no readings",
        !watchOverrules("ko", {}, english) && !watchOverrules("ko", unsure, {}));
}

}

void Suites::languageChoice()
{
    choice();
    undeclared();
    redetection();
    overruling();
}
