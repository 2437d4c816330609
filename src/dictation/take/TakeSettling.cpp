/*
 * Settles a take: it is decoded first, then any live typing is ended with the decoded text, and if
 * nothing was typed live, a paste is prepared. The steps share one Settled, which each fills in
 * part, so their order matters: ending the live text and choosing the paste both read the decoded
 * text. A paste goes to the caret, or takes the place of an earlier landing when the take is a
 * redo. Nothing is pasted here; the caller gets the text with its spot, epoch and window. The
 * context record and the log line are made from the finished figures.
 */
#include "dictation/take/TakeSettling.h"

#include <thread>

#include "dictation/context/ContextDecoding.h"
#include "dictation/field/TakeSpacing.h"
#include "dictation/live/LiveTyper.h"
#include "dictation/take/Redo.h"
#include "engine/Supervisor.h"
#include "foundation/Log.h"
#include "foundation/Stopwatch.h"
#include "foundation/text/L10n.h"
#include "platform/desktop/FrontWindow.h"
#include "platform/text/Unicode.h"

using Landed = RetainedTake::Landed;

namespace TakeSettling {

namespace {

// An empty spot stands for "no field known": for a simulated target, a dry run, or when the window
// now in front is not the one that the take was aimed at. Reading the focused element in such a
// window would tell about the wrong field.
InsertionMemory::Spot focusedSpot(const TakeTarget& target)
{
    const auto window = target.simulated || target.isDryRun ? std::nullopt : platform::typingWindow();
    return window && target.window && window->id == target.window->id
        ? InsertionMemory::Spot { window->process, AXField::focused(window->process) }
        : InsertionMemory::Spot();
}

Landed atCaret(const QString& text, const TakeTarget& target)
{
    // Taken before the field is read, so that a change of epoch during the read leaves the landing
    // with the older number, and a later redo sees that something came between.
    const quint64 epoch = target.memory->currentEpoch();
    const Stopwatch reading;
    const InsertionMemory::Spot spot = focusedSpot(target);
    const TakeSpacing::FieldRead read =
        target.simulated ? TakeSpacing::read(*target.simulated) : TakeSpacing::read(spot.pid, spot.element);
    const auto [before, source] = TakeSpacing::resolve(read, target.memory.get());
    const QString lead = TakeSpacing::lead(before, text);
    Log::write(TakeSpacing::logLine(lead, source, reading.seconds(), false));
    // The lead is stored as part of the landed text, because a redo erases as many characters as
    // this text has.
    return { lead + text, read.spot, epoch, target.window };
}

std::optional<AXField::Read> wholeField(const TakeTarget& target, const InsertionMemory::Spot& spot)
{
    // A simulated field marked unreadable falls through to the spot, which focusedSpot leaves
    // empty for simulated targets, so the caller sees a field that can't be read.
    if (target.simulated && !target.simulated->unreadable)
        return AXField::Read { target.simulated->value(), target.simulated->fieldCaret };
    return spot.element ? AXField::read(*spot.element) : std::nullopt;
}

// Asked only now, so that a key or a click during the decode counts.
Landed inPlaceOf(const Take::Redo& redo, const QString& text, const TakeTarget& target)
{
    // Needs `takesBack` to be set; settle checks that before it calls.
    const Landed& old = *redo.takesBack;
    const InsertionMemory::Spot spot = focusedSpot(target);
    const std::optional<AXField::Read> read = wholeField(target, spot);
    const quint64 epoch = target.memory->currentEpoch();
    // The old text may be replaced only on evidence from now: the same process, the same element,
    // whether the epoch has moved since the old landing, and what the field holds.
    const Redo::FieldReplacement how = Redo::fieldReplacement(
        old.text, spot.pid == old.spot.pid, spot.element == old.spot.element, epoch != old.epoch, read);
    // `how.text` has two meanings: here it is the reason for the log, while for a replacement it
    // is the text that the lead is worked out from.
    if (how.kind == Redo::FieldReplacement::Append) {
        Log::write("dictation: redo appended — " + how.text);
        return atCaret(text, target);
    }
    // Counted in characters and not by the size of the QString, which counts UTF-16 units. If
    // erasing fails, the field is read afresh by atCaret and the new text goes in beside the old.
    if (!redo.eraser->erase(int(platform::unicode::characterCount(old.text)))) {
        Log::write("dictation: redo appended — the old text could not be erased");
        return atCaret(text, target);
    }
    // The lead is worked out from `how.text` and not from a new reading of the field, which has
    // just been changed by the erasing.
    return { TakeSpacing::lead(how.text, text) + text, spot, epoch, target.window };
}

// Gives the failure, if any.
std::optional<QString> decode(const Take& take, Settled& settled)
{
    std::this_thread::sleep_for(std::chrono::duration<double>(take.stall));
    if (!Supervisor::shared().prepareDictation())
        return Supervisor::shared().dictation().message().value_or(L("Transcription failed"));

    // A redo brings its language with it, so nothing is judged and the take is not split. This
    // assigns the whole plan, so context and heard text have to be added after it or they would be
    // lost.
    settled.plan = take.redo ? TakeDecoding::Plan { take.redo->language }
                             : TakeDecoding::plan(*take.samples, take.evidence, take.sticky, take.prefs);
    // Waited for before the whisper clock starts, so the wait is counted under "language" in the
    // settled line.
    if (take.context)
        settled.plan.context = take.context->wait();
    settled.plan.heard = take.heard;
    settled.whisperStart = TakeClock::now();
    const auto decoded = TakeDecoding::decodeTake(*take.samples, settled.plan, take.prefs);
    // Leaves `decoded` empty and `whisperTime` at zero, so that no paste is prepared after a
    // failure.
    if (const auto* failure = std::get_if<WhisperEngine::Failure>(&decoded))
        return failure->localizedDescription();
    settled.decoded = std::get<TakeDecoding::TakeText>(decoded);
    settled.whisperTime = secondsBetween(settled.whisperStart, TakeClock::now());

    if (const auto& [text, parts, context] = settled.decoded; !text.isEmpty())
        Log::write(
            QString("dictation: %1 chars as %2").arg(platform::unicode::characterCount(text)).arg(settled.plan.language)
            + (context ? "; " + contextLine(*context) : ""));
    return std::nullopt;
}

// After a failure the live text stays: it is all there is of the take.
void endLive(const Take& take, Settled& settled)
{
    // Read before the live text is ended, so that the landing carries the epoch from before the
    // corrections.
    const quint64 epoch = take.target.memory->currentEpoch();
    LiveTyper& typer = take.live->typer();
    settled.outcome = take.live->end(settled.decoded.text, !settled.failure);
    // Asked after the end, since the last corrections are made there.
    settled.correctionKeys = typer.correctionKeystrokes();
    const QString typed = typer.fieldText();
    // A fully typed take is kept as a landing, like a paste. When it stopped halfway, the text
    // counts as incomplete if steps are still needed from what was typed, without its outer
    // spaces, to the decoded text.
    if (settled.outcome == LiveSession::Outcome::Typed)
        settled.typed = { typed, typer.fieldSpot(), epoch };
    else if (settled.outcome != LiveSession::Outcome::NothingTyped)
        settled.isIncomplete = !LiveTyper::plan(typed.trimmed(), settled.decoded.text).empty();
}

}

Settled settle(const Take& take)
{
    Settled settled;
    settled.failure = decode(take, settled);
    if (take.live)
        endLive(take, settled);
    // Without live typing the outcome is still its default, NothingTyped, so such a take comes
    // through here as well.
    if (const QString& text = settled.decoded.text; !text.isEmpty() && landing(settled.outcome).paste)
        settled.paste =
            take.redo && take.redo->takesBack ? inPlaceOf(*take.redo, text, take.target) : atCaret(text, take.target);
    return settled;
}

void recordContext(const Take& take, const Settled& settled)
{
    if (!settled.decoded.context)
        return;
    // The task holds its own copies, since it may run when the take and the settled result are
    // gone. It decodes the same sound with the same language but no context, to set beside the
    // text that had one. A failure there gives an empty text.
    record(*settled.decoded.context, settled.decoded.text,
        [samples = take.samples, prefs = take.prefs, language = settled.plan.language, heard = take.heard] {
            const auto plain =
                TakeDecoding::decodeTake(*samples, { .language = language, .heard = heard }, prefs, true);
            return std::holds_alternative<TakeDecoding::TakeText>(plain) ? std::get<TakeDecoding::TakeText>(plain).text
                                                                         : QString();
        });
}

Landing landing(LiveSession::Outcome outcome)
{
    return { .paste = outcome == LiveSession::Outcome::NothingTyped };
}

// The three times in brackets add up to the first. Released at 0, whisper started at 0.30, 1.20 of
// whisper and now 1.70 give: settled 1.70, language 0.30, whisper 1.20, live 0.20. The bracket
// opened here is closed by the corrections at the end.
QString settledLine(TakeClock::time_point released, TakeClock::time_point whisperStart, double whisperTime,
    TakeClock::time_point now, std::optional<TakeClock::time_point> keyUp, int correctionKeys)
{
    QString line =
        QString::asprintf("dictation: settled %.2fs after release (language %.2fs, whisper %.2fs, live %.2fs",
            secondsBetween(released, now), secondsBetween(released, whisperStart), whisperTime,
            secondsBetween(whisperStart, now) - whisperTime);
    if (keyUp) {
        line += QString::asprintf("; keyup→settled %.2fs, release→handler %.2fs", secondsBetween(*keyUp, now),
            secondsBetween(*keyUp, released));
    }
    return line + QString("; correction %1 events)").arg(correctionKeys);
}

}
