
/*
 * Puts readings and voice samples through refusals, stops, jumps and voice changes, and checks
 * what they report, light up and render. A test starts a RecordedReading, a bare Reader or a
 * sample, turns the loop until a condition holds or kPatience runs out, and then compares what the
 * callbacks recorded. The first five tests use system voices. The last three share one FakeEngine,
 * whose speech reply each of them sets before asking for speech, and they run only if TestHome
 * reports a home without an engine.
 */
#include "engine/Supervisor.h"
#include "foundation/AppPaths.h"
#include "foundation/voices/SystemVoices.h"
#include "panel/voices/VoicePreview.h"
#include "panel/voices/VoiceSample.h"
#include "platform/system/Folders.h"
#include "reading/speech/RunSynthesizer.h"
#include "recognition/WhisperEngine.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/Await.h"
#include "selfcheck/support/FakeEngine.h"
#include "selfcheck/support/RecordedReading.h"
#include "selfcheck/support/TestHome.h"
#include "selfcheck/support/UnitTests.h"

using UnitTests::check;

namespace {

constexpr double kPatience = 60;

const LanguagePref kEngineVoice { "en-US", Provider::Kokoro, "af_heart" };

void refusals(FakeEngine& engine)
{
    struct Case {
        const char* name;
        QByteArray reason;
        size_t played;
        QString note;
    };
    // "One. Two." is two sentences and both get the same refusal, yet each case expects exactly
    // one note. When the fallback voice steps in, both sentences are played, so played is 2 there
    // and 0 when the text is skipped.
    const Case cases[] = {
        { "the reason of a refusal is told once", "out of memory", 0,
            L("Some text could not be spoken — skipped (%@).", QString("out of memory")) },
        { "a system voice reads in place of one that the engine lacks", "no voice af_heart", 2,
            L("The chosen voice is not installed. A system voice reads instead.") },
    };
    for (const auto& [name, reason, played, note] : cases) {
        // The reason is spliced into the JSON as it stands, so a case must not use quotes or
        // backslashes in it.
        engine.speech = R"({"status": "error", "message": ")" + reason + "\"}\n";
        RecordedReading reading("One. Two.", kEngineVoice, 8);
        reading.play(kPatience);
        check(name, reading.finished && reading.played.size() == played && reading.notes == QStringList(note),
            [&] { return reading.notes.join(", "); });
    }
}

void marksAlone(FakeEngine& engine)
{
    const QString sound = platform::temporaryFolder() + "/marks.wav";
    platform::writeSound(sound, { 24000, std::vector<float>(12000) });
    engine.speech = R"({"status": "ok", "audio_file": ")" + sound.toUtf8() + "\"}\n";
    // The shutdown comes before the synthesis, so that a recognizer left warm by earlier work
    // cannot be mistaken for one that this text started.
    Supervisor::shared().shutdown();
    const auto run = await([] { return RunSynthesizer::synthesize(". ", 0, kEngineVoice, true); });
    check("nobody listens for the words of a sentence that has none", run && !Supervisor::shared().whisper().isWarm());
}

// The count must still be 1 right after stop() and then fall to 0. Without the first half, a
// request that never reached the engine would pass as one that was hung up on.
void cancelling(FakeEngine& engine)
{
    engine.speech.clear();
    RecordedReading reading("One. Two.", kEngineVoice, 1);
    reading->start();
    platform::turnUntil([&] { return engine.unanswered == 1; }, kPatience);
    reading->stop();
    check("a reading that ends hangs up on the engine",
        engine.unanswered == 1 && platform::turnUntil([&] { return engine.unanswered == 0; }, kPatience));
}

void errorBeforeEnd()
{
    RecordedReading reading("내일 회의가 있습니다.", { "en-US", Provider::Apple, "espeak.en-us" }, 8);
    bool wasTold = false;
    // Whether the error is there is noted at the moment the reading ends. Looked up later, it
    // could not show which of the two came first.
    reading->onFinish = [&] {
        wasTold = reading.error.has_value();
        reading.finished = true;
    };
    reading->start();
    check("what was skipped is told before the end", reading.finishes() && wasTold);
}

// In "One. Two and three." the word "three" covers 13 to 17, so seek(14) lands inside it and the
// lit range must be the whole word, { 13, 5 }. The old audio path is kept to prove that the
// sentence was made again, and lit is cleared so that marks from the first play do not count.
void voiceAfterEnd()
{
    RecordedReading reading("One. Two and three.", { "en-US", Provider::Apple, "espeak.en-us" }, 8);
    reading.play(kPatience);
    const std::optional<QString> old = reading.sentences()[1].audioPath;
    reading->setLanguages({ { "en-US", Provider::Apple, "espeak.en-us+f2" } });
    reading.lit.clear();
    reading->seek(14);
    platform::turnUntil([&] { return !reading.lit.empty(); }, kPatience);
    check("after the end a word is chosen in the new voice",
        reading.lit == std::vector<TextRange> { { 13, 5 } } && reading.sentences()[1].audioPath != old);
}

void stoppedSample()
{
    // Empty means that nothing was reported yet. An empty optional does not equal false, so a
    // callback that never comes fails the check.
    std::optional<bool> plays;
    VoiceSample::play(*ProviderRegistry::installedAppleVoice("espeak.en-us"), "en-US", [&](bool is) { plays = is; });
    VoiceSample::stop();
    platform::turnUntil([&] { return plays.has_value(); }, kPatience);
    check("a voice sample that is stopped while it loads does not play", plays == false && !VoiceSample::isPlaying());
}

void sampleAskedTwice()
{
    QStringList symbols;
    QString notes;
    VoicePreview preview;
    // Both calls come before the loop turns, so the second arrives while the sample loads. It must
    // not act as a stop: the symbols go once to stop.fill and once back to play.fill.
    preview.toggle(3, { "nl", Provider::Apple, "espeak.nl" });
    preview.toggle(3, { "nl", Provider::Apple, "espeak.nl" });
    preview.onChange = [&] { symbols += preview.symbol(3); };
    preview.onNote = [&](const QString& note) { notes += note; };
    platform::turnUntil([&] { return symbols.contains("play.fill"); }, kPatience);
    check("a sample that is asked for again while it loads plays to its end",
        symbols == QStringList { "stop.fill", "play.fill" } && notes.isEmpty(),
        [&] { return symbols.join(' ') + notes; });
}

// Each jump comes before what the last one began is rendered.
void jumpsWhileRendering()
{
    // The fourth sentence gets a tenth of a second of silence (2400 samples at 24000) as ready
    // audio. The jumps go from index 0 to 1 and then to 3, so the next one to render is 4, and
    // index 2, which was jumped over, must stay without audio.
    const std::optional<QString> silence = RunSynthesizer::writeWAV({ 24000, std::vector<float>(2400) });
    Reader reader({ { "One. ", 0 }, { "Two. ", 5 }, { "Three. ", 10 }, { "Four. ", 17, silence }, { "Five.", 23 } }, {},
        1, { { "en-US", Provider::Apple, "espeak.en-us" } });
    std::optional<TextRange> washed;
    reader.onSentence = [&](const std::optional<TextRange>& sentence) { washed = sentence; };
    reader.pause();
    reader.skip(1);
    check("a paused reading shows a sentence that is not rendered yet", washed == reader.sentences()[1].range());
    reader.skip(2);
    platform::turnUntil([&] { return reader.sentences()[4].audioPath.has_value(); }, kPatience);
    check("rendering follows a jump", reader.sentences()[4].audioPath && !reader.sentences()[2].audioPath);
}

}

void Suites::readerTroubles()
{
    errorBeforeEnd();
    voiceAfterEnd();
    jumpsWhileRendering();
    stoppedSample();
    sampleAskedTwice();
    if (!TestHome::isThereWithoutEngine())
        return;
    FakeEngine engine;
    engine.answer = [](const QString&) { return FakeEngine::Reply { 404, {} }; };
    refusals(engine);
    marksAlone(engine);
    cancelling(engine);
}
