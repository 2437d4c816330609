/*
 * Two command-line modes that show what happens to a text before it is spoken. One prints the
 * spoken form of a given text; the other routes a fixed table of sentences through the language
 * router and compares the runs it cuts with those expected. Each row is reported on standard
 * output, and the table's result also becomes the exit status, so a script can act on it.
 */
#include <cstdio>

#include <QFile>

#include "cli/Modes.h"
#include "cli/Print.h"
#include "cli/Quoted.h"
#include "reading/language/LanguageRouter.h"
#include "reading/markdown/Markdown.h"

namespace Modes {

namespace {

// Each expected pair is a piece of the text and the language code it should carry. A pair without
// a code expects the router to leave that piece without a language, as for Korean when only
// "en-US" is declared.
struct RouteCase {
    const char* name;
    std::vector<QString> declared;
    QString text;
    std::vector<std::pair<QString, std::optional<QString>>> expected;
};

const std::vector<RouteCase>& routeCases()
{
    // The expected pieces of a row, joined in order, give its whole text again, spaces and marks
    // included. So "Rent is due, " keeps its last space, and in the row with quotes the opening
    // mark ends the English piece while the closing mark and the space after it belong to the
    // Korean one. A new row must keep to this as well.
    static const std::vector<RouteCase> cases {
        { "English only", { "en-US" }, "Rent is due on Friday.", { { "Rent is due on Friday.", "en-US" } } },
        { "the reported bug — English then Korean", { "en-US", "ko-KR" },
            "Rent is due, 임대료는 금요일까지 내야 합니다.",
            { { "Rent is due, ", "en-US" }, { "임대료는 금요일까지 내야 합니다.", "ko-KR" } } },
        { "Korean then English", { "en-US", "ko-KR" }, "임대료는 금요일까지 내야 합니다. Rent is due Friday.",
            { { "임대료는 금요일까지 내야 합니다. ", "ko-KR" }, { "Rent is due Friday.", "en-US" } } },
        { "Korean only", { "en-US", "ko-KR" }, "임대료는 금요일까지 내야 합니다.",
            { { "임대료는 금요일까지 내야 합니다.", "ko-KR" } } },
        { "one Korean word inside English is still read in Korean", { "en-US", "ko-KR" },
            "The Korean word for rent is 임대료 and I keep forgetting it.",
            { { "The Korean word for rent is ", "en-US" }, { "임대료 ", "ko-KR" },
                { "and I keep forgetting it.", "en-US" } } },
        { "Korean names inside English", { "en-US", "ko-KR" }, "I'm meeting 김민준 at 강남역 exit 11 around seven.",
            { { "I'm meeting ", "en-US" }, { "김민준 ", "ko-KR" }, { "at ", "en-US" }, { "강남역 ", "ko-KR" },
                { "exit 11 around seven.", "en-US" } } },
        { "a short Korean opener is not pulled into English", { "en-US", "ko-KR" },
            "어제 MacBook Pro 업데이트하고 나서 Chrome이랑 Notion이 계속 튕겨요.",
            { { "어제 ", "ko-KR" }, { "MacBook Pro ", "en-US" },
                { "업데이트하고 나서 Chrome이랑 Notion이 계속 튕겨요.", "ko-KR" } } },
        { "Korean undeclared — never read in an English voice", { "en-US" },
            "Rent is due, 임대료는 금요일까지 내야 합니다.",
            { { "Rent is due, ", "en-US" }, { "임대료는 금요일까지 내야 합니다.", std::nullopt } } },
        { "digits and punctuation only", { "en-US" }, "42 — 3.14 (99%)", { { "42 — 3.14 (99%)", "en-US" } } },
        { "numbers stay with the language around them", { "en-US", "ko-KR" },
            "You owe 1,200 dollars by 금요일 오후 5시까지 입니다.",
            { { "You owe 1,200 dollars by ", "en-US" }, { "금요일 오후 5시까지 입니다.", "ko-KR" } } },
        { "Japanese and Chinese share Han — constrained recogniser decides", { "en-US", "ja-JP" },
            "The sign said 東京都へようこそ and I could not read it.",
            { { "The sign said ", "en-US" }, { "東京都へようこそ ", "ja-JP" },
                { "and I could not read it.", "en-US" } } },
        { "Korean quoted inside English — particles and quotes", { "en-US", "ko-KR" },
            "Transcriber turned \"GitHub에 PR 올려놨어\" into \"깃펍 펄 올렸어\".",
            { { "Transcriber turned \"", "en-US" }, { "GitHub에 PR 올려놨어\" ", "ko-KR" }, { "into \"", "en-US" },
                { "깃펍 펄 올렸어\".", "ko-KR" } } },
        { "English nouns inside a Korean sentence stay Korean", { "en-US", "ko-KR" }, "GitHub에 PR 올려놨어",
            { { "GitHub에 PR 올려놨어", "ko-KR" } } },
        { "a brand name inside Japanese stays Japanese", { "en-US", "ja-JP" },
            "長い文章を読むときは、Facebookに読み上げてもらうと目が疲れません。",
            { { "長い文章を読むときは、Facebookに読み上げてもらうと目が疲れません。", "ja-JP" } } },
        { "a brand name inside Chinese stays Chinese", { "en-US", "zh-CN" }, "明天的会议上我们会讨论Wi-Fi。",
            { { "明天的会议上我们会讨论Wi-Fi。", "zh-CN" } } },
        { "Korean sentence opening on an English word", { "en-US", "ko-KR" }, "PR 올려놨으니 확인 부탁드립니다.",
            { { "PR 올려놨으니 확인 부탁드립니다.", "ko-KR" } } },
        { "three scripts, all declared", { "en-US", "ko-KR", "zh-CN" },
            "Meeting notes: 회의록을 작성했습니다. 会议记录已经完成了。",
            { { "Meeting notes: ", "en-US" }, { "회의록을 작성했습니다. ", "ko-KR" },
                { "会议记录已经完成了。", "zh-CN" } } },
    };
    return cases;
}

// Whether the text was cut as expected; prints how it went.
bool runRouteCase(const RouteCase& test)
{
    // Rows differ only in the codes and their order. The provider and the "x" are the same for
    // each language, and the comparison looks at neither.
    std::vector<LanguagePref> declared;
    for (const QString& code : test.declared)
        declared.push_back({ code, Provider::Kokoro, "x" });
    std::vector<std::pair<QString, std::optional<QString>>> found;
    // A run gives back its words from the text it was cut from, so `route` and `text` must be
    // handed the same string.
    for (const LanguageRun& run : LanguageRouter::route(test.text, declared))
        found.emplace_back(run.text(test.text), run.code);
    // Number, order, words and codes must all agree. Two neighbouring "en-US" runs where one is
    // expected fail the row, even if their words add up to the same sentence.
    const bool held = found == test.expected;
    std::printf("%s%s\n", held ? "  ok   " : "  FAIL ", test.name);
    const auto list = [](const char* label, const auto& runs) {
        // A run without a language prints as "—". The pointers from qUtf8Printable last only until
        // the end of this statement, so they can't be stored in variables first.
        for (const auto& [text, code] : runs)
            std::printf("       %s [%s] %s\n", label, qUtf8Printable(code.value_or("—")), qUtf8Printable(quoted(text)));
    };
    if (!held) {
        list("expected", test.expected);
        list("got     ", found);
    }
    return held;
}

// Reads until the input is closed, so at a terminal it waits for the end-of-file key. The bytes
// are taken as UTF-8. An input that can't be opened counts as empty text.
QString standardInput()
{
    QFile input;
    return input.open(stdin, QFile::ReadOnly) ? QString::fromUtf8(input.readAll()) : QString();
}

}

int clean(const Arguments& arguments)
{
    const std::optional<QString> given = arguments.text("--clean");
    // Standard input is touched only when no text came with the option; otherwise the mode would
    // wait for input that nobody sends.
    const QString text = given ? *given : standardInput();
    print(Markdown::parse(text, !arguments.has("--no-markdown")).spoken);
    return 0;
}

int routeTest(const Arguments&)
{
    const std::vector<RouteCase>& cases = routeCases();
    // The predicate prints as it counts. count_if visits each row, so a failure doesn't hide the
    // rows after it; a search that stops early, such as all_of, would.
    const auto failed =
        std::count_if(cases.begin(), cases.end(), [](const RouteCase& test) { return !runRouteCase(test); });
    if (failed > 0)
        std::printf("\n%zd of %zu cases FAILED\n", size_t(failed), cases.size());
    else
        std::printf("\n%zu cases pass\n", cases.size());
    // The status says only whether something failed, not how much: two bad rows out of 17 still
    // return 1.
    return failed > 0 ? 1 : 0;
}

}
