/*
 * Checks how a take spoken in English and one other language is split and how the decoded parts
 * are judged. Readings on a half-second grid show where the language changes, explain turns them
 * into parts or into a reason for leaving the take whole, and the text checks then look for a
 * language that was lost, translated or heard as the wrong one. The audio is synthetic at 16,000
 * samples a second: silence, or a tone with one pause that offers a place to cut. The groups are
 * independent of each other.
 */
#include "dictation/text/LanguageSwitch.h"

#include <algorithm>
#include <cmath>

#include "foundation/text/Numbers.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/UnitTests.h"

using namespace LanguageSwitch;
using UnitTests::check;

namespace {

using Samples = std::vector<float>;

// The pause covers from up to but not including to. Everywhere else the tone is loud, which leaves
// the pause as the one long quiet stretch in the take.
Samples toneWithPause(size_t length, size_t from, size_t to)
{
    Samples samples(length);
    for (size_t at = 0; at < length; ++at)
        samples[at] = at >= from && at < to ? 0 : 0.5F * std::sin(0.2F * float(at));
    return samples;
}

// Sure readings on the grid, and then others.
Readings sure(const QString& code, double from, double to, const Readings& then = {})
{
    Readings readings;
    // The end is included: 2 to 3.5 gives readings at 2, 2.5, 3 and 3.5. Each time is computed
    // from the step number, so no rounding error builds up that could lose the last one.
    for (int step = 0; from + 0.5 * step <= to; ++step)
        readings.push_back({ from + 0.5 * step, code, 0.97F });
    // Appended as they are, without sorting, so the caller has to pass readings that come later
    // than to.
    readings.insert(readings.end(), then.begin(), then.end());
    return readings;
}

QStringList languages(const Decision& decision)
{
    QStringList found;
    // A take left whole has no parts and gives an empty list, which matches the default of
    // languages in the table below.
    for (const Part& part : decision.parts.value_or(Parts()))
        found += part.language;
    return found;
}

void whenItApplies()
{
    check("splitting applies to en+ko", applies({ "en", "ko" }));
    check("splitting does not apply without English", !applies({ "ko", "ja" }));
    check("splitting does not apply to English alone", !applies({ "en" }));
    check("splitting does not apply to a language it cannot check", !applies({ "en", "fa" }));

    // The first 1.5 s lie at 0.0005 and the rest at 0.03, sixty times as loud. The part's label
    // plays no role in the outcome: "en" does not save the quiet stretch.
    Samples take(144'000, 0.03F);
    std::fill_n(take.begin(), 24'000, 0.0005F);
    check("room tone confidently labelled English does not justify a split", isQuietPart({ 0, 24'000, "en" }, take));
    check("a genuine speech part is not rejected as room tone", !isQuietPart({ 24'000, 144'000, "ko" }, take));
}

void cutting()
{
    const Samples silent(128'000);
    // The pause runs from 7.05 to 7.25 s of 8 s. The expected tail of 0.90 s means a cut at 7.1 s,
    // inside it.
    const Samples toneA = toneWithPause(128'000, 112'800, 116'000);
    // Here the pause runs from 6.75 to 6.95 s, which leaves a tail of 1.05 to 1.25 s. That is why
    // the table expects "part 1." and leaves the digits after the point open.
    const Samples toneB = toneWithPause(128'000, 108'000, 111'200);
    const Samples toneC = toneWithPause(81'920, 67'520, 70'720);
    const Samples toneD = toneWithPause(102'400, 52'800, 55'200);
    const Readings englishKorean = sure("en", 2, 3.5, sure("ko", 6, 7.5));
    // Readings of the same 5.12 s as its neighbour on the grid, but ending in two English ones, at
    // 4.8 and 5.12 s, where the grid has just one at 5 s. This take splits and the other stays
    // whole.
    const Readings offGrid { { 1.0, "de", 0.98F }, { 1.5, "de", 0.64F }, { 1.9, "de", 0.99F }, { 2.4, "de", 0.93F },
        { 3.0, "de", 0.98F }, { 3.4, "de", 0.67F }, { 3.8, "de", 0.99F }, { 4.3, "de", 0.93F }, { 4.8, "en", 0.97F },
        { 5.12, "en", 0.99F } };
    // After two sure German readings come two weaker English ones, 0.77 and 0.93. They must
    // neither undo the switch to German nor open a third part.
    const Readings strayLast = sure("en", 1.5, 4, sure("de", 4.5, 5, { { 5.5, "en", 0.77F }, { 6.0, "en", 0.93F } }));

    // The takes are held by reference and have to outlive the table. The opening is the language
    // in which live typing began, where there was any.
    struct Case {
        const char* name;
        const Samples& samples;
        Readings readings;
        QString summary;     // how it begins
        QStringList languages = {};
        std::optional<QString> opening = {};
    };
    const Case cases[] = {
        { "an en→ko take splits in two", silent, englishKorean, "split", { "en", "ko" } },
        { "a one-language take does not split", silent, sure("en", 2, 5.5), "no split: one run" },
        { "one stray reading does not split a take", silent, sure("ko", 2, 3, sure("en", 3.5, 3.5, sure("ko", 4, 5.5))),
            "no split: one reading mid-take" },
        { "one end reading cutting a ~0.9 s tail leaves the take whole", toneA, sure("de", 2, 7, sure("en", 8, 8)),
            "no split: part 0.90s < 1.5s" },
        { "two sure readings at the end do split", silent, sure("en", 2, 5.5, sure("ko", 7, 7.5)), "split",
            { "en", "ko" } },
        { "a part under 1.5 s leaves the take whole", toneB, sure("en", 2, 7, sure("ko", 7.5, 8)),
            "no split: part 1." },
        { "live: the opening run still needs only one reading", silent, sure("ko", 3, 3, sure("en", 3.5, 7.5)), "split",
            { "ko", "en" }, "ko" },
        { "live: a take that opened in another language stays whole", silent, englishKorean,
            "no split: opens in another language", {}, "ko" },
        { "explain: de-terms off the grid splits", toneC, offGrid, "split", { "de", "en" } },
        { "explain: de-terms on the grid is left whole", toneC, sure("de", 1, 4.5, sure("en", 5, 5)),
            "no split: part 0." },
        { "explain: not English and one other", silent, sure("ko", 2, 2.5, sure("ja", 5, 5.5)),
            "no split: not en+one other" },
        { "a stray last reading does not cost the switch before it", toneD, strayLast, "split", { "en", "de" } },
    };
    for (const Case& each : cases) {
        // Besides the reason and the languages, the last part has to end with the take's last
        // sample, or the end of the speech would not be decoded.
        const Decision decision = explain(each.samples, each.readings, each.opening);
        check(each.name,
            decision.summary().startsWith(each.summary) && languages(decision) == each.languages
                && (!decision.parts || decision.parts->back().end == each.samples.size()),
            [&] { return decision.summary() + (decision.parts ? " " + described(*decision.parts) : QString()); });
    }

    // The size is tested before the parts are indexed. A take that did not split passes over both
    // checks, but the first case of the table, which has the same input, would already have
    // failed.
    if (const Parts two = parts(silent, englishKorean).value_or(Parts()); two.size() == 2) {
        // The bounds are 2 s, where the first English reading ends, and 6 s, where the first
        // Korean one does.
        check("the cut lands between the languages", two[1].start > 32'000 && two[1].start < 96'000,
            [&] { return described(two); });
        check("the parts cover the whole take",
            two[0].start == 0 && two[0].end == two[1].start && two[1].end == silent.size());
    }
}

void grid()
{
    // Here after is the end of the last window that was read, or 0 before the first.
    struct Case {
        const char* name;
        size_t samples;
        double after;
        std::optional<double> expected;
    };
    // The result is the latest half second that fits into the audio, provided it is past the last
    // one. 81,920 samples are 5.12 s and give 5.0 after 4.5, but nothing after 5.0. A tick at 6.3
    // s after 4.5 goes straight to 6.0 and leaves out 5.0 and 5.5.
    constexpr Case kCases[] = {
        { "grid: nothing before 1.5 s", 23'680, 0, {} },
        { "grid: 1.52 s reads the window ending at 1.5", 24'320, 0, 1.5 },
        { "grid: exactly 1.5 s reads 1.5", 24'000, 0, 1.5 },
        { "grid: 5.12 s after 4.5 reads 5.0", 81'920, 4.5, 5.0 },
        { "grid: 5.12 s after 5.0 reads nothing new", 81'920, 5.0, {} },
        { "grid: 4.25 s after 4.0 reads nothing new", 68'000, 4.0, {} },
        { "grid: a late tick skips the points it missed", 100'800, 4.5, 6.0 },
    };
    for (const auto& [name, samples, after, expected] : kCases) {
        // Half seconds are exact in a double, so the results can be compared with ==.
        const std::optional<double> end = gridEnd(samples, after);
        check(name, end == expected, [&] { return end ? decimal(*end) : "nil"; });
    }
}

void keeping()
{
    const Parts koreanEnglish { { 0, 48'000, "ko" }, { 48'000, 96'000, "en" } };
    const Parts englishFrench { { 0, 48'000, "en" }, { 48'000, 96'000, "fr" } };
    // Fluent, but without a French word, although the second half of the take was labelled French.
    // The loss shows only when the text is held against the parts.
    const QString translated = "The deadline moved to next Thursday. Don't go now to clear the temporary test.";
    check(
        "keptAll: both languages present", keptAll("디자인은 거의 끝났는데 can you check it tonight?", koreanEnglish));
    check("keptAll: English heard as Hangul is caught",
        !keptAll("디자인은 거의 끝났는데 긴 유 차켓 되나잇", koreanEnglish));
    check("keptAll: French translated to English is caught", !keptAll(translated, englishFrench));
    check("keptAll: French kept",
        keptAll("The deadline moved to next Thursday, donc on a un peu plus de temps pour les tests.", englishFrench));

    // The sentence has 15 Latin letters and 18 Hangul syllables. The share of 0.217 is what comes
    // out when a syllable weighs three letters: 15 / (15 + 54). It lies just above the limit of
    // 0.20, so a change in the weighing shows here first.
    const Kept names = keptAllCheck("메일로는 Notion에 정리하고 Figma 링크는 Jira에 붙어 주세요.",
        { { 0, 108'000, "en" }, { 108'000, 156'136, "ko" } });
    check("keptAll explained: names among Korean particles are kept on their Latin share",
        names.all && names.why.startsWith("latin share 0.217 ≥ 0.20"), [&] { return names.why; });
    const Kept french = keptAllCheck(translated, englishFrench);
    check("keptAll explained: French translated to English is short of fr words",
        !french.all && french.why.contains("fr words 0 < "), [&] { return french.why; });
}

void disagreeing()
{
    // Two Hangul particles in an otherwise Latin sentence are enough to contradict an English
    // part.
    const QString mixed = "Mail on it Notion에, Anna, Figma, Link는 Jira에.";
    check("part disagrees: the measured en part in Hangul", partDisagrees(mixed, "en"));
    check("part disagrees: the measured split text as one en part", partDisagrees(mixed + " PUSH어주세요.", "en"));
    check("part disagrees: kana, Han and Cyrillic in a Latin part",
        partDisagrees("Let's talk about it ありがとう", "en") && partDisagrees("Je pense 我们", "fr")
            && partDisagrees("Wir fahren на дачу", "de"));

    // The test works one way: a foreign script contradicts a Latin part, but Latin names do not
    // contradict a Korean one. A wrong text in the right script passes, as the German tail heard
    // as "Give us a like." shows.
    constexpr const char* kAgreeing[][3] = {
        { "the en-fr English part", "The deadline moved to next Thursday.", "en" },
        { "the en-fr French part", "Donc on a un peu plus de temps pour les tests.", "fr" },
        { "the de-terms English tail, though it is wrong", "Give us a like.", "en" },
        { "German umlauts are Latin", "Bitte öffne die README und schick den Link über Slack.", "de" },
        { "a ko part", "근데 아직 모니터링은 못했어요.", "ko" },
        { "a ko part with Latin names", "PUSH어주세요.", "ko" },
        { "Japanese punctuation alone is not a script", "Okay、thank you。", "en" },
    };
    for (const auto& [name, text, language] : kAgreeing)
        check(QString("part agrees: ") + name, !partDisagrees(text, language));
}

void englishParts()
{
    struct Case {
        const char *name, *text, *other;
        double englishLogprob, otherLogprob;
        bool isOther;
    };
    // The text is what the other language's decode wrote, and a log probability nearer 0 is the
    // surer one. Wording and score both count: -0.07 beats -0.08, yet an English sentence stays
    // English, and a German sentence at -0.83 loses to English at -0.02. Beside Korean or
    // Portuguese the answer is no whatever the scores.
    constexpr Case kCases[] = {
        { "English part is German: a tail", "Schick in Link über Slack.", "de", -0.98, -0.12, true },
        { "English part is German: an opening", "Kannst du den Pull-Request auf Anna?", "de", -0.72, -0.32, true },
        { "English part is German: a close call", "Ich habe die Figma, die ich eigentlich", "de", -0.81, -0.75, true },
        { "English part is French: an opening heard as English", "Tu peux me rappeler après le déjeuner ?", "fr", -0.72,
            -0.1, true },
        { "English part is English: kept as English in the German decode", "So ping me on Slack if you need anything.",
            "de", -0.08, -0.07, false },
        { "English part is English: translated by the German decode, surer as English",
            "Kann ich die Nummern bevor die Call?", "de", -0.02, -0.83, false },
        { "English part is English: kept as English in the French decode", "Can you check the Figma file tonight?",
            "fr", -0.26, -0.4, false },
        { "English part: not judged beside a language with its own script", "근데 아직 모니터링은 못했어요.", "ko",
            -0.9, -0.2, false },
        { "English part: a Portuguese take is not judged", "Eu já enviei o hotfix para a produção.", "pt", -0.06, -0.06,
            false },
    };
    for (const auto& [name, text, other, englishLogprob, otherLogprob, isOther] : kCases)
        check(name, englishPartIsOther(text, other, englishLogprob, otherLogprob) == isOther);
    check("English part: the check reaches de and fr only",
        reachesLatinCheck("de") && reachesLatinCheck("fr") && !reachesLatinCheck("es") && !reachesLatinCheck("pt")
            && !reachesLatinCheck("ko"));
}

}

void Suites::languageSwitch()
{
    whenItApplies();
    cutting();
    grid();
    keeping();
    disagreeing();
    englishParts();
}
