/*
 * Sends awkward text through the Markdown parser, the sentence splitter, the language router and
 * the speech synthesizer. It looks at web addresses with marks behind them, at very long input, at
 * scripts and similar language codes, and at texts that are hard on a system voice. The common
 * rule is that words are neither lost nor misplaced: what surrounds the odd part survives, and
 * ranges still point into the original text.
 */
#include "foundation/voices/SystemVoices.h"
#include "platform/text/Unicode.h"
#include "reading/language/LanguageRouter.h"
#include "reading/language/Splitter.h"
#include "reading/markdown/Markdown.h"
#include "reading/speech/RunSynthesizer.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/Await.h"
#include "selfcheck/support/UnitTests.h"

using UnitTests::check;

namespace {

QString times(const char* text, qsizetype count)
{
    return QString(text).repeated(count);
}

void webAddresses()
{
    // The full stop inside "a.b" belongs to the address, the one behind it to the sentence. In
    // "a_(b))" the first closing bracket has its partner within the address, so the second one is
    // left to the text.
    const std::pair<QString, QString> cases[] = {
        { "See https://example.com/a.b. Then go.", "See link. Then go." },
        { "Is it https://example.com/?q=1?! Yes", "Is it link?! Yes" },
        { "Read (at https://example.com/a_(b)), twice", "Read (at link), twice" },
        { "Say \"at https://example.com\".", "Say \"at link\"." },
        { "Read **at https://example.com** now", "Read at link now" },
    };
    for (const auto& [text, expected] : cases) {
        for (const bool renders : { true, false }) {
            const QString spoken = Markdown::parse(text, renders).spoken.trimmed();
            check("a web address leaves the marks behind it: " + expected, spoken == expected, [&] { return spoken; });
        }
    }
}

// Each of them is so long that a pass for each of its lines or marks would never end.
void longTexts()
{
    constexpr qsizetype kMany = 300'000;
    // The table has about 30,000 columns and 30,000 rows. Filled up to a full grid it would have
    // some 900 million cells, while the display may be no longer than twice the source, here
    // 180,008 units.
    const std::pair<const char*, QString> cases[] = {
        { "a ragged table", times("|", kMany / 10) + "\n|-\n" + times("|\n", kMany / 10) },
        { "blank lines", times(" \n", kMany) },
        { "an open fence", "```" + times("a", kMany) },
        { "indented lines", times("\ta\n", kMany) },
        { "an address with brackets", "https://a" + times(")", kMany) },
        { "marks without a word", times("!", kMany) },
    };
    for (const auto& [name, text] : cases) {
        for (const bool renders : { true, false }) {
            const CleanedText cleaned = Markdown::parse("First.\n\n" + text + "\n\nLast.", renders);
            // Input without sentence marks must still be cut: no sentence may reach 2000 units,
            // even where the source is one run of 300,000 letters.
            const auto isShort = [](const Sentence& sentence) { return sentence.text.trimmed().size() < 2000; };
            check(QString("what stands around it is kept, and little is added: ") + name,
                cleaned.spoken.startsWith("First.") && cleaned.display.text().trimmed().endsWith("Last.")
                    && cleaned.display.length() < 2 * text.size()
                    && std::ranges::all_of(Splitter::sentences(cleaned.spoken), isShort));
        }
    }
}

void scriptsOfAllVoices()
{
    QStringList unknown;
    // Collects tags that the router takes for Latin although the platform names another script. A
    // tag for which the platform knows no script is passed over.
    for (const auto& [tag, voices] : ProviderRegistry::appleVoices()) {
        const bool isLatin = LanguageRouter::scripts(tag).contains(LanguageRouter::CharScript::Latin);
        if (const QString script = platform::unicode::likelyScript(tag);
            isLatin && !script.isEmpty() && script != "Latn")
            unknown += tag + " " + script;
    }
    check("the script of every language that has a voice is known", unknown.isEmpty(),
        [&] { return unknown.join(", "); });

    const std::pair<QString, QString> cases[] = {
        { "ta-IN", "நாளை கூட்டம் உள்ளது." },
        { "bn-BD", "আগামীকাল একটি সভা আছে।" },
        { "ka-GE", "ხვალ შეხვედრა გვაქვს." },
    };
    for (const auto& [code, text] : cases) {
        // English comes first in the list, so it would win if the script were ignored. One run has
        // to cover the whole text, with its spaces and full stop.
        const auto runs =
            LanguageRouter::route(text, { { "en-US", Provider::Apple, {} }, { code, Provider::Apple, {} } });
        check("its own voice reads " + code, runs == std::vector<LanguageRun> { { { 0, text.size() }, code } });
    }

    // "kok" begins with "ko", so comparing prefixes or two letters would mix up the languages. A
    // respelling for "ko" must not reach kok-IN.
    Prefs konkani;
    konkani.languages = { { "kok-IN", Provider::Apple, "espeak.kok" } };
    check("Konkani is not Korean",
        konkani.dictationLanguages() == QStringList { "kok" }
            && SpokenText::respellings("kok-IN", { { "term", "say", "ko" } }).empty());
}

void textsThatCrashTheVoices()
{
    for (const QString& crashing : { times("a.", 85), times("U.S.A.", 30), times("a .", 100), times("é.", 60) }) {
        const QString text = crashing + " ends here";
        const LanguagePref voice { "en-US", Provider::Apple, "espeak.en-us" };
        // Whatever is changed to get the text past the voice, the word ranges must refer to the
        // text as given: "here" is its last 4 units. A failed synthesis gives no run and fails the
        // check.
        const auto run = await([&] { return RunSynthesizer::synthesize(text, 0, voice, true); });
        check("a text that crashes the voice is spoken, and its words are found: " + crashing.left(6),
            run && run->words.back().range == TextRange { text.size() - 4, 4 });
    }
}

}

void Suites::anyText()
{
    webAddresses();
    longTexts();
    scriptsOfAllVoices();
    textsThatCrashTheVoices();
}
