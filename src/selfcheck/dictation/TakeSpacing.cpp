#include "dictation/field/TakeSpacing.h"

#include "dictation/keys/HotkeyMonitor.h"
#include "selfcheck/Suites.h"
#include "selfcheck/dictation/TypedField.h"

using UnitTests::check;

namespace {

const QString kEnglish = "My name is Nora.", kEnglishOpen = kEnglish.chopped(1), kSecond = "I live in Northampton.";
const QString kJapanese = "私はノラです。", kJapaneseOpen = kJapanese.chopped(1);
const QString kGreeting = "Dear Max,\n";

struct Rule {
    QString name;
    std::optional<QString> before;
    QString take;
};

void checkRules(bool needsSpace, const std::vector<Rule>& rules)
{
    for (const Rule& rule : rules)
        check((needsSpace ? "space: " : "no space: ") + rule.name,
            TakeSpacing::needsSpace(rule.before, rule.take) == needsSpace,
            [&] { return rule.before.value_or("nil") + " + " + rule.take; });
}

void englishRules()
{
    checkRules(true,
        {
            { "en after a period", kEnglish, kSecond },
            { "en after a closing curly quote", "He said “hi.”", "Then he left." },
            { "en after a closing straight quote", "He said \"hi.\"", "Then he left." },
            { "en after a closing bracket", "It works (mostly)", "and ships." },
            { "en after an apostrophe ending a word", "the students'", "books" },
            { "en mid-sentence, letter then letter", "I went to the", "store yesterday." },
            { "en mid-sentence, digit then letter", "Room 12", "is free." },
            { "en before a digit", "We need", "3 more chairs." },
            { "en before an opening quote", "He said:", "\"Hello.\"" },
            { "en before an opening bracket", "Done.", "(Mostly.)" },
            { "es before a question", "Hola.", "¿Cómo estás?" },
            { "es before an exclamation", "Hola.", "¡Qué bien!" },
        });
    for (const QString mark : { "!", "?", ",", ":", ";" })
        checkRules(true, { { "en after " + mark, "Wait" + mark, "Then go." } });
    checkRules(false,
        {
            { "empty field", "", "Hello." },
            { "nothing known before the caret", std::nullopt, "Hello." },
            { "after a space", kEnglish + ' ', "I live here." },
            { "after a newline", kGreeting, "Thanks for the note." },
            { "after a tab", "Name:\t", "Nora" },
            { "after a no-break space", "Nora.\u00A0", "I live here." },
            { "after an opening bracket", "It works (", "mostly)" },
            { "after an opening curly quote", "He said “", "hi" },
            { "after an opening straight quote", "He said \"", "hi" },
            { "after an opening question mark", "Hola. ¿", "Cómo estás?" },
            { "before an opening quote with no word after it", "Nora.", "\"" },
            { "before an empty take", "Nora.", "" },
        });
    for (const QString mark : { ",", ".", "?", "!", "…", ";", ":", "-", ")" })
        checkRules(false, { { "before a take starting with " + mark, kEnglishOpen, mark + " and more" } });
}

void eastAsianRules()
{
    checkRules(true,
        {
            { "ko after a period", "제 이름은 준입니다.", "노샘프턴셔에 살아요." },
            { "ko two takes mid-sentence", "안녕하세요", "반갑습니다." },
            { "ko then en", "네, 알겠습니다.", "Thanks." },
            { "en then ko", kEnglish, "저는 준입니다." },
            { "ja then en", kJapaneseOpen, kEnglish },
            { "ja 。 then en", kJapanese, kEnglish },
            { "en then ja", kEnglish, kJapanese },
            { "zh 。 then en", "我们下周发布。", "OK." },
            { "ja then ko", "はい。", "네, 알겠습니다." },
            { "ko then ja", "네.", "はい。" },
        });
    checkRules(false,
        {
            { "ja after 。", kJapanese, "ノーサンプートンに住んでいます。" },
            { "ja two takes mid-sentence", kJapaneseOpen, "よろしくお願いします。" },
            { "ja after a full-width ！", "本当！", "すごいですね。" },
            { "ja after a full-width ？", "本当？", "はい。" },
            { "ja after 、", "はい、", "そうです。" },
            { "ja after a closing 」", "「はい」", "と言った。" },
            { "ja before 「", "彼は", "「はい」と言った。" },
            { "ja before a full-width digit", "会議は", "３時からです。" },
            { "ja across an ASCII digit", "会議は3", "時からです。" },
            { "ja before an ASCII digit and kana", "会議は", "3時からです。" },
            { "ja katakana with ー", "コーヒー", "ください。" },
            { "zh after 。", "我们下周发布。", "请准备好。" },
            { "zh after a full-width ，", "你好，", "我是小明。" },
            { "zh mid-sentence", "我们", "明天见。" },
            { "ja then punctuation", kJapaneseOpen, "。" },
        });
}

void textBeforeTheCaret()
{
    const std::tuple<QString, AXField::Read, std::optional<QString>> cases[] = {
        { "the text before the caret", { "Nora. Then", 5, 0 }, "Nora." },
        { "before a selection the take replaces", { "Nora. wrong", 6, 5 }, "Nora. " },
        { "no selected range is unknown", { "Nora.", std::nullopt, 0 }, std::nullopt },
        { "a caret at 0 in a field with text is unknown (a terminal's)", { "$ ls", 0, 0 }, std::nullopt },
        { "only the end of a long field", { QString(100'000, 'x') + "Nora.", 100'005, 0 }, QString(11, 'x') + "Nora." },
    };
    for (const auto& [name, read, before] : cases)
        check("spacing read: " + name, TakeSpacing::beforeCaret(read) == before);
}

void lastTakeIsRemembered()
{
    const InsertionMemory::Spot app { 42 }, field { 42, AXElement { ":1.42", "/a" } },
        otherField { 42, AXElement { ":1.42", "/b" } };
    InsertionMemory memory;
    check("spacing memory: nothing before any take", !memory.tail(app));
    memory.landed(kEnglish, app, memory.currentEpoch());
    check("spacing memory: the last take's end, same app", memory.tail(app).value_or("").endsWith("Nora."));
    check("spacing memory: not in another app", !memory.tail({ 43 }));
    check("spacing memory: not where a field is named and the last take's was not", !memory.tail(field));
    memory.landed("Nora.", field, memory.currentEpoch());
    check("spacing memory: the same field", memory.tail(field) == "Nora.");
    check("spacing memory: not another field", !memory.tail(otherField));
    check("spacing memory: not where no field is named and the last take's was", !memory.tail(app));
    memory.userActed();
    check("spacing memory: a key or click forgets it", !memory.tail(field));
    const quint64 epoch = memory.currentEpoch();
    memory.userActed();
    memory.landed("Nora.", app, epoch);
    check("spacing memory: a key or click while the take landed wins", !memory.tail(app));
}

void listenerReportsInput()
{
    using Type = platform::KeyEvent::Type;
    const int64_t voiceKey = KeyCombo::defaultVoice().keyCode;
    HotkeyMonitor monitor;
    int inputs = 0;
    monitor.onInput = [&inputs] { ++inputs; };
    const std::tuple<Type, int64_t, uint64_t> events[] = { { Type::KeyDown, 0, 0 }, { Type::LeftMouseDown, 0, 0 },
        { Type::KeyDown, 53, 0 }, { Type::FlagsChanged, voiceKey, platform::kOptionFlag },
        { Type::FlagsChanged, voiceKey, 0 } };
    for (const auto& [type, keyCode, flags] : events)
        monitor.simulate({ type, keyCode, flags, 0, {} });
    check("spacing memory: the listener reports keys and clicks, not the voice key", inputs == 3,
        [&] { return QString::number(inputs); });
}

void liveTextIsSpaced()
{
    TypedField field({ kEnglish });
    field.types("i live in").check("live: the first live text lands after a space", kEnglish + " i live in");
    field.check(
        "live: the correction keeps the space and lands whole", kEnglish + ' ' + kSecond, field.corrects(kSecond));
    check("live: the correction does not delete the space", field.typer.correctionKeystrokes() == 11);
    check(
        "live: a landed take is remembered for the next", field.memory->tail({}).value_or("").endsWith("Northampton."));
    check("live: the guard's read-back holds the spaced text",
        LiveTyper::fieldHoldsTyped(kEnglish + " i live in", std::nullopt, 0, " i live in"));

    TypedField({ kGreeting }).types("thanks").check("live: nothing after a newline", kGreeting + "thanks");
    TypedField open({ kEnglishOpen });
    open.check("live: whisper's text starting with punctuation takes the space back", kEnglishOpen + ", and more.",
        open.types("and more").corrects(", and more."));
    TypedField({ kJapanese })
        .types("よろしく")
        .check("live: Japanese after 。 lands with no space", kJapanese + "よろしく");

    TypedField cancelled({ "Nora." });
    cancelled.types("I live").typer.eraseAll();
    cancelled.check("live: Esc takes the space back too", "Nora.");
}

void unreadableFieldsGoByMemory()
{
    TypedField known({ .text = kEnglish, .unreadable = true });
    known.memory->landed(kEnglish, {}, 0);
    known.types("I live").check(
        "live: an unreadable field after the last take here gets a space", kEnglish + " I live");
    check("live: the take's first key forgets the last take", !known.memory->tail({}));

    TypedField touched({ .text = kEnglish, .unreadable = true });
    touched.memory->landed(kEnglish, {}, 0);
    touched.memory->userActed();
    touched.types("I live").check("live: an unreadable field after a key or click gets nothing", kEnglish + "I live");

    TypedField({ .unreadable = true })
        .types("I live")
        .check("live: an unreadable field with no last take gets nothing", "I live");
}

void invisibleAndJoiningCharacters()
{
    checkRules(true,
        {
            { "after a zero-width space following a period", "Nora.\u200B", "I live here." },
            { "after a word joiner", "Nora.\u2060", "I live here." },
            { "a take behind a zero-width space", "Nora.", "\u200BI live here." },
            { "still after a period", "example.org.", "Then go." },
        });
    checkRules(false,
        {
            { "after a space then a zero-width space", "Nora. \u200B", "I live here." },
            { "after a space then a byte-order mark", "Nora. \uFEFF", "I live here." },
            { "after a newline then a zero-width space", kGreeting + "\u200B", "Thanks." },
            { "only format characters before the caret", "\u200B\uFEFF", "Hello." },
            { "Japanese across a zero-width space", kJapanese + "\u200B", "よろしく。" },
            { "email after @", "max@", "example.org" },
            { "URL after //", "https://", "example.org" },
            { "path after /", "~/workspace/", "quorvane" },
            { "Windows path after \\", "C:\\Users\\", "Max" },
            { "identifier after _", "snake_", "case" },
            { "after $", "It costs $", "5." },
            { "hyphenated word after -", "well-", "known" },
            { "after an em dash", "Wait—", "what?" },
        });
}

void logLines()
{
    using TakeSpacing::logLine;
    using TakeSpacing::Source;
    check("spacing log: the field read's time",
        logLine(" ", Source::Field, 0.0123, false) == "spacing: a space before the take (the field, read in 12.3 ms)");
    check("spacing log: a read made at the press says so",
        logLine("", Source::Field, 0.004, true)
            == "spacing: none before the take (the field, read at the press in 4.0 ms)");
    check("spacing log: no read, no time",
        logLine("", Source::Unknown, std::nullopt, false) == "spacing: none before the take (nothing known)");
}

void fieldIsReadOnce()
{
    const auto begin = [](TypedField& field) {
        field.typer.captureFocus();
        field.typer.flush();
    };
    const auto typesAfter = [](TypedField& field, int reads, const QString& name) {
        field.types("I live");
        field.check(name, kEnglish + " I live", field.typer.spacingReads() == reads);
    };
    TypedField quiet({ kEnglish }), busy({ .text = kEnglish, .unreadable = true }), typedInto({ kEnglish }), landedIn;
    begin(quiet);
    check("live: the field is read when the take begins", quiet.typer.spacingReads() == 1);
    typesAfter(quiet, 1, "live: the first text reuses the read from the begin");

    begin(busy);
    busy.sink->unreadable = false;
    typesAfter(busy, 2, "live: a field that did not answer then is read again");

    begin(typedInto);
    typedInto.sink->text += ' ';
    typedInto.memory->userActed();
    typesAfter(typedInto, 2, "live: a key since the begin reads the field again");

    begin(landedIn);
    landedIn.sink->text = kEnglish;
    landedIn.memory->landed(kEnglish, {}, 0);
    typesAfter(landedIn, 2, "live: a take that landed since the begin reads the field again");
}

}

void Suites::takeSpacing()
{
    englishRules();
    eastAsianRules();
    textBeforeTheCaret();
    lastTakeIsRemembered();
    listenerReportsInput();
    liveTextIsSpaced();
    unreadableFieldsGoByMemory();
}

void Suites::takeSpacingReview()
{
    invisibleAndJoiningCharacters();
    logLines();
    fieldIsReadOnce();
}
