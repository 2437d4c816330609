/*
 * Checks what becomes of text that was typed live while the user was still speaking: how it is
 * corrected, held back, taken back or left alone. Most cases drive a typer against a modelled
 * field, whose sink can lose Backspaces, answer slowly or change its text by itself. The session
 * cases add the language checks and the way a take ends. The rule behind them is that text which
 * is not the take's own must stay, and that a typer in doubt freezes.
 */
#include <unistd.h>

#include "dictation/field/Paster.h"
#include "dictation/live/LiveTakes.h"
#include "foundation/Stopwatch.h"
#include "selfcheck/Suites.h"
#include "selfcheck/dictation/TypedField.h"

using UnitTests::check;
using Correction = LiveTyper::Correction;
using Outcome = LiveSession::Outcome;

namespace {

const QString kGreeting = "Dear Tom, ";
// They differ in their first letter, so a correction that goes through is easily told from one
// that was skipped.
const QString kLive = "i went to teh store", kFinal = "I went to the store.";

void editsArePlanned()
{
    using Delete = LiveTyper::Delete;
    using Insert = LiveTyper::Insert;
    // 30 Backspaces, and 41 characters in chunks of 20, 20 and 1, make 33.
    check("correction keystrokes: backspaces and 20-unit chunks",
        LiveTyper::keystrokes({ Delete { 30 }, Insert { QString(41, 'a') } }) == 33);
    // 20 syllables and an emoji of two units make 22 units, one more chunk than 20 would need.
    check("correction keystrokes: a Hangul syllable is one unit, an emoji two",
        LiveTyper::keystrokes({ Insert { QString("한").repeated(20) + "😀" } }) == 2);
    check("an accent is the same however it is stored", LiveTyper::plan("cafe\u0301", "caf\u00E9").empty());
    // Three emoji and two joiners are eight UTF-16 units, but the field deletes them as one
    // character. Counting units would erase text before the take.
    check(
        "a joined emoji is one Backspace", LiveTyper::plan("a👨\u200D👩\u200D👧", "a") == LiveTyper::Ops { Delete { 1 } });
    // A pair of \r\n counts as one break and becomes one space, not two.
    check("a line break is never typed", LiveTyper::plan("", "a\r\nb\nc") == LiveTyper::Ops { Insert { "a b c" } });
}

void droppedBackspaces()
{
    TypedField field({ .text = "Earlier. ", .checksDelivery = true });
    // Both syllables have to go before "You gonn" is typed. With the two Backspaces lost, an
    // unchecked field would read "이거You gonn".
    field.types("이거").sink->dropDeletes = 2;
    field.types("You gonn");
    field.check("a dropped backspace is caught and the take rewritten before more is typed", "Earlier. You gonn",
        !field.typer.isFrozen());
    const QString clause = "이거 내일까지 확인해 주세요";
    // Replacing "You gonn" takes eight Backspaces; three of them are lost, and the typer has to
    // find out and make up for them.
    field.sink->dropDeletes = 3;
    field.check(
        "and the correction lands even when its backspaces are dropped", "Earlier. " + clause, field.corrects(clause));

    TypedField busy({ .text = kGreeting, .checksDelivery = true, .deletesSlowly = true });
    busy.types("hello").sink->dropDeletes = 2;
    busy.typer.eraseAll();
    busy.check("also in a field that is too busy to answer at once", kGreeting);

    // The text was in the field before this typer began, so the typer has no record of it. The
    // erase has to go by its count alone: seven characters, including the space.
    TypedField pasted({ .text = kGreeting + "이거 보내세요", .checksDelivery = true });
    pasted.check("a triple-tap's erase of a pasted take is not checked against this typer's text", kGreeting,
        pasted.typer.erase(7));

    TypedField stubborn({ .checksDelivery = true });
    // More than any retry can make up for, so the typer has to give up at some point. What it
    // leaves is the old text, without the new one behind it.
    stubborn.types("이거").sink->dropDeletes = 1000;
    stubborn.types("You gonn");
    stubborn.check("a field that never takes a backspace freezes the take instead of piling text on", "이거",
        stubborn.typer.isFrozen());

    TypedField kept({ .checksDelivery = true });
    kept.types("이거").sink->dropDeletes = 1000;
    kept.typer.eraseAll();
    check("an erase that failed does not count as done", kept.typer.hasTyped());
}

void slowFields()
{
    // 720 characters against 780 that differ almost from the start, so hundreds of Backspaces have
    // to take effect before the new text is right. Looking at the field too soon would show a
    // half-erased take.
    const QString live = QString("a long take ").repeated(60), final = QString("Another text ").repeated(60);
    TypedField slow({ .text = kGreeting, .checksDelivery = true, .keysARead = 3 });
    slow.check("a correction waits for a field that works through its keys", kGreeting + final,
        slow.types(live).corrects(final));

    TypedField behind({ .text = kGreeting, .checksDelivery = true, .dropDeletes = 1, .keysARead = 3 });
    behind.check("also where one of them is dropped", kGreeting + final, behind.types(live).corrects(final));
}

// What a program does by itself: no key or click tells of it.
void foreignTextStays()
{
    const QString closing = "\nBest regards";
    // First the closing stands behind the caret while "hello" is typed, then it is moved in front
    // of the caret, as if the program had jumped past it. The exchange empties behindCaret, so the
    // closing is in the field once.
    const auto caretMovesOn = [&closing](TypedField& field) -> TypedField& {
        field.sink->behindCaret = closing;
        field.types("hello");
        field.sink->text += std::exchange(field.sink->behindCaret, {});
        return field;
    };
    const LiveTyper::Sink letter { .text = kGreeting, .checksDelivery = true };
    TypedField revised(letter), continued(letter), shortened(letter), rewritten(letter), unchecked;
    // Going from "hello" to "help" needs Backspaces, which would now eat into "Best regards". The
    // typer has to send nothing at all.
    caretMovesOn(revised).types("help").check(
        "no Backspace follows a caret that has moved", kGreeting + "hello" + closing);
    // This revision only adds to the text and needs no Backspace, so " you" is typed where the
    // caret now is, after the closing.
    caretMovesOn(continued)
        .types("hello you")
        .check("nor does a rewrite take what the caret has passed", kGreeting + "hello" + closing + " you");

    // Five typed characters have become three. Erasing by the typed count would take two more from
    // the greeting.
    shortened.types("so...").sink->text.replace("...", "…");
    shortened.types("").check(
        "a take that the program has shortened is not erased beyond its beginning", kGreeting + "so…");
    // "the" is as long as "teh", so the count still fits: two Backspaces leave "i went to t", and
    // "hem" completes it.
    rewritten.types("i went to teh").sink->text.replace("teh", "the");
    rewritten.types("i went to them").check("one that it has only corrected goes on", kGreeting + "i went to them");

    unchecked.types(kLive).sink->fieldCaret = 6;
    unchecked.check(
        "a text at the field's end is not corrected from a caret elsewhere", kLive, !unchecked.corrects(kFinal));
}

void ownership()
{
    // The greeting has 10 units, the two syllables 2 and "You gonn" 8, so the caret at 20 stands
    // just before the line break. What follows it is not the take's.
    const AXField::Read read { kGreeting + "이거You gonn\nBest", 20, 0 };
    const LiveTyper::Anchor anchor { 10, kGreeting };
    check("a take owns what is between where it began and the caret", LiveTyper::owned(read, anchor) == "이거You gonn");
    // Replaced in a copy, since replace changes the string it is called on. The length stays the
    // same, so the difference lies in the content before the anchor and not in its position.
    check("and nothing once the text before it has changed",
        !LiveTyper::owned({ QString(read.value).replace(',', '!'), 20, 0 }, anchor));
    // The text before the caret does end in "You gonn", but the take owns the two syllables as
    // well. Only the whole owned text counts, and case is ignored.
    check("the end of the field alone does not show a dropped backspace",
        !LiveTyper::holds(read, "You gonn", anchor) && LiveTyper::holds(read, "이거you gonn", anchor));
}

std::shared_ptr<LiveSession> session(const QString& heard)
{
    return LiveSession::model(heard, std::make_shared<LiveTyper::Sink>(), Prefs());
}

std::shared_ptr<LiveSession> holding(const QString& heard)
{
    const auto held = session("");
    // The hold has to come before the text, otherwise the typer would type it at once.
    held->typer().hold();
    held->typer().submit(heard);
    return held;
}

void languageHolds()
{
    // The second argument of languageChecked tells whether the check was sure. While text is held,
    // one unsure check for another language is not enough, but a second one is.
    const auto disputed = holding("You gonn");
    disputed->languageChecked("ko", false, 1);
    check("an unsure check for another language keeps the live text held", disputed->typer().modelText().isEmpty());
    disputed->languageChecked("ko", false, 2);
    check("a second one changes the language and drops the held text",
        disputed->language() == "ko" && disputed->typer().modelText().isEmpty());

    const auto agreed = holding("you gonna");
    agreed->languageChecked("en", false, 1);
    check("an unsure check for the language being typed starts typing", agreed->typer().modelText() == "you gonna");
    // The same two unsure checks that changed the language of a held take must not do so once text
    // is in the field.
    agreed->languageChecked("ko", false, 5.6);
    agreed->languageChecked("ko", false, 10);
    agreed->typer().submit("you gonna check it");
    check("once typing, unsure checks for another language change nothing",
        agreed->language() == "en" && agreed->typer().modelText() == "you gonna check it");
    // This check is sure, so it counts even while typing. There is no live model for the language:
    // the typer freezes, its text goes, and ending with NothingTyped leaves the take to be pasted.
    agreed->languageChecked("xx", true, 11);
    check("a language that cannot be heard live takes the live text back and is pasted",
        agreed->typer().frozenBecause() == "no streaming model for xx" && agreed->typer().modelText().isEmpty()
            && agreed->end("Text.") == Outcome::NothingTyped);

    const auto brief = holding("yes");
    brief->release();
    // The outcome is taken before the hold is lifted. Lifting it late must not type "yes" beside
    // the pasted "Yes."
    const Outcome outcome = brief->end("Yes.");
    brief->typer().unhold(true);
    check("held text is not typed after its take was pasted",
        outcome == Outcome::NothingTyped && brief->typer().modelText().isEmpty());
}

void fieldChecks()
{
    TypedField changed, longer, stopped;
    // Here fieldSuffix is what the field reports as its end. It no longer matches the live text,
    // so a correction would delete words that the typer did not write.
    changed.types(kLive).sink->fieldSuffix = "i went to the store";
    const bool isSkipped = changed.typer.reconcile(kFinal) == Correction::Skipped;
    changed.check("a field changed under the live text is not corrected", kLive, isSkipped && changed.typer.isFrozen());
    longer.types(kLive).sink->fieldSuffix = "Earlier text. " + kLive;
    longer.check("a field that ends with the live text is corrected", kFinal, longer.corrects(kFinal));
    stopped.types(kLive).typer.stopForTest();
    stopped.check("a correction stopped before its first key counts as skipped", kLive,
        stopped.typer.reconcile(kFinal) == Correction::Skipped);

    const auto holds = [](const QString& value, std::optional<int> caret = {}) {
        return LiveTyper::fieldHoldsTyped(value, caret, 0, kLive);
    };
    check("a field that capitalised the live text still holds it", holds("Earlier. I went to teh store"));
    check(
        "a field whose caret reads 0 (a terminal) still holds it when its value ends with it", holds("$ " + kLive, 0));
    check("a field holding something else does not", !holds("i went to the store and back"));

    // The best of a few, since a busy computer may stall any one.
    const QString huge = QString(3'000'000, 'x') + kLive;
    // The loop stops at the first try that is both right and under 0.01 s, so a wrong answer fails
    // all five.
    bool isQuick = false;
    for (int tries = 0; tries < 5 && !isQuick; ++tries) {
        const Stopwatch watch;
        isQuick = holds(huge) && watch.seconds() < 0.01;
    }
    check("a 3 MB field is checked at its end only", isQuick);
    // Curled quotes replace straight ones one for one and keep the count of characters; a doubled
    // space does not, and Backspaces counted from the typed text would then miss.
    check("a field whose quotes the app curled still counts as the live text",
        LiveTyper::sameText("Hello. I’m “here”", "I'm \"here\""));
    check("a field with a character more does not", !LiveTyper::sameText("I'm  here", "I'm here"));
}

void endings()
{
    const auto released = session("send it now");
    released->release();
    // What matters is whether the release came before the freeze. After it the take counts as
    // complete and its live text stays; in the next case, without a release, it ends as Frozen.
    released->typer().freeze("the user typed after release");
    check("frozen after release leaves the live text", released->end("Send it now.") == Outcome::LeftLive);

    const auto held = session("send it");
    held->typer().freeze("the user typed");
    check("frozen while held is still partway", held->end("Send it now.") == Outcome::Frozen);

    // Neither take has a text. The flag passed to end separates a decode that found nothing, where
    // the live text is removed, from one that failed, where it is all the user has and stays.
    const auto silent = session("send"), failed = session("send");
    check("a take without text takes its live text back",
        silent->end(std::nullopt) == Outcome::NothingTyped && silent->typer().modelText().isEmpty());
    check("a failed decode leaves it",
        failed->end(std::nullopt, false) == Outcome::Frozen && failed->typer().modelText() == "send");

    TypedField second;
    second.typer.gate();
    // Copied while the gate is closed, when nothing may have reached the field yet.
    const QString before = second.types("second take").sink->text;
    second.typer.ungate();
    second.typer.flush();
    second.check("a gated typer waits, then types the newest text", "second take", before.isEmpty());
}

}

void Suites::liveSettling()
{
    editsArePlanned();
    droppedBackspaces();
    slowFields();
    foreignTextStays();
    ownership();
    languageHolds();
    fieldChecks();
    check("the paste's Ctrl+V is marked as the app's own keys",
        std::ranges::all_of(Paster::commandV(), [](const platform::KeyEvent& key) {
            // The comparison binds first, then the bit test, then the &&: the marker has to match
            // and the command flag has to be set. By the marker the app can tell its own keys from
            // the user's.
            return key.userData == LiveTyper::marker && key.flags & platform::kCommandFlag;
        }));
    const auto windowOf = [](pid_t process) {
        platform::FrontWindow window;
        window.process = process;
        return window;
    };
    // The process itself stands for the app and its parent for any other program, so no second
    // program has to be started.
    check("Quorvane's own activation leaves a pending correction alone",
        !LiveTakes::activationFreezes(windowOf(getpid())));
    check("another app's activation freezes a pending correction", LiveTakes::activationFreezes(windowOf(getppid())));
    endings();
}
