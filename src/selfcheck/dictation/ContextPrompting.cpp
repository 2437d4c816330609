/*
 * Checks context prompting from the focused field to the report. A text is captured, cut to a
 * window before the caret, and matched by plan() against the take's language; the outcome becomes
 * a log entry, and entries become a report. Further groups test how text echoed from the note is
 * told apart from real speech, and the word diff and sound comparison used for that. Most groups
 * compare literal strings; switchAndLog() also writes real files, in a temporary folder, and its
 * steps build on each other.
 */
#include <QFile>
#include <QTemporaryDir>

#include "dictation/context/ContextLog.h"
#include "dictation/field/TakeSpacing.h"
#include "platform/system/Folders.h"
#include "platform/system/SavedFiles.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/UnitTests.h"

using namespace ContextPrompt;
using UnitTests::check;

namespace {

const QString kKorean = "11월 일본 여행. 고베 하루, 아리마 온천 이틀. 료칸은 두 군데 비교 중.";
const QString kEnglish = "November trip to Japan. One day in Kobe, two at the Arima hot springs.";
// Six characters, all Korean apart from the space: it passes the language gate for "ko", and
// reports() counts on the length for its median.
const Capture kCapture { "org.example.Editor", "아리마 온천" };

// The order matters: the checks with the key off need a store where it was never set and a log
// that does not exist yet. Once the key is set, it stays on to the end.
void switchAndLog()
{
    // Declared before the store and the log path so that it is destroyed after them; QTemporaryDir
    // deletes the folder when it goes. The settings here are the test's own, not the user's.
    const QTemporaryDir folder(platform::temporaryFolder() + "/context-XXXXXX");
    platform::Defaults store(folder.filePath("defaults"), {});
    const QString log = folder.filePath("context.jsonl");
    const ContextLog::Entry entry = ContextLog::entry(plan(kCapture, "ko"));
    // Atomic because atPress() hands back something to wait on, so the job may run on another
    // thread.
    std::atomic<int> reads = 0;
    const auto job = [&reads] {
        ++reads;
        return kCapture;
    };
    check("context key off: off by default", !isOn(store, false));
    check("context key off: no read at the press", !atPress("model", job, store, false) && reads == 0);
    check("context key off: no log written", !ContextLog::append(entry, log, store, false) && !QFile::exists(log));
    // This read does not depend on the key. The caret is at the end of 400 characters with nothing
    // selected, and a missing result counts as length 0 and fails.
    check("context key off: the spacing read still keeps 16 characters",
        TakeSpacing::beforeCaret({ QString("가").repeated(400), 400, 0 }).value_or("").size() == 16);

    store.set(defaultsKey, true);
    check("context key on: on in the dev build", isOn(store, false));
    // The last argument marks the release build and wins over the stored key. isOn(), atPress()
    // and append() are tested one by one, since a caller may reach any of them directly.
    check("context key on: ignored by the release build",
        !isOn(store, true) && !atPress("model", job, store, true) && !ContextLog::append(entry, log, store, true));
    const std::optional<Pending> pending = atPress("x", job, store, false);
    check("context key on: read at the press", pending && pending->wait(10).text == kCapture.text);
    const bool isAppended = ContextLog::append(entry, log, store, false);
    const std::vector<ContextLog::Entry> entries = ContextLog::read(log);
    // A count of exactly one also shows that the refused appends above left nothing behind.
    check("context key on: one log line per take", isAppended && entries.size() == 1 && entries[0].result == "used");

    // Adds a line whose JSON string never closes, as an interrupted write could leave. The next
    // entry goes after it, so two of the three lines must still be read.
    if (QFile file(log); file.open(QFile::Append))
        file.write("{\"app\":\"torn\n");
    ContextLog::append(entry, log, store, false);
    check("context log: a torn line costs no other", ContextLog::read(log).size() == 2);
    // Runs while the temporary folder still exists; it is deleted when this function returns.
    platform::savedFiles::finish();
}

void capturing()
{
    // One focused field and what capture() must make of it. No skip means that the value has to
    // come back whole; with a skip there must be no text.
    struct Case {
        const char* name;
        bool isTrusted, hasElement;
        std::optional<QString> subrole;
        QString value;
        std::optional<Skip> skip;
        // How often the value may be fetched. For a password field 0 is the point of the test:
        // dropping the text after reading it would not be enough.
        int reads;
    };
    // The refused fields hold "secret" too, so a leak would show up in the captured text. The
    // empty field needs its one read, because only the value tells that it is empty.
    const Case cases[] = {
        { "context: a password field is skipped unread", true, true, AXField::kSecureSubrole, "secret",
            Skip::SecureField, 0 },
        { "context: a plain field is read", true, true, "AXTextArea", "secret", std::nullopt, 1 },
        { "context: no Accessibility is no field", false, true, std::nullopt, "secret", Skip::NoField, 0 },
        { "context: no focused element is no field", true, false, std::nullopt, "secret", Skip::NoField, 0 },
        { "context: an empty field is empty", true, true, std::nullopt, "", Skip::Empty, 1 },
    };
    for (const Case& field : cases) {
        int reads = 0;
        const Capture found = capture("a", field.isTrusted,
            { [&] { return field.hasElement ? std::optional(AXElement()) : std::nullopt; },
                [&](const AXElement&) { return field.subrole; },
                [&](const AXElement&) {
                    ++reads;
                    // The caret is at the end and nothing is selected, so the whole value lies
                    // before the caret and can be compared as it is.
                    return AXField::Read { field.value, int(field.value.size()), 0 };
                } });
        check(field.name,
            found.skip == field.skip && reads == field.reads
                && found.text == (field.skip ? std::nullopt : std::optional(field.value)));
    }
}

void windows()
{
    // The second argument is the caret, counted in UTF-16 units. The first six are "료칸 예약.", and
    // what follows is left out.
    check("context window: only before the caret", window("료칸 예약. 나머지", 6) == "료칸 예약.");
    check("context window: a selection is left out (caret at its start)", window("하코네 wrong", 4) == "하코네");
    // 60 sentences of 9 characters plus a last one of 12 make 552, well over the limit of 300, so
    // the front has to be dropped.
    const QString note = QString("앞 문장입니다. ").repeated(60) + "아리마 료칸 두 군데.";
    const QString end = window(note, int(note.size())).value_or("");
    check("context window: at most 300 characters", !end.isEmpty() && end.size() <= 300);
    check("context window: starts at a sentence", end.startsWith("앞 문장입니다.") && end.endsWith("두 군데."));
    // The text before the break is 321 characters and the caret stands at 330, the very end. The
    // break lies within reach, so the window starts right after it.
    check("context window: after the last line break",
        window('x' + QString(320, 'a') + "\n오타루 당일치기", 330) == "오타루 당일치기");
    // Each emoji takes two UTF-16 units, so the caret is at 400 + 4 = 404. The window starts after
    // the space and leaves out the whole emoji run, so no half of a pair can remain.
    check("context window: never inside a surrogate pair",
        window(QString("😀").repeated(200) + " 하코네", 404) == "하코네");
    // Digits, a colon and a dash hold no words to prompt with, so the result is empty and not the
    // text itself.
    check("context window: no letters is nothing", !window("12:30 — ", 8));
}

void gateAndFit()
{
    check("context gate: Korean context, Korean take", languageMatches(kKorean, "ko"));
    check("context gate: Korean context, English take", !languageMatches(kKorean, "en"));
    check("context gate: English context, English take", languageMatches(kEnglish, "en"));
    check("context gate: English context, Korean take", !languageMatches(kEnglish, "ko"));
    // There are eight Latin letters against five Hangul syllables here, so counting which script
    // has more would give the wrong answer.
    check("context gate: Korean with English terms is Korean", languageMatches("GitHub에 PR 올렸어요", "ko"));
    // Han characters alone could be read as several languages; the kana among them settle it as
    // Japanese.
    check("context gate: Japanese kana and Han",
        languageMatches("明日の会議は3時です", "ja") && !languageMatches("明日の会議は3時です", "ko"));
    check("context gate: French context, French take", languageMatches("Rendez-vous à Lyon", "fr"));
    // "auto" names no language to compare with, so the gate stays closed even for a clear text.
    check("context gate: an undecided language gets none", !languageMatches(kKorean, "auto"));

    const Outcome mismatch = plan({ "a", kEnglish }, "ko");
    check("context plan: a mismatch is skipped, nothing sent",
        mismatch.skip == Skip::LanguageMismatch && !mismatch.sent && !mismatch.used());
    check("context plan: a match is sent", plan({ "a", kKorean }, "ko").sent == kKorean);

    // Counts one token per UTF-16 unit, so the limits below can be read as plain lengths.
    const auto count = [](const QString& text) { return int(text.size()); };
    // "Third one." takes 10 of the 12 tokens. With the sentence before it the text would need 22,
    // so whole sentences are dropped from the front.
    check("context fit: keeps the end that fits", fit("First one. Second one. Third one.", 12, count) == "Third one.");
    check("context fit: no room is nothing", !fit(kKorean, 0, count));
    // With no space or full stop to cut at, the limit must still hold.
    const std::optional<QString> cut = fit(QString("あ").repeated(100), 30, count);
    check("context fit: unbroken text is cut from the front", cut && cut->size() <= 30);
}

void echoes()
{
    check("context echo: a silent take", isEcho("아리마", kKorean, 0.8F));
    // Two calls that differ only in the last number: -1.2 is an echo and -0.8 is not, so the limit
    // lies between them.
    check("context echo: noise", isEcho("아리마", kKorean, 0, -1.2F) && !isEcho("아리마", kKorean, 0, -0.8F));
    // From here the third argument is a low 0.1, which does not make an echo by itself; the words
    // have to decide.
    check("context echo: the take is the context's words", isEcho("아리마 온천 이틀.", kKorean, 0.1F));
    check("context echo: case and punctuation do not hide it", isEcho("one day in kobe", kEnglish, 0.1F));
    check("context echo: a real take is not", !isEcho("아리마 료칸 리스트 보내 줘", kKorean, 0.1F));
    // The word does stand in the context, but one syllable is too little to prove an echo, and
    // dropping it would lose a real answer.
    check("context echo: a short answer is not (네)", !isEcho("네.", "네, 좋아요", 0.1F));
}

void echoGuard()
{
    // The same take decoded twice, without the note and with it, next to the note that was given.
    struct Case {
        QString name, plain, withNote, note;
    };
    const QString austria = "오스트리아 루트: 빈, 잘츠부르크, 할슈타트.", trip = "Trip notes: Lisbon, Porto, Sintra.",
                  outage = "장애 메모: 쿠버네티스 클러스터 점검, 헬름 릴리스 롤백 검토.",
                  belgium = "벨기에 3일: 브뤼셀 숙소, 브뤼헤와 겐트 당일치기.";
    // The note pushed its own words in where something else was said. In the English case "We
    // drive to Cintra" turned into "Trip notes", the note's heading, which sounds nothing like it.
    // One such change is enough, even beside a good one: the outage case also corrects a word to
    // "헬름".
    const Case echoed[] = {
        { "the note's opening for a city", "잘추부르크에서 알슈타트까지 버스로 두 시간 걸려요.",
            "오스트리아 루트에서 할슈타트까지 버스로 두 시간 걸려요.", austria },
        { "the note's heading for a term", "Kubernetes 파드가 계속 재시작돼서 알루미늄 차트를 다시 봐야겠어요.",
            "장애 메모의 스파트가 계속 재시작돼서 헬름 차트를 다시 봐야겠어요.", outage },
        { "the note's first word for a sound-alike name", "브리에랑 겐트는 브리셀에서 기차로 금방이에요.",
            "벨기에랑 겐트는 브뤼셀에서 기차로 금방이에요.", belgium },
        { "a whole sentence for the note's heading", "시앙마이에서 파이까지 미니밴으로 3시간이래.",
            "태국 북부의 시각 세계였습니다.", "태국 북부: 치앙마이 4박, 빠이 2박." },
        { "words of the note added where nothing was said", "문서 옮겨 주세요.", "회의 메모 문서 옮겨 주세요.",
            "회의 메모: 슬랙 채널 정리, 노션 문서 이관." },
        { "in English too", "We drive to Cintra on Monday.", "Trip notes on Monday.", trip },
    };
    // Here the note did its job or had no part in it. "Cintra" becomes "Sintra", a word of the
    // note that sounds like what was said. A heading word found in both decodes is no change at
    // all.
    const Case kept[] = {
        { "a place name respelled", "바콘에서 코라열까지 등산열차 타고 갈 거예요.",
            "하코네에서 고라역까지 등산열차 타고 갈 거예요.", "주말 일정: 하코네 1박, 고라역 근처 숙소 예약함." },
        { "one syllable", "브리헤랑 겐트는 브리셀에서 기차로 금방이에요.",
            "브뤼헤랑 겐트는 브뤼셀에서 기차로 금방이에요.", belgium },
        { "a name into the note's script", "Anna Kim 님께 계약서 보내 주세요.", "안나 김 님께 계약서 보내 주세요.",
            "회의 참석자: 김민지, 안나 김, 박준호." },
        { "a term into the note's script", "Kubernetes Pod가 계속 재시작해서 헬름 차트를 다시 봐야겠어요.",
            "쿠버네티스 파드가 계속 재시작해서 헬름 차트를 다시 봐야겠어요.", outage },
        { "joined as the note writes it", "Shira Kawa Go는 버스로 가야 해서", "시라카와고는 버스로 가야해서",
            "다카야마 2박. 시라카와고 버스 시간표 확인하기." },
        { "the note's first word, already said", "벨기에 가면 브리셀부터.", "벨기에 가면 브뤼셀부터.", belgium },
        { "ㅐ and ㅔ sound the same", "체널 정리해 주세요.", "채널 정리해 주세요.", "회의 메모: 새 채널 정리." },
        { "in English too", "We drive to Cintra on Monday.", "We drive to Sintra on Monday.", trip },
        { "nothing from the note", "버스로 두 시간 걸려요.", "버스로 2시간 걸려요.", austria },
    };
    // Passes when finding an echoed change agrees with what the list expects. A failure prints
    // both decodes.
    const auto judge = [](const QString& kind, const Case& take, bool isEchoed) {
        check(kind + take.name, echoedChanges(changes(take.plain, take.withNote), take.note).empty() != isEchoed,
            [&] { return take.plain + " → " + take.withNote; });
    };
    for (const Case& take : echoed)
        judge("context echo guard: ", take, true);
    for (const Case& take : kept)
        judge("context echo guard keeps: ", take, false);
}

void comparisons()
{
    check("context sounds like: across scripts", soundsLike("Anna Kim", "안나 김") > 0.9);
    // The ending "에서" is not in the note, but the shared "하코네" is enough; a text with nothing in
    // common is refused.
    check("context may copy: shares a run with the note",
        mayCopy("하코네에서", "하코네 1박") && !mayCopy("감사합니다.", "하코네 1박"));
    check("context script guard: Han in a Korean take", inForeignScript("例", "ko"));
    check("context script guard: Hangul in an English take", inForeignScript("예스.", "en"));
    check("context script guard: English terms in a Korean take are fine",
        !inForeignScript("GitHub에 PR 올렸어요.", "ko"));
    check("context script guard: kana and Han in a Japanese take are fine",
        !inForeignScript("明日の会議は3時です。", "ja"));
    // Each change is a pair, the words without the note first and the words with it second.
    check("context diff: one word",
        changes("아리마 온천 리스트", "아리마 료칸 리스트") == Changes { { "온천", "료칸" } });
    check("context diff: punctuation is not a change", changes("하코네, 오타루.", "하코네 오타루").empty());
    // An added word has an empty first half. The comma that came with it is not reported.
    check("context diff: a word added", changes("떡볶이랑 순대", "떡볶이랑 순대, 어묵") == Changes { { "", "어묵" } });
    check("context diff: same text, nothing", changes("Yes.", "Yes.").empty());
    // Japanese has no spaces to split at, so each character is a unit of its own. Neighbouring
    // changes are joined with a space, which is why the pair reads "温 泉" and not "温泉".
    check("context diff: Japanese a character at a time",
        changes("有馬温泉", "有馬旅館") == Changes { { "温 泉", "旅 館" } });
}

void reports()
{
    // Looks for fragments only, so other parts of the report may change freely. A failure prints
    // the whole report.
    const auto reportHolds = [](const char* name, const std::vector<ContextLog::Entry>& entries,
                                 const QStringList& parts) {
        const QString report = ContextLog::report(entries);
        check(name, std::ranges::all_of(parts, [&](const QString& part) { return report.contains(part); }),
            [&] { return report; });
    };
    Outcome outcome = plan(kCapture, "ko");
    // plan() is given no token counter, so the number is filled in by hand.
    outcome.tokens = 12;
    const ContextLog::Entry used = ContextLog::entry(outcome, { { "온천", "료칸" } }, 0.4);
    // Two of three takes were used, 67% after rounding, each with 6 characters and 12 tokens. The
    // English note for a Korean take makes the third a mismatch, and the change shared by both
    // used takes is counted twice.
    reportHolds("context report: totals", { used, used, ContextLog::entry(plan({ "a", kEnglish }, "ko")) },
        { "Takes: 3", "Used: 2 (67%), median 6 chars / 12 tokens", "language mismatch: 1", "2×  온천 → 료칸" });

    // Turns the same outcome into one that the guard decoded again. Its reverted words get a line
    // of their own and stay out of the changed words, so that total is 1, from the used take
    // alone.
    outcome.skip = Skip::EchoGuard;
    outcome.guardSeconds = 0.3;
    outcome.reverted = { { "브리에랑", "벨기에랑" } };
    reportHolds("context report: echo guard takes counted apart", { used, ContextLog::entry(outcome) },
        { "echo-guard redecode: 1", "1×  브리에랑 → 벨기에랑", "Words changed (without context → with it), 1 in all",
            "Echo-guard decode before the paste: 1 takes" });
}

}

void Suites::contextPrompting()
{
    switchAndLog();
    capturing();
    windows();
    gateAndFit();
    echoes();
    echoGuard();
    comparisons();
    reports();
}
