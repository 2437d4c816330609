/*
 * Brings ended takes to their landing, one after the other. `settle` queues a take in
 * `m_settling`, the first one is decoded on `m_queue`, and its result comes back to the main
 * thread, where it is pasted, remembered and put into the history before the next one starts.
 * `m_shown` is kept apart from `m_settling`: a take that hangs can vanish from the display while
 * it still holds its place in the queue. Each landing updates `m_sticky`, `m_retained` and
 * `m_memory`, which later takes and redos build on.
 */
#include "dictation/DictationController.h"

#include <algorithm>

#include "dictation/field/Paster.h"
#include "engine/Supervisor.h"
#include "foundation/History.h"
#include "foundation/Log.h"
#include "foundation/Selection.h"
#include "foundation/Tell.h"
#include "foundation/text/L10n.h"
#include "platform/keys/Trust.h"

using Outcome = LiveSession::Outcome;
using TakeSettling::Settled;

namespace {

// The old entry is found by its exact text, and only the first match is removed. The new text is
// added whether or not one was found.
void remember(const QString& text, const std::optional<QString>& replacing)
{
    HistoryStore& history = HistoryStore::of(HistoryKind::Dictations);
    const auto old = std::ranges::find(history.items(), replacing.value_or(QString()), &HistoryItem::text);
    if (old != history.items().end())
        history.remove(QUuid(old->id));
    history.add(text);
}

}

void DictationController::settle(const std::shared_ptr<Take>& take)
{
    m_settling.push_back(take);
    // Only a take that finds the queue empty starts by itself. A second one makes the size 2 and
    // waits until the callback in `settleFirst` reaches it.
    if (m_settling.size() == 1)
        settleFirst();
    m_shown.push_back(take);
    watchOver(take);
    tell(onSettling, true);
}

// One at a time, so that each finds the field, and the language, as the one before left them.
void DictationController::settleFirst()
{
    const std::shared_ptr<Take> take = m_settling.front();
    take->sticky = m_sticky;
    // The window was noted at the release and is kept; the rest of the target is filled in only
    // now that it is this take's turn.
    take->target = { take->target.window, m_memory, simulatedField, onDryRun != nullptr };
    take->stall = testDecodeStall;
    const auto done = m_lifetime.guard([this, take](const Settled& result) {
        if (take->live) {
            m_live.ended(take->live->typer());
            tell(onOutcome, result.outcome);
        }
        if (take->redo && take->redo->eraser)
            m_live.ended(*take->redo->eraser);
        if (result.failure)
            reportTrouble(*result.failure);
        else
            settled(*take, result);
        // Removed only after the landing, so that `isBusy` holds until then and no redo can slip
        // in. It must go before `settleFirst`, which would otherwise decode the same take again.
        m_settling.pop_front();
        if (m_settling.empty())
            m_live.allLanded();
        else
            settleFirst();
        stopShowing(take);
    });
    m_queue.async([take, done] {
        // `TakeSettling::settle` runs right here, on the queue, since it is an argument of
        // `bind_front`; only its finished result travels to the main thread.
        const platform::Task land = std::bind_front(done, TakeSettling::settle(*take));
        platform::onMain([land] { Paster::afterDelivery([land] { Selection::outsideCapture(land); }); });
    });
}

void DictationController::settled(const Take& take, const Settled& result)
{
    platform::expectMainThread();
    const QString& text = result.decoded.text;
    const QString& language = result.plan.language;
    // A first decode is retained even without text, so that it can be redone in another language.
    // A redo that recognises nothing leaves the former take in place.
    if (!text.isEmpty() || !take.redo)
        m_retained = { take.samples, language, text, std::nullopt, TakeClock::now() };
    if (text.isEmpty()) {
        Log::write("dictation: nothing recognised");
        return tell(onError, L("Nothing recognised"));
    }
    if (!result.plan.outside)
        m_sticky = language;

    if (take.target.isDryRun) {
        if (result.paste && take.target.simulated)
            take.target.simulated->text += result.paste->text;
        if (result.paste)
            m_memory->landed(result.paste->text, result.paste->spot, result.paste->epoch);
        tell(onDryRun, text, language, result.decoded.parts);
    } else {
        land(text, result.outcome, result.paste, take.redo ? std::optional(take.redo->oldText) : std::nullopt,
            platform::isTrusted(), platform::Clipboard::general());
        if (result.isIncomplete)
            warn(L("Typing stopped early. The whole text is in your dictation history."));
    }
    // Stands after `land`, which sets `m_waitingOnClipboard`: a text that was not pasted must not
    // count as landed. `m_retained` has a value here, because the text is not empty.
    m_retained->landed = result.paste && !m_waitingOnClipboard ? result.paste : result.typed;
    TakeSettling::recordContext(take, result);
    Log::write(TakeSettling::settledLine(
        take.released, result.whisperStart, result.whisperTime, TakeClock::now(), take.keyUp, result.correctionKeys));
}

void DictationController::land(const QString& text, Outcome outcome, const std::optional<RetainedTake::Landed>& paste,
    const std::optional<QString>& replacing, bool trusted, platform::Clipboard& clipboard)
{
    if (outcome == Outcome::Typed)
        Log::write("dictation: typed live, settled to whisper's text");
    if (outcome == Outcome::Frozen)
        Log::write("dictation: typing stopped partway — the partial text stays, whisper's text in history");

    const bool keepsOnClipboard = prefs().keepTranscriptOnClipboard;
    if (paste) {
        // `paste->text` is the text with whatever has to stand before it. For " Hello" and the
        // text "Hello", cutting five characters off the end leaves the space as the lead.
        const Paster::Place place { .lead = paste->text.chopped(text.size()),
            .window = paste->window,
            .onUnfetched = m_lifetime.guard([this] { leftOnClipboard(); }) };
        m_waitingOnClipboard = !Paster::paste(text, trusted, clipboard, keepsOnClipboard, place);
        // Text that did not go out is not in the field, and the memory must not build on it.
        if (!m_waitingOnClipboard)
            m_memory->landed(paste->text, paste->spot, paste->epoch);
    } else if (outcome == Outcome::Typed && keepsOnClipboard) {
        // Live typing has not gone through `Paster`, so the copy that the user wants to keep is
        // made here.
        clipboard.setText(text);
    }
    remember(text, replacing);     // after the keys, which need not wait for the disk
    tell(onInserted, text);
}

// The keys went out, but the program has not taken the text, and perhaps never will.
void DictationController::leftOnClipboard()
{
    platform::expectMainThread();
    m_waitingOnClipboard = true;
    // Undoes what `land` and `settled` noted when the keys went out, so that a later redo does not
    // erase text that never arrived. The sound stays retained.
    m_memory->forget();
    if (m_retained)
        m_retained->landed.reset();
    tell(onLeftOnClipboard);
}

// Stops showing a take whose decode hangs. Its text still lands if it comes.
void DictationController::watchOver(const std::shared_ptr<Take>& take)
{
    constexpr double kLongestDecode = 5 * 60;
    // The five minutes run from the end of the take and include its wait behind others. The weak
    // pointer keeps the timer from holding the recording in memory for that long.
    platform::onMainAfter(kLongestDecode, m_lifetime.guard([this, watched = std::weak_ptr(take)] {
        if (const std::shared_ptr<Take> unsettled = watched.lock())
            stopShowing(unsettled);
    }));
}

void DictationController::stopShowing(const std::shared_ptr<Take>& take)
{
    // Both the timer and the landing come here for the same take. The second call erases nothing,
    // so `onSettling(false)` is not repeated.
    if (std::erase(m_shown, take) > 0 && m_shown.empty())
        tell(onSettling, false);
}

void DictationController::reportTrouble(const QString& message)
{
    Log::write("dictation: take failed — " + message);
    warn(message);
}

void DictationController::warn(const QString& message)
{
    tell(onError, message);
    tell(onTrouble, message);
}
