#include "dictation/text/SpeechText.h"

#include "dictation/text/KnownTerms.h"
#include "dictation/text/KoreanNumbers.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/UnitTests.h"

using UnitTests::check;

namespace {

void koreanNumbers()
{
    // Without a second text the first one must stay.
    constexpr std::pair<const char*, const char*> kCases[] = {
        { "시 월이랑 십일월", "10월이랑 11월" },
        { "십월 십일일이랑 십일월 십일에 회의가 있어", "10월 11일이랑 11월 10일에 회의가 있어" },
        { "이천이십육 년 유월 삼십일", "2026년 6월 30일" },
        { "일월부터 십이월까지", "1월부터 12월까지" },
        { "한 시 삼십 분 오 초", "1시 30분 5초" },
        { "스물한 시 영 분", "21시 0분" },
        { "열세 시 오십구 분", "13시 59분" },
        { "10 월 11 일이랑 11 월 10 일", "10월 11일이랑 11월 10일" },
        { "십삼월 삼십이일 육십분", nullptr },
        { "십삼월 삼십일", nullptr },
        { "월요일 일요일 삼일절 시월드 일상 일이 바빠 이 시는 좋아", nullptr },
        { "십일은 십보다 커. 일일 업무. 삼분의 이.", nullptr },
        { "한시를 읽고 이 시는 좋아", nullptr },
        { "구분을 잘해. 이분은 누구야. 이 분은 누구야.", nullptr },
        { "두 시 구 분 오 초", "2시 9분 5초" },
        { "내일 세 시에 만나요", "내일 3시에 만나요" },
        { "삼월 삼십이일에", "3월 삼십이일에" },
    };
    for (const auto& [spoken, changed] : kCases) {
        const QString written = changed ? changed : spoken;
        const QString found = KoreanNumbers::apply(spoken);
        check(QString("Korean numeric date/time: ") + spoken, found == written, [&] { return found; });
        check(
            QString("Korean date/time formatting is idempotent: ") + spoken, KoreanNumbers::apply(written) == written);
    }
}

void cleaning()
{
    struct Case {
        const char* name;
        const char* language;
        QString text, expected;
        QString replacements = {};
        QString ownTerm = {};
    };
    const Case cases[] = {
        { "Korean normalization also applies to provisional text", "ko", "시 월이랑 십일 월", "10월이랑 11월" },
        { "other language cleanup does not rewrite Korean number words", "ja", "시월", "시월" },
        { "personal replacements override Korean number formatting", "ko", "시월", "시월", "10월 -> 시월" },
        { "English fillers removed", "en", "um, so the API is slow", "So the API is slow" },
        { "a filler leaves no mark behind", "en", "Um. It works, uh. Uh-huh um yes", "It works. Uh-huh yes" },
        { "a sound annotation alone pastes nothing", "en", "*sad music*", "" },
        { "words beside an annotation stay", "en", "(laughs)\n well", "(Laughs) well" },
        { "marks alone paste nothing", "en", " ... ", "" },
        { "a first word with a capital of its own gets no other", "en", "iPhone first", "iPhone first" },
        { "Korean 음 removed, 그 kept", "ko", "음 그 API 응답이 느려요", "그 API 응답이 느려요" },
        { "English list not applied to Korean", "ko", "um 안녕하세요", "Um 안녕하세요" },
        { "a replacement takes whole words, and its text as it is", "en", "Cat, catalog", "$1 cat, catalog",
            "cat -> $1 cat" },
        { "known terms: the user's replacement wins", "en", "open the readme", "Open the Readme", "README -> Readme" },
        { "known terms: the user's own spelling wins", "en", "Push it to github", "Push it to github", {}, "Github" },
        { "known terms: applied in clean", "en", "Push it to github", "Push it to GitHub" },
    };
    for (const Case& each : cases) {
        Prefs prefs;
        prefs.replacements = each.replacements;
        prefs.vocabularyEntries = { { each.ownTerm, {}, {} } };
        const QString found = SpeechText::clean(each.text, prefs, each.language, true);
        check(each.name, found == each.expected, [&] { return found; });
    }
}

void knownTerms()
{
    struct Case {
        const char *name, *language, *text;
        const char* changed = nullptr;
    };
    constexpr Case kCases[] = {
        { "known terms: README and VS Code", "en", "readme in vs code", "README in VS Code" },
        { "known terms: English slack stays a word", "en", "cut me some slack" },
        { "known terms: Slack in a German take", "de", "über slack", "über Slack" },
        { "known terms: French zoom and notion stay words", "fr", "un zoom sur la notion de temps" },
        { "known terms: whole words only", "en", "readmeflag" },
        { "known terms: Hangul is part of the word", "ko", "github이 느려요" },
    };
    for (const auto& [name, language, text, changed] : kCases) {
        const QString found = KnownTerms::apply(text, language, {});
        check(name, found == (changed ? changed : text), [&] { return found; });
    }
}

}

void Suites::speechText()
{
    koreanNumbers();
    cleaning();
    knownTerms();
}
