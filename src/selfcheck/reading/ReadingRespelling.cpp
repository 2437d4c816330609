/*
 * Checks that a voice can be given a respelled word while marks and ranges still point at the word
 * as written. SpokenText takes the written text and a list of respellings, makes the spoken text
 * and maps ranges in it back to the written one. RunSynthesizer::writtenMarks uses that mapping to
 * turn the marks of a voice into marks on the page. The remaining tests look at which respellings
 * a language gets when the product's own table and a person's vocabulary are merged.
 */
#include <map>

#include "reading/speech/BrandSay.h"
#include "reading/speech/RunSynthesizer.h"
#include "reading/speech/SpokenText.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/UnitTests.h"

using UnitTests::check;

namespace {

const QString kName = "Quorvane";
const QString kShort = "Kwo";

// The three entries cover the kinds of scope: no language, a language where the entry competes
// with the product's name, and one with a term of its own.
const std::vector<VocabEntry> kVocabulary {
    { "Lackawanna", "lack uh wah nuh", "" },
    { kName, kName + "e", "it" },
    { "Jiwoo", "지우", "ko" },
};

// at() throws if the table has no entry for the language, so the tests that use it rely on the
// product's name being listed there.
QString productSay(const QString& language)
{
    return BrandSay::apple().at(kName).at(language);
}

QString written(const TextRange& range)
{
    return "{" + QString::number(range.at) + ", " + QString::number(range.length) + "}";
}

// Positions and lengths are in UTF-16 units, as QString counts them. A part that does not occur
// gives position -1, so the parts must be in the text. The first occurrence is taken, and findLast
// serves a word that occurs twice.
TextRange find(const QString& text, const QString& part)
{
    return { text.indexOf(part), part.size() };
}

TextRange findLast(const QString& text, const QString& part)
{
    return { text.lastIndexOf(part), part.size() };
}

using Says = std::map<QString, QString>;

Says says(const QString& language, const std::vector<VocabEntry>& vocabulary = kVocabulary)
{
    Says says;
    // emplace keeps the first entry for a term, so if a term came twice the earlier respelling
    // would be the one compared.
    for (const auto& [term, say] : SpokenText::respellings(language, vocabulary))
        says.emplace(term, say);
    return says;
}

QString described(const Says& says)
{
    QStringList pairs;
    for (const auto& [term, say] : says)
        pairs += term + ": " + say;
    return "[" + pairs.join(", ") + "]";
}

void japaneseSentence()
{
    const QString katakana = productSay("ja");
    const SpokenText text("長い文章を読むときは、Quorvaneに読み上げて", { { kName, katakana } });
    check("the voice is handed the respelling", text.spoken() == "長い文章を読むときは、" + katakana + "に読み上げて",
        [&] { return text.spoken(); });
    struct Case {
        const char* name;
        QString spoken;
        QString written;
    };
    // A range that touches any part of the respelling grows to the whole written word, because
    // half a respelling matches no part of the original. The name covers 11 to 18 as written, so a
    // mark that begins inside the katakana and ends with に becomes { 11, 9 }. Text after the name
    // shifts by the difference in length, and 読み上げ comes back to 20.
    const Case cases[] = {
        { "the respelling's mark lights the written word", katakana, kName },
        { "a mark of the respelling and its particle lights both, as written", katakana + "に", kName + "に" },
        { "a mark starting inside the respelling lights the whole word", katakana.right(2) + "に", kName + "に" },
        { "text after the respelling is shifted back", "読み上げ", "読み上げ" },
        { "text before it is left where it is", "文章", "文章" },
    };
    for (const auto& [name, spoken, expected] : cases) {
        const TextRange mapped = text.writtenRange(find(text.spoken(), spoken));
        check(name, mapped == find(text.written(), expected), [&] { return written(mapped); });
    }

    const auto mark = [&](const QString& part, double start) { return WordMark { find(text.spoken(), part), start }; };
    // The first two marks both fall on the name, one on its start and one on its end with the
    // particle. They have to merge into one mark that covers name and particle and keeps the
    // earlier time, 1.0, or the word would light up twice.
    const std::vector<WordMark> marks = RunSynthesizer::writtenMarks(
        { mark(katakana.left(3), 1.0), mark(katakana.right(4) + "に", 1.3), mark("読み上げ", 1.8) }, text);
    const std::vector<WordMark> expected { { find(text.written(), kName + "に"), 1.0 },
        { find(text.written(), "読み上げ"), 1.8 } };
    check("marks come back as the written words, one per word", marks == expected, [&] {
        QStringList found;
        for (const WordMark& one : marks)
            found += written(one.range) + "@" + QString::number(one.start);
        return found.join(" ");
    });
}

void occurrences()
{
    const SpokenText text(
        "👍 Quorvane and Lackawanna, then Quorvane.", { { "lackawanna", "lack uh wah nuh" }, { kName, kShort } });
    check("every occurrence, any case, longer and shorter respellings",
        text.spoken() == "👍 " + kShort + " and lack uh wah nuh, then " + kShort + ".", [&] { return text.spoken(); });
    // The emoji takes two units, so the first name starts at 3. Its respelling is 5 units shorter
    // and the one for Lackawanna 5 longer, so "then" is at 28 in both texts. "uh" lies inside the
    // second respelling and must widen to all of Lackawanna.
    const TextRange then = text.writtenRange(find(text.spoken(), "then"));
    check("ranges are UTF-16, past an emoji and two swaps",
        then == find(text.written(), "then")
            && text.writtenRange(findLast(text.spoken(), kShort)) == findLast(text.written(), kName)
            && text.writtenRange(find(text.spoken(), "uh")) == find(text.written(), "Lackawanna"),
        [&] { return written(then); });

    const SpokenText unchanged("Read Quorvane aloud.", {});
    check("no respelling leaves the text and its ranges alone",
        unchanged.spoken() == unchanged.written() && unchanged.writtenRange({ 5, 8 }) == TextRange { 5, 8 });

    const QString hangul = productSay("ko");
    struct Case {
        const char* name;
        QString written;
        std::vector<Respelling> respellings;
        QString spoken;
    };
    const QString addresses = "Write to help@quorvane.example, see quorvane.example/read or www.quorvane.test. ";
    // A Latin letter or digit next to the name prevents the swap, but a Korean particle does not:
    // "Quorvane도요" is still respelled. The shorter term is listed first on purpose, since the
    // longer one must win in any order.
    const Case cases[] = {
        { "whole words only", "Quorvanes, Quorvane2, xQuorvane", { { kName, kShort } },
            "Quorvanes, Quorvane2, xQuorvane" },
        { "a longer term wins over a shorter one inside it, whatever the order given",
            "Quorvane Pro를 써요. Quorvane도요.", { { kName, hangul }, { kName + " Pro", hangul + " 프로" } },
            hangul + " 프로를 써요. " + hangul + "도요." },
        { "an email address or a URL is left as written", addresses + kName + ".", { { kName, kShort } },
            addresses + kShort + "." },
    };
    for (const auto& [name, text, respellings, spoken] : cases) {
        const SpokenText respelled(text, respellings);
        check(name, respelled.spoken() == spoken, [&] { return respelled.spoken(); });
    }
}

void productName()
{
    const Says japanese = says("ja");
    check("the product's name, where it was measured wrong",
        japanese.at(kName) == productSay("ja") && !says("zh").contains(kName), [&] { return described(japanese); });
    const QString english = productSay("en");
    check("English voices say the name " + english, says("en").at(kName) == english,
        [&] { return described(says("en")); });

    // Here the code carries a region and must still find the "en" entry. The range searched is
    // what follows the first hyphen of the respelling, so a mark on its later part has to light
    // the whole name.
    const SpokenText text("I let Quorvane read it.", SpokenText::respellings("en-US", {}));
    check("and the respelling's marks light the written word",
        text.spoken() == "I let " + english + " read it."
            && text.writtenRange(find(text.spoken(), english.section(u'-', 1))) == find(text.written(), kName),
        [&] { return text.spoken(); });
    check("a person's own English entry for the name wins over the table",
        says("en", { { kName, "kwor vay nuh", "" } }).at(kName) == "kwor vay nuh");
}

void ownEntries()
{
    // An entry without a language is spelled out for English readers, so it applies to English
    // alone. The lookup by [] gives an empty string for a missing term, which fails the comparison
    // without throwing.
    check("an entry with no language reaches English voices", says("en")["Lackawanna"] == "lack uh wah nuh");
    for (const char* language : { "ja", "ko", "zh", "hi", "es", "de" })
        check(QString("and no other voice, whatever its script: ") + language, !says(language).contains("Lackawanna"),
            [&] { return described(says(language)); });
    check("an entry for a language reaches that language only, over the product table",
        says("it")[kName] == kName + "e" && says("ko")["Jiwoo"] == "지우" && !says("en").contains("Jiwoo")
            && says("ja")[kName] != kName + "e");
    // One entry is passed in and two come back, since the product's name is added from the table.
    // The longer term has to come first so that "Quorvane Pro" is matched before the name inside
    // it.
    const std::vector<Respelling> korean =
        SpokenText::respellings("ko", { { kName + " Pro", productSay("ko") + " 프로", "ko" } });
    check("respellings come longest term first", korean.size() == 2 && korean.front().term == kName + " Pro");
}

}

namespace Suites {

void appleRespelling()
{
    japaneseSentence();
    occurrences();
    productName();
    ownEntries();
}

}
