/*
 * Plays readings through the reader itself and checks which sentences begin, which words are lit
 * and when it finishes. One test uses silent sound files and a render thread that is made to hang;
 * the others let a system voice speak while the voice, speed, position or text changes. They turn
 * the main loop until a state is reached, since rendering and playback go on between the calls.
 */
#include <atomic>
#include <chrono>
#include <thread>

#include <QFile>
#include <QScopedValueRollback>

#include "foundation/text/Numbers.h"
#include "platform/tasks/MainLoop.h"
#include "reading/Reader.h"
#include "reading/speech/RunSynthesizer.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/RecordedReading.h"
#include "selfcheck/support/UnitTests.h"

using UnitTests::check;

namespace {

using Indices = std::vector<size_t>;

const LanguagePref kSystemVoice { "en-US", Provider::Apple, "espeak.en-us" };

}

namespace Suites {

void readerRenderStall()
{
    // 9600 samples at 24,000 a second are 0.4 seconds, and both sentences share the file.
    const std::optional<QString> silence = RunSynthesizer::writeWAV({ 24000, std::vector<float>(9600) });
    check("reader stall: silent wav fixture", silence.has_value());
    const QScopedValueRollback muted(Reader::testMute, true);
    const std::vector<LanguagePref> english { { "en-US", Provider::Kokoro, "af_heart" } };
    Reader reader({ { "One. ", 0, silence }, { "Two.", 5, silence } }, "af_heart", 1, english);
    int finished = 0;
    reader.onFinish = [&] { ++finished; };

    reader.resume();
    check("reader stall: the first sentence plays", reader.player() && reader.isPlaying());
    // The steps below use the player directly, so without one the test ends here.
    if (!reader.player())
        return;
    reader.pause();
    // Shared with the hook, which may still be asleep when this function returns. exchange gives
    // true once, so one render sleeps for 6 seconds and later ones pass freely.
    const auto stalls = std::make_shared<std::atomic<bool>>(true);
    reader.player()->setBeforeRender([stalls] {
        if (stalls->exchange(false))
            std::this_thread::sleep_for(std::chrono::seconds(6));
    });
    platform::turnFor(0.1);
    reader.resume();
    // The loop is not turned between resume and this check, so resume itself must give up on the
    // stalled sentence and move to the next.
    check("reader stall: a play the render never answers fails that sentence, not the app",
        reader.currentSentenceIndex() == 1,
        [&] { return "still on the stalled player, playing=" + truth(reader.isPlaying()); });
    platform::turnUntil([&] { return finished > 0; }, 3);
    check("reader stall: reading goes on to the next sentence and finishes", finished == 1 && !reader.isPlaying(),
        [&] { return "finished=" + QString::number(finished) + " playing=" + truth(reader.isPlaying()); });
}

// Another voice and speed in the middle of a word: the sentence begins again, and all are read to the end in order.
void readerChanges()
{
    const QString text = "The first one is read twice. 🎉 The second is read once.";
    RecordedReading reading(text, kSystemVoice, 2);
    reading->start();
    check("a system voice begins to read", platform::turnUntil([&] { return reading.lit.size() >= 3; }, 10));
    // Read before the voice changes, because the sentence may then lose its path. The file must be
    // gone as soon as setLanguages returns.
    const QString firstAudio = reading->sentences()[0].audioPath.value_or(QString());
    reading->setLanguages({ { "en-GB", Provider::Apple, "espeak.en-gb+f2" } });
    check("the old voice's audio is gone at once", !firstAudio.isEmpty() && !QFile::exists(firstAudio));
    reading->setSpeed(4);
    // Drops the words of the first attempt. The order can then be checked over the second one
    // alone, while played still holds both beginnings of sentence 0.
    reading.lit.clear();
    check("a reading survives another voice and speed within a word", reading.finishes());
    check("the sentence begins again, the next follows", reading.played == Indices { 0, 0, 1 });
    const bool isInOrder = std::ranges::is_sorted(reading.lit, {}, &TextRange::at);
    const QString last = reading.lit.empty() ? QString() : text.mid(reading.lit.back().at, reading.lit.back().length);
    check("its words are lit in order to the last", isInOrder && last.startsWith("once"), [&] { return last; });
}

void readerControls()
{
    RecordedReading reading("One. Two comes next. 셋. Four ends it.  ", kSystemVoice, 8);
    reading->start();
    reading->pause();
    platform::turnUntil([&] { return reading->sentences().back().audioPath.has_value(); }, 10);
    check("a held reading is rendered but does not start", !reading->isPlaying() && !reading->player());
    // Index 10 lies inside "comes", which starts at 9 and has 5 letters; the whole word is lit.
    // Index 37 is the first space behind the last word, so that seek is refused and sentence 1
    // stays current.
    check("a seek goes to the word", reading->seek(10) && reading.lit == std::vector<TextRange> { { 9, 5 } });
    check("a seek past the last word changes nothing", !reading->seek(37) && reading->currentSentenceIndex() == 1);
    reading->skip(-5);
    check("skipping ends at the first sentence", reading->currentSentenceIndex() == 0 && !reading->isPlaying());
    reading->resume();
    check("a resumed reading goes on to the end", reading.finishes());
    // The seek begins 1, the skip 0, and after resume 1 and 3 follow. Sentence 2 is Korean, which
    // the English voice is not given to read.
    check("a sentence that nobody can read is passed over", reading.played == Indices { 1, 0, 1, 3 },
        [&] { return QString::number(reading.played.size()); });
}

void readerStreams()
{
    RecordedReading reading("", kSystemVoice, 8);
    int waits = 0;
    reading->onWaitingForText = [&] { ++waits; };
    // Set before start, so that running out of text means waiting and not the end.
    reading->expectsMore = true;
    // Position 6 is beyond the empty text and is remembered. It falls into "Two. ", which covers 5
    // to 9, so "One. " is not played.
    reading->start(6);
    check("a reading without text waits for it", waits == 1 && !reading.finished);
    reading->extend({ { "One. ", 0 }, { "Two. ", 5 } });
    check("it begins where it was told to",
        platform::turnUntil([&] { return waits == 2; }, 10) && reading.played.front() == 1);
    reading->extend({ { "Three.", 10 } });
    check("it plays on by itself", platform::turnUntil([&] { return waits == 3; }, 10) && reading.played.back() == 2);
    // The reading is already waiting at the end of its text, so this call finishes it at once.
    reading->finishAppending();
    check("it ends when no more text comes", reading.finished);
}

}
