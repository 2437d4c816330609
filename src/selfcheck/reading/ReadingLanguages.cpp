/*
 * Checks how text in mixed languages is cut into runs, which voice reads each run, and when a
 * whole reading stays in one voice. Sample texts pass through Splitter and then LanguageRouter or
 * Reader, and the results are flattened into codes, tagged lines or voice names that can be
 * compared. A reading is either routed, where runs take the voice declared for their language, or
 * held, where one shared voice carries it. A language chosen by hand, "read as", takes the place
 * of the automatic decision, and clearing it brings that decision back. Tests that build Reader
 * objects keep a HeldGeneration alive meanwhile.
 */
#include <map>

#include "engine/VoiceMenus.h"
#include "reading/Reader.h"
#include "reading/language/LanguageRouter.h"
#include "reading/language/Splitter.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/Describe.h"
#include "selfcheck/support/UnitTests.h"

using UnitTests::check;
using UnitTests::described;

namespace {

using Languages = std::vector<LanguagePref>;
using Code = std::optional<QString>;

// The voice names are what the checks compare, so they must differ from each other. The two Korean
// entries share a code and differ only in voice, which lets a test tell a changed voice from a
// changed language.
const LanguagePref kEnglish { "en-US", Provider::Kokoro, "af_bella" };
const LanguagePref kKorean { "ko-KR", Provider::Supertonic, "st_ko_F2" };
const LanguagePref kOtherKorean { "ko-KR", Provider::Supertonic, "st_ko_F3" };
const Languages kBoth { kEnglish, kKorean };

const QString kDesignMeeting =
    "I met with the design team this morning to go over the launch plan. 김민준 said the onboarding screens "
    "still need another pass before Friday. We agreed to ship the beta next week and collect feedback from "
    "the first users.";
const QString kForecast =
    "The quarterly numbers came in higher than expected. We will walk through them at the 회의 on Thursday "
    "afternoon. Please bring any questions you have about the forecast.";
const QString kKoreanNote = "오늘 meeting은 3시에 시작해요. 자료는 Notion에 올려 두었으니 미리 확인해 주세요.";
const QString kRent =
    "Rent is due on Friday. 임대료는 금요일까지 내야 합니다. The landlord asked for a bank transfer. 계좌번호는 문자로 보내 "
    "준대요.";
const QString kGrandmother =
    "My grandmother calls every Sunday. She always asks \"밥은 먹고 다니니?\" before anything else. It means she "
    "wants to know if I am eating well. I love that about her.";
const QString kAttendees =
    "Attendees for Thursday's planning session:\n- 김민준\n- 이서연\n- 박지훈\nAgenda: review the launch checklist, "
    "assign owners for the open items, and agree on the date.";
const QString kVendor =
    "Our team met the vendor today. They quoted a lower price than last year. We want a second quote anyway. The "
    "contract runs for two years. Legal will review it next week. 계약서는 다음 주에 법무팀이 검토할 예정입니다. Finance signs "
    "off after that. We hope to close by the end of the month.";
const QString kLinks =
    "회의 자료는 아래 링크에 올려 두었습니다.\n"
    "https://docs.example.com/document/d/1aB2cD3eF4gH5iJ6kL7mN8oP9qR0sT/edit?usp=sharing&tab=t0\n010-1234-5678\n"
    "문의 사항은 위 번호로 연락 주세요.";
const QString kCrash = "어제 MacBook Pro 업데이트하고 나서 Chrome이랑 Notion이 계속 튕겨요.";

std::vector<QString> sentences(const QString& text)
{
    return Reader::texts(Splitter::sentences(text));
}

std::vector<Code> codes(const std::vector<LanguageRun>& runs)
{
    std::vector<Code> codes;
    for (const LanguageRun& run : runs)
        codes.push_back(run.code);
    return codes;
}

// Each run becomes its code in brackets and its exact text, with "—" for a run without a code.
// Spaces are kept, so the expected lines also fix on which side of a cut the space falls: it ends
// the earlier run.
std::vector<QString> lines(const std::vector<LanguageRun>& runs, const QString& text)
{
    std::vector<QString> lines;
    for (const LanguageRun& run : runs)
        lines.push_back("[" + run.code.value_or("—") + "] " + run.text(text));
    return lines;
}

QString voiceOf(const std::optional<LanguagePref>& language, const QString& none = "none")
{
    return language ? language->voice : none;
}

// Readings that only note where they would begin to render.
class HeldGeneration {
public:
    // The flag is static and so reaches every Reader in the process. The destructor sets it to
    // false whatever it was before, so two of these must not overlap: the end of the inner one
    // would let the outer one's readings render.
    HeldGeneration() { Reader::testHoldGeneration = true; }
    ~HeldGeneration() { Reader::testHoldGeneration = false; }
};

void numbersInSentences()
{
    const Languages declared { kEnglish, kOtherKorean };
    const auto runs = [&](const QString& text) { return lines(LanguageRouter::route(text, declared), text); };
    struct Case {
        const char* name;
        QString text;
        std::vector<QString> expected;
    };
    const Case cases[] = {
        { "a number glued to Hangul goes with it (3시)", "The rent is due on Friday, 3시까지 내야 합니다.",
            { "[en-US] The rent is due on Friday, ", "[ko-KR] 3시까지 내야 합니다." } },
        { "a number glued to Hangul goes with it (1,550,000원)", "The total is 1,550,000원이에요.",
            { "[en-US] The total is ", "[ko-KR] 1,550,000원이에요." } },
        { "a number glued to Hangul goes with it (3개)", "I bought 3개 of them at the market yesterday.",
            { "[en-US] I bought ", "[ko-KR] 3개 ", "[en-US] of them at the market yesterday." } },
        { "a sentence opening on a number keeps it", "2번째 줄을 보세요.", { "[ko-KR] 2번째 줄을 보세요." } },
        { "spaced digits inside English stay English", "Order 4635 373 456 shipped.",
            { "[en-US] Order 4635 373 456 shipped." } },
        { "a number after a space stays with the run before it", "You owe 1,200 dollars by 금요일 오후 5시까지 입니다.",
            { "[en-US] You owe 1,200 dollars by ", "[ko-KR] 금요일 오후 5시까지 입니다." } },
    };
    for (const auto& [name, text, expected] : cases)
        check(name, runs(text) == expected, [&, text = text] { return described(runs(text)); });

    // Separators inside a number must not end the token. If "3:30까지" were cut at the colon,
    // English would read "3:" and Korean only "30까지".
    const std::pair<QString, QString> glued[] = {
        { "Call 010-1234-5678로 연락 주세요.", "010-1234-5678로" },
        { "See you Friday 3:30까지 끝내 주세요.", "3:30까지" },
        { "Due 2026-10-16까지 제출하세요.", "2026-10-16까지" },
        { "It is due 10/16까지, so please hurry.", "10/16까지" },
        { "Read pages 3~5쪽 before the meeting.", "3~5쪽" },
        { "Due 2026.10.16까지 제출하세요.", "2026.10.16까지" },
        { "Due 2026/10/16까지 제출하세요.", "2026/10/16까지" },
    };
    for (const auto& [text, token] : glued) {
        const std::vector<QString> found = runs(text);
        // One Korean line has to contain the whole token. Where the rest of the text is cut is
        // left open, so these cases pin down the token and nothing else.
        const bool isWhole = std::any_of(found.begin(), found.end(),
            [token = token](const QString& line) { return line.startsWith("[ko-KR]") && line.contains(token); });
        check("a glued number is not split inside (" + token + ")", isWhole, [&] { return described(found); });
    }
}

void sentencesWithoutLetters()
{
    const Languages declared { kEnglish, kOtherKorean };
    // Korean has a system voice here, so the case that uses this list shows that digits follow
    // their Korean neighbour with no Supertonic voice declared and none held.
    const Languages systemKorean { kEnglish, { "ko-KR", Provider::Apple, "x" } };
    const std::vector<QString> afterKorean { "회의는 3시예요. ", "4635 373 456." };
    // The markers are sentences of their own. "1. " stands between English and Korean and must
    // take Korean from the item after it, where plain digits in the same place could have followed
    // the text before.
    const std::vector<QString> list { "Shopping list. ", "1. ", "사과 세 개\n", "2) ", "배 두 개\n" };
    struct Case {
        const char* name;
        std::vector<QString> texts;
        size_t index;
        std::optional<LanguagePref> held;
        QString expected;
        const Languages& over;
    };
    // The order of preference shows in the expected codes: letters of the sentence itself, then
    // its neighbours, then the held voice, then the first declared language. "010-1234-5678."
    // after English is en-US although a Korean voice is held, while "4635 373 456." on its own
    // takes ko-KR from that voice, or en-US when none is held.
    const Case cases[] = {
        { "digits alone after Korean are Korean", afterKorean, 1, kOtherKorean, "ko-KR", declared },
        { "digits alone before Korean are Korean", { "4635 373 456. ", "계좌번호예요." }, 0, kOtherKorean, "ko-KR",
            declared },
        { "digits alone after English are English", { "Please call me back. ", "010-1234-5678." }, 1, kOtherKorean,
            "en-US", declared },
        { "digits alone with no neighbours take the held voice's language", { "4635 373 456." }, 0, kOtherKorean,
            "ko-KR", declared },
        { "digits alone with no neighbours and no held voice: the first declared", { "4635 373 456." }, 0, {}, "en-US",
            declared },
        { "digits alone after Korean are Korean without a held voice too", afterKorean, 1, {}, "ko-KR", systemKorean },
        { "a list marker takes the item after it", list, 1, {}, "ko-KR", declared },
        { "a list marker with a parenthesis too", list, 3, {}, "ko-KR", declared },
        { "a list marker after Korean before English is English", { "사과 세 개\n", "2. ", "Pears, two of them.\n" }, 1,
            {}, "en-US", declared },
        { "a sentence with letters is routed by them", afterKorean, 0, kOtherKorean, "ko-KR", declared },
    };
    // The result must be exactly one run, so a sentence that gets the right code but is cut in two
    // fails as well.
    for (const Case& test : cases) {
        const std::vector<Code> found = codes(Reader::runs(test.index, test.texts, test.over, test.held));
        check(test.name, found == std::vector<Code> { test.expected }, [&] { return described(found); });
    }
    // The runs are computed first and then given to heldVoice, which settles whether the held
    // voice may read this sentence. The digits get ko-KR, the language of the held voice, so it
    // stays.
    const auto held =
        Reader::heldVoice(kOtherKorean, afterKorean[1], Reader::runs(1, afterKorean, declared, kOtherKorean));
    check("digits alone in a held Korean read stay in st_ko", voiceOf(held) == "st_ko_F3",
        [&] { return voiceOf(held, "nil"); });
}

void heldReadings()
{
    const Languages japanese { kEnglish, { "ja-JP", Provider::Supertonic, "st_ja_F2" } };
    const Languages chinese { kEnglish, { "zh-CN", Provider::Supertonic, "st_zh_F2" } };
    struct Case {
        const char* name;
        QString text;
        const char* expected;
        const Languages& over;
    };
    // A few foreign words must not decide for the whole text, in either direction. kRent mixes
    // both languages about evenly and is held, while kVendor has a single Korean sentence among
    // English ones and is routed. In kLinks the URL has more Latin letters than the text has
    // Hangul, so a plain count of letters would turn a Korean message into an English one.
    const Case cases[] = {
        { "a Korean name in an English paragraph does not hold the read in Korean", kDesignMeeting, "none", kBoth },
        { "a Korean word in an English paragraph does not hold the read in Korean", kForecast, "none", kBoth },
        { "a Korean read with English words is held in Korean", kKoreanNote, "st_ko_F2", kBoth },
        { "an even English and Korean mix is held in Korean", kRent, "st_ko_F2", kBoth },
        { "English with one quoted Korean sentence is routed", kGrandmother, "none", kBoth },
        { "English notes with Hangul bullet lines are routed", kAttendees, "none", kBoth },
        { "seven English sentences and one Korean one are routed", kVendor, "none", kBoth },
        { "a Korean read with a phone number line and a long URL is held", kLinks, "st_ko_F2", kBoth },
        { "English with a Japanese place name is routed",
            "We landed in the evening and took the train to 東京駅 before dinner. The hotel was a short walk away.",
            "none", japanese },
        { "Japanese with English brand names is held", "今日はMacBookのアップデートをしました。Slackが速くなりました。",
            "st_ja_F2", japanese },
        { "English with a Chinese word is routed",
            "The meeting is in Shanghai. Our partner calls it 会议室 B on the map. We will be there at nine.", "none",
            chinese },
        { "Chinese with an English word is held", "明天的会议上我们会讨论Wi-Fi。请大家准时参加。", "st_zh_F2",
            chinese },
    };
    for (const auto& [name, text, expected, over] : cases) {
        const QString held = voiceOf(Reader::sharedVoice(sentences(text), over));
        check(name, held == expected, [&] { return held; });
    }
}

// The panel has to name the voice that will be heard. With nothing chosen it follows the text, so
// the English paragraph with one Korean name shows af_bella. With ko-KR chosen, the same paragraph
// shows st_ko_F2.
void panelVoices()
{
    struct Case {
        const char* name;
        QString text;
        Code readAs;
        const char* expected;
    };
    const Case cases[] = {
        { "the panel names the English voice for it too", kDesignMeeting, {}, "af_bella" },
        { "the panel names the Korean voice for a Korean read", kKoreanNote, {}, "st_ko_F2" },
        { "the panel names the chosen language's voice", kDesignMeeting, "ko-KR", "st_ko_F2" },
    };
    for (const auto& [name, text, readAs, expected] : cases) {
        const QString shown = voiceOf(Reader::panelLanguage(text, kBoth, readAs));
        check(name, shown == expected, [&] { return shown; });
    }
}

void readAsDecisions()
{
    check("read as English: a Korean read is routed, not held", !Reader::hold({ kCrash }, kBoth, "en-US").voice);
    // Only three runs come back. "MacBook Pro" stands free and is read in English, but Chrome and
    // Notion are followed directly by Hangul particles and open no runs of their own. Choosing
    // English therefore does not hand Korean script to the English voice.
    const std::vector<Code> crash = codes(Reader::runs(kCrash, kBoth, "en-US"));
    check("read as English: the Hangul around the English stays Korean",
        crash == std::vector<Code> { "ko-KR", "en-US", "ko-KR" }, [&] { return described(crash); });
    const std::vector<QString> english = sentences(kDesignMeeting);
    check("read as Korean: an English read is held in st_ko",
        voiceOf(Reader::hold(english, kBoth, "ko-KR").voice) == "st_ko_F2");
    // This sentence has no Hangul at all, so ko-KR can only come from the choice and not from the
    // script.
    const std::vector<Code> first = codes(Reader::runs(english.front(), kBoth, "ko-KR"));
    check("read as Korean: English text goes to Korean", first == std::vector<Code> { "ko-KR" },
        [&] { return described(first); });

    struct Case {
        const char* name;
        QString text;
        Languages over;
        Code readAs;
        std::optional<QString> expected;
    };
    // The log names its reason: a choice made in the panel, or else the share of the read that was
    // measured. The same paragraph gives 4% and is routed, while kRent gives 55% and is held. The
    // last case expects no line at all, which is different from an empty one.
    const Case cases[] = {
        { "read as Korean: the log says it was chosen", kDesignMeeting, kBoth, "ko-KR",
            "held in st_ko_F2 (read as ko-KR, chosen in the panel)" },
        { "the log gives a routed read's share", kDesignMeeting, kBoth, {}, "routed (ko-KR 4% of the read)" },
        { "the log gives a held read's share", kRent, kBoth, {}, "held in st_ko_F2 (ko-KR 55% of the read)" },
        { "no log line without a Supertonic language", kDesignMeeting, { kEnglish }, {}, std::nullopt },
    };
    for (const auto& [name, text, over, readAs, expected] : cases) {
        const auto line = Reader::hold(sentences(text), over, readAs).logLine();
        check(name, line == expected, [&] { return line.value_or("nil"); });
    }
}

void changesWhileReading()
{
    // It is declared before the readers, so they are destroyed first and no reader outlives the
    // hold on rendering.
    const HeldGeneration held;
    const auto shared = [](const Reader& reader) { return voiceOf(reader.sharedVoice(), "nil"); };
    Reader english(kDesignMeeting, "af_bella", 1, kBoth, std::nullopt, false);
    english.setReadAs("ko-KR");
    check("a Reader read as Korean is held", shared(english) == "st_ko_F2");
    // Clearing the choice must bring the decision back from the text. This text is routed by
    // itself, so a held voice that lingers after the choice is gone would show up here.
    english.setReadAs(std::nullopt);
    check("read as Korean, then Auto: routed again", !english.sharedVoice(), [&] { return shared(english); });

    Reader korean(kKoreanNote, "af_bella", 1, kBoth, std::nullopt, false);
    korean.setReadAs("en-US");
    check("a Korean Reader read as English is routed", !korean.sharedVoice());
    korean.setReadAs(std::nullopt);
    check("read as English, then Auto: held again", shared(korean) == "st_ko_F2");

    // The checks on this reader build on each other. The choice is a language and not a voice, so
    // when Settings replaces the Korean voice, ko-KR stays chosen and the reading moves to
    // st_ko_F3. The next step removes Korean, and with no voice left for it the choice itself must
    // be dropped.
    english.setReadAs("ko-KR");
    english.setLanguages({ kEnglish, kOtherKorean });
    check("a new Korean voice in Settings keeps the choice, in the new voice",
        english.readAs() == "ko-KR" && shared(english) == "st_ko_F3",
        [&] { return english.readAs().value_or("Auto") + " " + shared(english); });
    english.setLanguages({ kEnglish });
    check("Korean removed in Settings: back to Auto", !english.readAs() && !english.sharedVoice());

    // Every sentence gets a path, so that the reader takes all of them as rendered. The checks
    // only ask whether a path is still set, so the file need not exist.
    std::vector<Sentence> rendered = Splitter::sentences(kDesignMeeting);
    for (Sentence& sentence : rendered)
        sentence.audioPath = "/nonexistent/quorvane-unit-test.wav";
    Reader reader(rendered, "af_bella", 1, kBoth, std::nullopt, false);
    reader.skip(1);
    check("mid-read: on the second sentence", reader.currentSentenceIndex() == 1,
        [&] { return QString::number(reader.currentSentenceIndex()); });
    // With the reader on index 1, the change must drop the audio of sentences 1 and 2 and keep
    // that of sentence 0. testGeneratedFrom then has to be 1, which shows that rendering would
    // start at the current sentence and not at the beginning.
    reader.setReadAs("ko-KR");
    check("mid-read change: the sentence already read keeps its audio", reader.sentences()[0].audioPath.has_value());
    check("mid-read change: the current sentence and the rest are made again",
        !reader.sentences()[1].audioPath && !reader.sentences()[2].audioPath);
    check("mid-read change: generation restarts at the current sentence", reader.testGeneratedFrom == 1U,
        [&] { return reader.testGeneratedFrom ? QString::number(*reader.testGeneratedFrom) : "nil"; });
}

// Gives 39 languages: the two shared ones, 8 for Kokoro, 24 for Supertonic and 5 for system
// voices. Supertonic names are built from the first two letters, so "de-DE" becomes "st_de_M1".
// The names only have to be distinct enough to compare, as nothing is spoken with them here.
Languages allLanguages()
{
    Languages languages { kEnglish, kKorean };
    const std::pair<const char*, const char*> kokoro[] = { { "en-GB", "bf_emma" }, { "es-ES", "ef_dora" },
        { "fr-FR", "ff_siwis" }, { "it-IT", "if_sara" }, { "pt-BR", "pf_dora" }, { "hi-IN", "hf_alpha" },
        { "ja-JP", "jf_alpha" }, { "zh-CN", "zf_xiaobei" } };
    for (const auto& [code, voice] : kokoro)
        languages.push_back({ code, Provider::Kokoro, voice });
    for (const char* code : { "ar-SA", "bg-BG", "cs-CZ", "da-DK", "de-DE", "el-GR", "et-EE", "fi-FI", "hr-HR", "hu-HU",
             "id-ID", "lt-LT", "lv-LV", "nl-NL", "pl-PL", "pt-PT", "ro-RO", "ru-RU", "sk-SK", "sl-SI", "sv-SE", "tr-TR",
             "uk-UA", "vi-VN" })
        languages.push_back({ code, Provider::Supertonic, "st_" + QString(code).left(2) + "_M1" });
    for (const char* code : { "th-TH", "he-IL", "nb-NO", "ca-ES", "ms-MY" })
        languages.push_back({ code, Provider::Apple, QString("com.apple.voice.compact.") + code + ".x" });
    return languages;
}

// The voices that read a sentence, in order.
std::vector<QString> voices(
    const QString& text, const Languages& over, const Code& readAs, const std::optional<LanguagePref>& held)
{
    const std::vector<LanguageRun> runs = Reader::runs(text, over, readAs);
    // A voice for the whole sentence takes precedence, and the runs then no longer matter.
    // Otherwise there is one name per run, so two runs in the same language give the same name
    // twice. A run whose language is not declared gives "—".
    if (const auto whole = Reader::wholeSentenceVoice(text, runs, held))
        return { whole->voice };
    std::vector<QString> voices;
    for (const LanguageRun& run : runs) {
        const LanguagePref* language = Reader::declared(over, run.code);
        voices.push_back(language ? language->voice : "—");
    }
    return voices;
}

void keepsItsScript(const QString& prefix, const LanguagePref& language, const Languages& over)
{
    static const std::map<QString, QString> greetings { { "ar", "مرحبا" }, { "bg", "Здравей" }, { "el", "Γεια σου" },
        { "hi", "नमस्ते" }, { "ja", "こんにちは" }, { "ru", "Привет" }, { "uk", "Привіт" }, { "zh", "你好" },
        { "th", "สวัสดี" }, { "he", "שלום" }, { "ko", "안녕하세요" } };
    const auto greeting = greetings.find(language.code.left(2));
    // A language without a greeting in the table, such as de-DE, is passed over without a check.
    if (greeting == greetings.end())
        return;
    const QString text = "She said " + greeting->second + " and smiled.";
    // The greeting sits in an English sentence while another language is chosen, so the choice
    // pulls one way and the script the other. The language under test is skipped as a choice,
    // since the two would then agree.
    for (const QString& chosen : { kEnglish.code, kKorean.code }) {
        if (chosen == language.code)
            continue;
        const std::vector<LanguageRun> runs = Reader::runs(text, over, chosen);
        // The run must contain the whole greeting. "Γεια σου" has a space in it, so a cut at that
        // space would leave no matching run and fail the check.
        const auto run = std::find_if(runs.begin(), runs.end(),
            [&](const LanguageRun& candidate) { return candidate.text(text).contains(greeting->second); });
        check(prefix + ": its script stays " + language.code + " when " + chosen + " is chosen",
            run != runs.end() && run->code == language.code, [&] { return described(lines(runs, text)); });
    }
}

void readAs(const LanguagePref& language)
{
    const QString prefix = "read as " + language.code + " (" + Providers::rawValue(language.provider) + ")";
    // The language is added only if its code is not there yet, so en-US and ko-KR run with two
    // languages and the others with three. A second entry for the same code would make it unclear
    // which voice is meant.
    Languages over = kBoth;
    if (!Reader::declared(kBoth, language.code))
        over.push_back(language);
    const std::vector<QString> texts = sentences(kDesignMeeting);
    const Reader::Hold hold = Reader::hold(texts, over, language.code);
    const QString held = voiceOf(hold.voice, "routed");
    // Only a Supertonic voice can hold a reading. For a language with a Kokoro or system voice the
    // reading stays routed, and the choice shows in the voices of the runs instead.
    check(prefix + ": held only in a Supertonic voice",
        held == (language.provider == Provider::Supertonic ? language.voice : "routed"), [&] { return held; });
    const QString line = hold.logLine().value_or("nil");
    check(prefix + ": the log names it", line.contains("read as " + language.code), [&] { return line; });

    const std::vector<QString> own { language.voice };
    const auto voicesOf = [&](size_t sentence) { return voices(texts[sentence], over, language.code, hold.voice); };
    check(prefix + ": English sentences in its voice", voicesOf(0) == own && voicesOf(2) == own,
        [&] { return described(voicesOf(0)) + described(voicesOf(2)); });
    // The second sentence opens with 김민준, so the Korean voice comes first and the chosen one reads
    // the rest: for de-DE that is st_ko_F2, then st_de_M1. This applies to a held reading too, so
    // the held voice must give up the name. For Korean itself both parts share a voice and one
    // entry is left.
    check(prefix + ": the Korean name stays in st_ko",
        voicesOf(1) == (language == kKorean ? own : std::vector<QString> { kKorean.voice, language.voice }),
        [&] { return described(voicesOf(1)); });
    keepsItsScript(prefix, language, over);

    // Each call builds its own Reader, so nothing carries over from the other text. "still chosen"
    // keeps a choice that was not cleared apart from a wrong decision made after clearing it.
    const auto voiceAfterAuto = [&](const QString& text) {
        Reader reader(text, "af_bella", 1, over, std::nullopt, false);
        reader.setReadAs(language.code);
        reader.setReadAs(std::nullopt);
        return reader.readAs() ? "still chosen" : voiceOf(reader.sharedVoice(), "routed");
    };
    const QString english = voiceAfterAuto(kDesignMeeting);
    check(prefix + ", then Auto: routed again", english == "routed", [&] { return english; });
    const QString korean =
        voiceAfterAuto("회의 자료는 Notion에 올려 두었으니 미리 확인해 주세요. 내일 오전에 다시 이야기해요.");
    check(prefix + ", then Auto: a Korean read held again", korean == "st_ko_F2", [&] { return korean; });
}

void choosableLanguages()
{
    const LanguagePref japanese { "ja-JP", Provider::Kokoro, "jf_alpha" };
    const LanguagePref thai { "th-TH", Provider::Apple, "com.apple.voice.compact.th-TH.x" };
    LanguageCapability ready;
    ready.code = "ja-JP";
    ready.name = "Japanese";
    // It copies ready and differs only in the extra it needs, so that extra alone explains the
    // different result.
    LanguageCapability waiting = ready;
    waiting.needsExtra = "misaki[ja]";
    struct Case {
        const char* name;
        LanguagePref language;
        std::optional<LanguageCapability> capability;
        bool isInstalled;
        bool expected;
    };
    // What counts depends on the provider. Kokoro is ruled out only by a known missing extra, and
    // having no capability yet does not rule it out. A system voice depends on being installed.
    // The Supertonic case needs neither.
    const Case cases[] = {
        { "a Kokoro language waiting for its extra is not choosable", japanese, waiting, false, false },
        { "a Kokoro language with its extra is choosable", japanese, ready, false, true },
        { "with no voice list yet, a Kokoro language is choosable", japanese, {}, false, true },
        { "a system voice not installed is not choosable", thai, {}, false, false },
        { "an installed system voice is choosable", thai, {}, true, true },
        { "a Supertonic language is choosable", kKorean, {}, false, true },
    };
    for (const auto& [name, language, capability, isInstalled, expected] : cases)
        check(
            QString("Read as: ") + name, ProviderRegistry::canSpeakNow(language, capability, isInstalled) == expected);
}

}

namespace Suites {

void numberRouting()
{
    numbersInSentences();
    sentencesWithoutLetters();
}

void readHold()
{
    heldReadings();
    panelVoices();
    readAsDecisions();
    changesWhileReading();
}

void readAsEveryLanguage()
{
    // One hold covers the loop, since readAs builds two readers for every language.
    const HeldGeneration held;
    for (const LanguagePref& language : allLanguages())
        readAs(language);
    choosableLanguages();
}

}
