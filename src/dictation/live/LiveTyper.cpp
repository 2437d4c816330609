/*
 * Puts the growing text of one take into the field through a serial queue. The public methods post
 * tasks to it or wait for it, and live text is planned there as edits against what has already
 * been typed, then performed as keys. Text that comes while held or gated is parked, and the
 * newest is applied when both are lifted. `reconcile` and `withdraw` seal the take, so live text
 * that runs after them changes nothing. Within `Work`, only the pending text and the stop flag are
 * touched from outside the queue.
 */
#include "dictation/live/LiveTyper.h"

#include "dictation/live/TypedText.h"
#include "foundation/Log.h"
#include "foundation/Stopwatch.h"
#include "platform/text/Unicode.h"

// All that belongs to the queue. It lasts as long as there is a task for it.
struct LiveTyper::Work {
    // Members are set up in the order they are declared, so `field` has to read `this->sink`: the
    // parameter of that name has been moved from by then.
    Work(pid_t pid, std::shared_ptr<Sink> sink, std::shared_ptr<InsertionMemory> memory)
        : sink(std::move(sink))
        , memory(memory ? std::move(memory) : std::make_shared<InsertionMemory>())
        , field(this->sink ? LiveField::simulated(this->sink) : LiveField::focusedIn(pid))
    {
    }

    // What stands before the caret.
    struct Reading {
        TakeSpacing::FieldRead read;
        quint64 generation = 0;     // of the memory at that time
        double seconds = 0;
        bool atPress = false;
    };

    void applyLive(const QString& text);
    void applyParked();
    Correction correct(const QString& finalText);
    void eraseAll();
    void readSpacing(bool atPress);
    QString lead(const QString& text);
    bool hasFocus();

    const std::shared_ptr<Sink> sink;
    const std::shared_ptr<InsertionMemory> memory;
    const std::unique_ptr<LiveField> field;
    TypedText typed { *field };

    bool isSealed = false;
    bool isHeld = false;
    bool isGated = false;
    std::optional<QString> parked;     // the newest text while held or gated
    std::optional<Reading> reading;
    std::optional<TakeSpacing::Source> source;     // once it is decided what precedes the take
    int fieldReads = 0;
    int correctionKeys = 0;

    std::mutex mutex;
    std::optional<QString> pending;     // submitted, with a task on its way; guarded by the mutex
};

void LiveTyper::Work::applyLive(const QString& text)
{
    if (isSealed || typed.isStopped())
        return;
    if (isHeld || isGated) {
        parked = text;
        return;
    }
    const Ops ops = plan(typed.text(), lead(typeable(text)) + text);
    if (ops.empty() || !hasFocus())
        return;
    if (verbose)
        Log::write("live: " + describe(ops));
    typed.perform(ops);
}

void LiveTyper::Work::applyParked()
{
    // Lifting only one of hold and gate parks the text again in `applyLive`.
    if (const std::optional<QString> text = std::exchange(parked, std::nullopt))
        applyLive(*text);
}

LiveTyper::Correction LiveTyper::Work::correct(const QString& finalText)
{
    // Sealed even when the correction is skipped, or a late live text would type over the outcome.
    isSealed = true;
    const quint64 epoch = memory->currentEpoch();
    if (typed.frozenBecause() || !hasFocus() || !typed.isUnchanged())
        return Correction::Skipped;
    const QString space = lead(typeable(finalText));
    if (source)
        Log::write(TakeSpacing::logLine(space, *source, reading->seconds, reading->atPress));

    const Ops ops = plan(typed.text(), space + finalText);
    correctionKeys = keystrokes(ops);
    if (!ops.empty())
        Log::write(QString("live: whisper corrects %1 op(s) — ").arg(ops.size()) + describe(ops));
    if (const auto [done, posted] = typed.perform(ops); !done) {
        Log::write(QString("live: correction stopped %1 — %2")
                       .arg(posted ? "partway" : "before its first key", typed.frozenBecause().value_or("frozen")));
        return posted ? Correction::Interrupted : Correction::Skipped;
    }
    if (source)
        memory->landed(typed.text(), reading->read.spot, epoch);
    return Correction::Done;
}

void LiveTyper::Work::eraseAll()
{
    isSealed = true;
    // One Backspace goes out for each character, not for each unit of the string: "ok" and a
    // simple emoji are four units but three Backspaces.
    const int count = int(platform::unicode::characterCount(typed.text()));
    if (typed.frozenBecause() || count == 0)
        return;
    field->awaitKeys();     // the Escape that cancelled the take may also close its window
    if (!hasFocus() || !typed.isUnchanged())
        return;
    memory->forget();
    if (typed.perform({ Delete { count } }).done)
        Log::write(QString("live: erased %1 characters").arg(count));
}

void LiveTyper::Work::readSpacing(bool atPress)
{
    // Taken before the field is read: if the memory changes meanwhile, the older number no longer
    // matches and `lead` reads again. With 4 here and 5 at the first text, this reading is
    // replaced.
    const quint64 generation = memory->generation();
    const Stopwatch watch;
    const TakeSpacing::FieldRead read = field->readBeforeCaret();
    reading = { read, generation, watch.seconds(), atPress };
    ++fieldReads;
}

// What precedes the take is decided at its first text; whether that wants a space, for each text anew.
QString LiveTyper::Work::lead(const QString& text)
{
    if (text.isEmpty())
        return {};
    if (!source) {
        // A field that told nothing at the press may only have been busy.
        if (!reading || !reading->read.before || reading->generation != memory->generation())
            readSpacing(false);
        // From here on `before` and `source` stay as they are, so later texts and the final one
        // are judged against what stood before the take, not against its own words.
        std::tie(reading->read.before, source) = TakeSpacing::resolve(reading->read, memory.get());
        memory->forget();
    }
    return TakeSpacing::lead(reading->read.before, text);
}

bool LiveTyper::Work::hasFocus()
{
    return !typed.freezeOn(field->windowMoved()) && !typed.freezeOn(field->focusMoved());
}

template <typename Task> void LiveTyper::later(Task task)
{
    // The task holds its own share of `Work`, which lets it run after the typer is gone.
    m_queue.async([work = m_work, task = std::move(task)] { task(*work); });
}

template <typename Task> auto LiveTyper::awaited(Task task)
{
    std::invoke_result_t<Task, Work&> result {};
    // Tasks asked for earlier run first, so the answer takes them into account. References suffice
    // because the caller waits; from a task on this same queue that wait would not end.
    m_queue.sync([&] { result = task(*m_work); });
    return result;
}

LiveTyper::LiveTyper(pid_t pid, std::shared_ptr<Sink> sink, std::shared_ptr<InsertionMemory> memory)
    : m_work(std::make_shared<Work>(pid, std::move(sink), std::move(memory)))
{
}

LiveTyper::~LiveTyper() = default;

void LiveTyper::captureFocus()
{
    later([](Work& work) {
        if (!work.typed.freezeOn(work.field->capture()))
            work.readSpacing(true);
    });
}

void LiveTyper::hold()
{
    m_isHolding = true;
    later([](Work& work) { work.isHeld = true; });
}

void LiveTyper::unhold(bool keep)
{
    // Only the first call after a hold counts, so a second one with `keep` false cannot drop text
    // that a gate has parked.
    if (!m_isHolding.exchange(false))
        return;
    later([keep](Work& work) {
        work.isHeld = false;
        if (!keep)
            work.parked.reset();
        work.applyParked();
    });
}

void LiveTyper::gate()
{
    later([](Work& work) { work.isGated = true; });
}

void LiveTyper::ungate()
{
    later([](Work& work) {
        work.isGated = false;
        work.applyParked();
    });
}

void LiveTyper::submit(const QString& text)
{
    const std::lock_guard lock(m_work->mutex);
    // A task already on its way picks up the newest text: of "a", "a b" and "a b c" submitted
    // before it runs, only the last is applied. An empty text counts as pending, too.
    if (std::exchange(m_work->pending, text))
        return;
    later([](Work& work) {
        std::unique_lock lock(work.mutex);
        const QString newest = *std::exchange(work.pending, std::nullopt);
        // Typing can take long, and `submit` must not wait for it.
        lock.unlock();
        work.applyLive(newest);
    });
}

void LiveTyper::markReleased()
{
    later([](Work& work) { work.typed.markReleased(); });
}

void LiveTyper::freeze(const QString& reason)
{
    // The flag takes effect between two keys of an edit already running; the reason waits its
    // turn, because it is kept by the queue.
    m_work->typed.stop();
    later([reason](Work& work) { work.typed.freezeOn(reason); });
}

void LiveTyper::stopForTest()
{
    m_work->typed.stop();
}

bool LiveTyper::isStopped() const
{
    return m_work->typed.isStopped();
}

void LiveTyper::withdraw(const std::optional<QString>& freezeReason)
{
    later([freezeReason](Work& work) {
        // Erasing comes first, since a frozen typer erases nothing.
        work.eraseAll();
        work.typed.freezeOn(freezeReason);
    });
}

void LiveTyper::flush()
{
    m_queue.sync([] {});
}

void LiveTyper::seal()
{
    m_queue.sync([this] { m_work->isSealed = true; });
}

LiveTyper::Correction LiveTyper::reconcile(const QString& finalText)
{
    return awaited([&](Work& work) { return work.correct(finalText); });
}

void LiveTyper::eraseAll()
{
    withdraw();
    flush();
}

bool LiveTyper::erase(int characters)
{
    return characters < 1 || awaited([=](Work& work) { return work.typed.perform({ Delete { characters } }).done; });
}

int LiveTyper::spacingReads()
{
    return awaited([](Work& work) { return work.fieldReads; });
}

int LiveTyper::correctionKeystrokes()
{
    return awaited([](Work& work) { return work.correctionKeys; });
}

bool LiveTyper::hasTyped()
{
    return !fieldText().isEmpty();
}

bool LiveTyper::isFrozen()
{
    return frozenBecause().has_value();
}

bool LiveTyper::frozeAfterTheTake()
{
    return awaited([](Work& work) { return work.typed.frozeAfterRelease(); });
}

std::optional<QString> LiveTyper::frozenBecause()
{
    return awaited([](Work& work) { return work.typed.frozenBecause(); });
}

QString LiveTyper::modelText()
{
    return awaited([](Work& work) { return work.sink ? work.sink->text : QString(); });
}

QString LiveTyper::fieldText()
{
    return awaited([](Work& work) { return work.typed.text(); });
}

InsertionMemory::Spot LiveTyper::fieldSpot()
{
    // Once the take has its first text the caret may have moved on, so the spot comes from the
    // reading made before it.
    return awaited([](Work& work) { return work.source ? work.reading->read.spot : work.field->spot(); });
}
