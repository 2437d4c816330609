/*
 * Checks how text is prepared for reading aloud: how it is cut into sentences, and how Markdown
 * becomes one text to show and another to speak. The mapping cases join both halves: they parse,
 * find a word in the spoken text, map it to the shown text and back, then do the same for the
 * sentence that holds it. The code block and table cases look only at the parsed result, finding a
 * box or cell by the text inside it and testing its tint or border. Failures are reported through
 * check, whose last argument builds the detail to print.
 */
#include <functional>
#include <set>

#include "foundation/BrandColors.h"
#include "reading/language/Splitter.h"
#include "reading/markdown/MDStyle.h"
#include "reading/markdown/Markdown.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/Describe.h"
#include "selfcheck/support/UnitTests.h"

using UnitTests::check;
using UnitTests::described;

namespace {

// Keeps the texts and drops the ranges, so a case can be compared with a plain list of strings.
std::vector<QString> split(const QString& text)
{
    std::vector<QString> texts;
    for (const Sentence& sentence : Splitter::sentences(text))
        texts.push_back(sentence.text);
    return texts;
}

// The pieces are joined with nothing between them, so only the 。 marks separate the sentences: 3 +
// 3 + 2 + 2 over the four lines make the ten that sentenceEnds expects. Adding or removing a
// sentence means changing that count, and the last sentence is also compared word for word.
const QString kJapaneseParagraph =
    "図書館は朝九時に開きます。本を借りたい場合は、カードを持ってきてください。返却が遅れると、少額の罰金がかかります。"
    "新しい本は毎週月曜日に棚に並びます。予約した本が届いたら、メールでお知らせします。館内では静かにしてください。"
    "飲み物は蓋つきの容器に限り持ち込めます。二階には自習室があり、電源も使えます。"
    "閉館は夜八時ですが、土曜日は六時に閉まります。祝日は休館となりますので、ご注意ください。";

const char* name(Appearance appearance)
{
    return appearance == Appearance::Light ? "light" : "dark";
}

// The box or cell that a shown text stands in.
std::shared_ptr<const TextBlock> block(const AttributedText& display, const QString& text)
{
    // Takes the first occurrence, so the text looked for must not also stand earlier in the
    // display, or the block of the wrong place is returned.
    const qsizetype at = display.text().indexOf(text);
    if (at < 0)
        return nullptr;
    // Ordinary text may have no paragraph style, or one without blocks; both give null, which is
    // how a caller sees that text is not boxed.
    const auto& paragraph = display.at(at).paragraph;
    return paragraph && !paragraph->blocks.empty() ? paragraph->blocks.front() : nullptr;
}

// Darkens a light panel, lightens a dark one.
bool isTinted(const std::shared_ptr<const TextBlock>& block, Appearance appearance)
{
    // A missing block or background counts as not tinted, so callers can pass on the result of
    // block() without testing it first.
    if (!block || !block->background)
        return false;
    const QColor tint = block->background->resolved(appearance);
    // A fully transparent colour is no tint. Otherwise its lightness must oppose the panel: faint
    // black has lightness 0, so on a light panel both sides of the comparison are false and the
    // result is true, while the same black on a dark panel fails.
    return tint.alphaF() > 0 && (tint.lightnessF() >= 0.5) == (appearance == Appearance::Dark);
}

// A background is resolved separately for each appearance, so a tint that works on one panel
// proves nothing about the other.
constexpr Appearance kAppearances[] = { Appearance::Light, Appearance::Dark };

// One header row and one body row; the cases find them by the words "Name" and "first", which
// therefore have to stay unique in the table.
const QString kTable = "| Name | Size |\n| --- | --- |\n| first | 1 |\n";

}

namespace Suites {

void sentenceEnds()
{
    struct Case {
        const char* name;
        QString text;
        // Spaces and line breaks after a sentence belong to it and must be written out here, while
        // blank lines before the first sentence belong to none. Text that is blank throughout
        // gives an empty list.
        std::vector<QString> expected;
    };
    // 750 UTF-16 units with a space at each fifth, so the cut expected at 600 falls right after a
    // space, leaving 120 words before it and 30 after.
    const QString endless = QString("word ").repeated(150);
    // In the case without spaces, the leading "a" makes the offsets odd: each emoji takes two
    // units, so unit 600 would be the first half of the 300th emoji. The expected cut is one unit
    // earlier, after 1 + 2 × 299 = 599 units, which keeps the pair whole.
    const Case cases[] = {
        { "a text without sentence ends is cut between words", endless, { endless.left(600), endless.mid(600) } },
        { "a text without spaces is cut between characters", "a" + QString("👍").repeated(400),
            { "a" + QString("👍").repeated(299), QString("👍").repeated(101) } },
        { "Chinese ends at 。！？", "图书馆早上九点开门。如果你想借书，请带上你的借书证！逾期归还需要支付少量罚款吗？",
            { "图书馆早上九点开门。", "如果你想借书，请带上你的借书证！", "逾期归还需要支付少量罚款吗？" } },
        { "Hindi ends at the danda",
            "पुस्तकालय सुबह नौ बजे खुलता है। अगर आप किताबें लेना चाहते हैं तो अपना कार्ड लाइए। देर से लौटाने पर थोड़ा जुर्माना लगता है।",
            { "पुस्तकालय सुबह नौ बजे खुलता है। ", "अगर आप किताबें लेना चाहते हैं तो अपना कार्ड लाइए। ",
                "देर से लौटाने पर थोड़ा जुर्माना लगता है।" } },
        { "a closing bracket and a run of marks stay with their sentence",
            "「こんにちは。」と彼は言った。本当？！はい。",
            { "「こんにちは。」", "と彼は言った。", "本当？！", "はい。" } },
        { "a full-width decimal point is not a sentence end", "円周率は３．１４です。", { "円周率は３．１４です。" } },
        { "English abbreviations and decimals", "Dr. Lee arrived at 3.14 p.m. today. He left early.",
            { "Dr. Lee arrived at 3.14 p.m. today. ", "He left early." } },
        { "English money and marks", "It costs $1.2B. That is a lot! Is it? Yes.",
            { "It costs $1.2B. ", "That is a lot! ", "Is it? ", "Yes." } },
        { "English initials", "J. R. R. Lee wrote it, etc. Then he stopped.",
            { "J. R. R. Lee wrote it, etc. Then he stopped." } },
        { "an English closing quote stays with its sentence", "He said \"Stop.\" Then he left.",
            { "He said \"Stop.\" ", "Then he left." } },
        { "line breaks end a sentence and belong to it", "\n\nLine one\n\n\nline two",
            { "Line one\n\n\n", "line two" } },
        { "a blank text has no sentences", " \t\n  ", {} },
    };
    const std::vector<QString> japanese = split(kJapaneseParagraph);
    check("a ten-sentence Japanese paragraph is ten sentences", japanese.size() == 10,
        [&] { return QString::number(japanese.size()) + ": " + described(japanese); });
    // back() must not be called on an empty list, so a placeholder stands in and the comparison
    // below simply fails.
    const QString last = japanese.empty() ? "nil" : japanese.back();
    check("the Japanese paragraph's last clause is its own sentence",
        last == "祝日は休館となりますので、ご注意ください。", [&] { return last; });
    // The copy made by text = text gives the lambda a variable of its own, because a structured
    // binding could not be captured directly before C++20.
    for (const auto& [name, text, expected] : cases)
        check(name, split(text) == expected, [&, text = text] { return described(split(text)); });
}

// A spoken word is lit where it is shown, and a click there goes back to it, whatever stands before it.
void spokenAndShown()
{
    struct Case {
        const char* name;
        QString text;
        // Looked up in the spoken text, not in the Markdown source, so it has to be written as it
        // is spoken.
        QString word;
        QString sentence;     // as it is washed
    };
    // Each text puts something before the word that makes offsets in source, shown and spoken text
    // drift apart: markup that vanishes, a table or code box, or emoji and letters that take more
    // than one UTF-16 unit. A mapping that counts characters wrongly lands beside the word.
    const Case cases[] = {
        { "after a table and an emoji", "| a | 🎉 |\n|---|---|\n| 1 | 2 |\n\n🎉 and after", "after", "🎉 and after" },
        { "after a code box", "```js\nconst a = '👍'\n```\nIt *runs* now.", "now", "It runs now." },
        { "in Hebrew after bold", "**שלום 👋** עולם.", "עולם", "שלום 👋 עולם." },
        { "in Arabic in a list", "- أولاً\n- ثانياً **مهم** جداً", "جداً", "ثانياً مهم جداً" },
        { "after code that is said by its name", "Call `src/main.cpp` or `run(👍)` today.", "today",
            "Call src/main.cpp or run(👍) today." },
        { "after a family of four scalars", "👩‍👩‍👧 said [all of **it**](https://example.com/a) twice.",
            "twice", "👩‍👩‍👧 said all of it twice." },
        { "after code between three backticks", "```run()```\nand then on.", "then", "and then on." },
        { "in a numbered item", "3) the _third_ one", "one", "3) the third one" },
        { "in a heading after a rule", "***\n## Über *uns* 𝒳 heute", "heute", "Über uns 𝒳 heute" },
        { "with Windows line ends", "First.\r\n\r\n> quoted `x` text\r\n", "text", "quoted x text" },
    };
    for (const auto& [name, text, word, sentence] : cases) {
        const CleanedText cleaned = Markdown::parse(text, true);
        // A missing range turns into the word "nothing", which matches no expected text, so a
        // failed mapping shows up as a failed comparison.
        const auto shownText = [&](const std::optional<TextRange>& range) {
            return range ? cleaned.display.text().mid(range->at, range->length) : QString("nothing");
        };
        // The last occurrence is the one with the most text and markup before it, which is where
        // an error in the offsets would have added up.
        const TextRange spoken { cleaned.spoken.lastIndexOf(word), word.size() };
        const auto shown = cleaned.displayRange(spoken);
        check(QString("a word is lit where it is shown: ") + name, shownText(shown) == word,
            [&] { return shownText(shown); });
        // Only the start of the shown range is mapped back, and it must give exactly the spoken
        // offset we began with.
        check(QString("a click on it goes back to it: ") + name, shown && cleaned.spokenIndex(shown->at) == spoken.at);

        const std::vector<Sentence> sentences = Splitter::sentences(cleaned.spoken);
        // The sentence must contain the whole word; one that merely touches it would mean the
        // splitter had cut through the word.
        const auto holding = std::find_if(sentences.begin(), sentences.end(),
            [&](const Sentence& candidate) { return candidate.range().contains(spoken); });
        // The sentence is mapped as one span of the shown text, so words in bold, code or links
        // inside it must be covered without a break.
        const QString washed =
            holding == sentences.end() ? "no sentence" : shownText(cleaned.displaySpan(holding->range()));
        check(QString("its whole sentence is washed: ") + name, washed == sentence, [&] { return washed; });
    }
    const QString bullet = "- item";
    // Position 0 of the shown text is the bullet itself, which has to lead to spoken position 0,
    // where the item begins.
    check("a click on a bullet goes to its item", Markdown::parse(bullet, true).spokenIndex(0) == 0);
    const QString plain = Markdown::parse("## Hi\r\n* one\r\n* two", false).spoken;
    check("without rendering, markup is only left out", plain == "Hi\none\ntwo", [&] { return plain; });
}

void markdownCodeBlocks()
{
    const CleanedText cleaned = Markdown::parse("Intro.\n\n```swift\nlet a = 1\nlet b = 2\n```\n\nAfter.", true);
    const QString body = "let a = 1\nlet b = 2";
    const qsizetype at = cleaned.display.text().indexOf(body);
    check("code block body is shown", at >= 0, [&] { return cleaned.display.text(); });
    // The runs below are taken from this offset, so there is nothing to examine without it.
    if (at < 0)
        return;
    // Compares boxes by identity, not by look: two boxes with equal colours would still count as
    // two. The display keeps the blocks alive while the raw pointers are in use.
    std::set<const TextBlock*> boxes;
    for (const AttributedText::Run& run : cleaned.display.runs({ at, body.size() })) {
        check("code block text is full label colour", run.attributes.foreground == kBodyColor);
        const auto box = block(cleaned.display, cleaned.display.text().mid(run.range.at, run.range.length));
        for (const Appearance appearance : kAppearances)
            check(QString("code block box is tinted for ") + name(appearance), isTinted(box, appearance));
        boxes.insert(box.get());
    }
    check(
        "every code line shares one box", boxes.size() == 1, [&] { return QString::number(boxes.size()) + " boxes"; });
    // The language after the fence becomes part of the announcement, so "swift" is spoken as
    // "Swift code block." in place of the two lines of code.
    check("code block is still announced, not read",
        cleaned.spoken.contains("Swift code block.") && !cleaned.spoken.contains("let a"),
        [&] { return cleaned.spoken; });
    check("text after a code block is not boxed", !block(cleaned.display, "After."));
}

void markdownTableHeaderTint()
{
    const AttributedText table = Markdown::parse(kTable, true).display;
    const auto header = block(table, "Name");
    check("table header cell is a table block", header && header->table);
    for (const Appearance appearance : kAppearances)
        check(QString("table header tinted for a ") + name(appearance) + " panel", isTinted(header, appearance));
    const auto body = block(table, "first");
    check("table body cell is a table block", body && body->table);
    // A missing body cell has already failed the check above, so it is let through here and
    // reported once.
    check("table body row is not tinted", !body || !body->background);
}

void markdownTableBorders()
{
    // The parsed result is gone at the end of this statement; the shared pointer keeps the block
    // for the check that follows.
    const auto body = block(Markdown::parse(kTable, true).display, "first");
    check("table border has the separator colour", body && body->border == SystemColor::kSeparator);
}

}
