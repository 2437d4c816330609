/*
 * Checks the rules for replacing a take that has just landed with the next one: which language
 * follows, when the gesture is declined, and whether the old text may be deleted from the field or
 * the new text is appended instead. The functions under test get the clock, the input count and
 * the field's contents as arguments, so simple tables of cases can drive them. The three groups
 * share no state and could run in a different order; they share a helper that puts the suite's
 * name before each check.
 */
#include "dictation/field/TakeSpacing.h"
#include "dictation/take/Redo.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/Describe.h"
#include "selfcheck/support/UnitTests.h"

using namespace std::chrono_literals;
using Redo::FieldReplacement;

namespace {

// The detail is a function, so a caller can describe a result without building the text
// beforehand.
void check(const QString& name, bool held, const std::function<QString()>& detail = {})
{
    UnitTests::check("triple-tap: " + name, held, detail);
}

void languages()
{
    using Redo::nextLanguage;
    const QStringList three { "en", "ko", "ja" };
    check("en → ko", nextLanguage("en", three) == "ko");
    check("ko → ja", nextLanguage("ko", three) == "ja");
    check("ja wraps to en", nextLanguage("ja", three) == "en");
    check("a language no longer declared → the first", nextLanguage("fr", three) == "en");
    // No next language is an empty result, both when the list holds just the current language and
    // when it holds nothing.
    check("one language declared → nothing to rotate to", !nextLanguage("en", { "en" }) && !nextLanguage("en", {}));
    check("two languages swap back and forth", nextLanguage("ko", { "en", "ko" }) == "en");
}

void refusals()
{
    // The defaults describe a take that landed, with no input since and nothing in progress, so a
    // case states just what differs. An empty reason means that the gesture is accepted.
    struct Case {
        const char* name;
        TakeClock::duration ago;
        std::optional<QString> reason;
        // Equals the number in the landed take below. A case with 8 stands for input that came
        // after the landing.
        quint64 epoch = 7;
        bool hasLanded = true;
        bool busy = false;
    };
    const Case cases[] = {
        { "armed 1 s after a take landed", 1s, {} },
        { "armed at the edge of the 5 s window", 5s, {} },
        { "declines 6.2 s after", 6200ms, "landed 6.2 s ago" },
        { "declines a clock that went backwards", -3s, "landed -3.0 s ago" },
        { "declines after a key or a click", 1s, "the user typed or clicked since", 8 },
        { "declines a take that never landed in a field", 1s, "no take landed in a field", 7, false },
        { "declines while a take records or settles", 1s, "a take is recording or settling", 7, true, true },
    };
    const RetainedTake::Landed landed { " I already sent it.", { 42 }, 7 };
    // One instant serves the whole table. Landing times are counted back from it, so the case at
    // exactly 5 s does not slip over the edge while the checks run. With -3 s the take lands in
    // the future, hence "-3.0 s ago".
    const TakeClock::time_point now = TakeClock::now();
    for (const Case& each : cases) {
        const std::optional<QString> found = Redo::tripleTapDeclines(
            each.hasLanded ? std::optional(landed) : std::nullopt, now - each.ago, now, each.epoch, each.busy);
        check(each.name, found == each.reason, [&] { return UnitTests::described(found); });
    }
    check("the window is the loop's", Redo::kTripleTapWindow == HistoryStore::kLoopWindow);
}

void replacement()
{
    const QString intro = "My name is Park.";
    const QString take = " I already sent the report.";
    const QString korean = " 보고서를 보냈어요.";
    // Without a caret given, it stands at the end of the text, as after typing.
    const auto field = [](const QString& text, std::optional<int> caret = {}) {
        return AXField::Read { text, caret.value_or(text.size()) };
    };
    // The text of a result has two meanings: for Replace it is what stands before the take, for
    // Append it is the reason.
    const auto replace = [](const QString& before) { return FieldReplacement { FieldReplacement::Replace, before }; };
    const auto append = [](const QString& why) { return FieldReplacement { FieldReplacement::Append, why }; };

    enum Since { Nothing, UserActed, OtherApp, OtherField };
    struct Case {
        const char* name;
        QString old;
        std::optional<AXField::Read> read;
        FieldReplacement expected;
        Since since = Nothing;
    };
    // The carets are counted in characters: the introduction has 16 and the English take 27, so 43
    // is just behind the take; the Korean take has 11, which gives 27. After "Hi. My name is
    // Park." the text expected back is the last sentence alone.
    const Case cases[] = {
        { "a key or click during the decode → append, even with the take still in place", take, field(intro + take),
            append("the user typed or clicked since"), UserActed },
        { "the field ends with the take → replace, the text before it kept for the space", take,
            field("Hi. " + intro + take), replace(intro) },
        { "a take at the start of the field: nothing before it", "I already sent it.", field("I already sent it."),
            replace("") },
        { "case and smart quotes folded as live typing folds them", " it's done", field(intro + " It’s done"),
            replace(intro) },
        { "the caret mid-field, the take before it", take, field(intro + take + " tail", 43), replace(intro) },
        { "the caret mid-field, the take behind it → append", take, field(intro + take, 3), append("text differs") },
        { "a terminal's {0, 0} caret: the take at the end of the value", take, field("$ " + take, 0), replace("$ ") },
        { "text added after the take → append", take, field(intro + take + " and more"), append("text differs") },
        { "the take edited → append", take, field(intro + " I already sent the reports."), append("text differs") },
        { "an unreadable field is never deleted from", take, {}, append("unreadable") },
        { "another app in front → append", take, field(intro + take), append("focus moved to another app"), OtherApp },
        { "another field focused → append", take, field(intro + take), append("focus moved to another field"),
            OtherField },
        { "a Korean take is found and counted in characters", korean, field(intro + korean, 27), replace(intro) },
    };
    for (const auto& [name, old, read, expected, since] : cases) {
        const FieldReplacement found =
            Redo::fieldReplacement(old, since != OtherApp, since != OtherField, since == UserActed, read);
        check(name, found == expected, [&] { return found.text; });
    }
    // The old take brought its own leading space, which goes when the take is replaced. The new
    // text is trimmed here, so the space has to come from the text before it.
    const QString before = Redo::fieldReplacement(take, true, true, false, field(intro + take)).text;
    check("the landed text keeps its lead space: one space before the new take",
        TakeSpacing::lead(before, korean.trimmed()) == " ");
}

}

void Suites::tripleTap()
{
    languages();
    refusals();
    replacement();
}
