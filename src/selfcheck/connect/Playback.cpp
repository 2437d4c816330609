// The real reader in the role that a session gives it.
#include <QDir>
#include <QScopedValueRollback>
#include <QUuid>

#include "platform/system/Folders.h"
#include "platform/text/Unicode.h"
#include "reading/Reader.h"
#include "reading/language/Splitter.h"
#include "reading/speech/RunSynthesizer.h"
#include "selfcheck/connect/Groups.h"
#include "selfcheck/connect/RouterRig.h"

namespace ConnectTestsB {

namespace {

const LanguagePref kEnglish { "en-US", Provider::Kokoro, "af_heart" };
const LanguagePref kKorean { "ko-KR", Provider::Supertonic, "st_ko_F3" };

// Sentences with made-up word times. They count as failed, so that nothing of them is rendered or played.
std::vector<Sentence> timedSentences(const QString& text)
{
    std::vector<Sentence> sentences = Splitter::sentences(text);
    for (Sentence& sentence : sentences) {
        sentence.failed = true;
        for (const auto& [at, length] : platform::unicode::words(sentence.text)) {
            // Words start 0.3 apart and last 0.2, counted afresh in each sentence: the third
            // begins at 0.6 and ends at 0.8.
            const double start = 0.3 * double(sentence.words.size());
            // The times belong to the sentence but the range belongs to the whole text, so the
            // sentence's offset is added to the word's position.
            sentence.words.push_back({ { sentence.offset + at, length }, start, start + 0.2 });
        }
    }
    return sentences;
}

// Counts the reader's callbacks, so that a test can tell "once" from "not at all" and from
// "twice". The callbacks point at this object, so it must stay where it was made.
struct CountedReading {
    explicit CountedReading(std::vector<Sentence> sentences, const std::vector<LanguagePref>& languages = { kEnglish })
        : reader(std::move(sentences), "af_heart", 1, languages)
    {
        reader.onFinish = [this] { ++finished; };
        reader.onWaitingForText = [this] { ++waited; };
    }

    Reader reader;
    int finished = 0;
    int waited = 0;
};

void seeking()
{
    // "One" is at 0, "two" at 4, the two spaces at 8 and 9, "Three" at 10 and "four" at 16. The
    // text is 21 long, so 21 is already past its end.
    CountedReading reading(timedSentences("One two.  Three four."));
    Reader& reader = reading.reader;
    const auto landsIn = [&](qsizetype offset, size_t sentence) {
        return reader.seek(offset) && reader.currentSentenceIndex() == sentence;
    };
    // These sentences count as failed, and a reader that plays moves on from a failed one. Paused,
    // it stays where the seek puts it.
    reader.pause();
    check("reader: seek inside a word", landsIn(5, 0));
    check("reader: seek into inter-sentence whitespace moves to the next sentence", landsIn(9, 1));
    check("reader: seek into the next sentence", landsIn(12, 1));
    check("reader: seek past the last word reports false", !reader.seek(21) && !reader.seek(99));
    // Read before stop, for the check further down that compares it with the state afterwards.
    const bool wasLive = reader.isLive();
    reader.stop();

    CountedReading failed(timedSentences("A. B."));
    failed.reader.resume();
    check("reader: running off the end over failed sentences finishes", failed.finished == 1);
    check("reader: paused counts as live; stopped and finished do not",
        wasLive && !reader.isLive() && !failed.reader.isLive());

    // Unlike above, the reader is not paused first. It passes over both failed sentences, so the
    // index ends at 2, one past the last.
    CountedReading sought(timedSentences("One two. Three four."));
    sought.reader.seek(0);
    check("reader: a seek onto a failed sentence while playing moves on (here: to the end)",
        sought.finished == 1 && sought.reader.currentSentenceIndex() == 2);
}

void withoutText()
{
    CountedReading streamed({});
    // Must be set before start: a reader with no text that expects no more finishes at once, as
    // the last case here shows.
    streamed.reader.expectsMore = true;
    streamed.reader.start(0);
    check("reader: no text yet and more expected → waiting, not finished",
        streamed.waited == 1 && streamed.finished == 0);
    streamed.reader.finishAppending();
    check("reader: the last chunk with nothing left → finished", streamed.finished == 1);

    CountedReading empty({});
    empty.reader.start(0);
    check("reader: start(at:) with nothing to read finishes at once", empty.finished == 1);
}

void seekingInChunks()
{
    // "Two." begins at 5 and the text is 10 long, so the next chunk is added at 10. The read
    // starts at 5 and goes back to 0; the new chunk must not return it to its start.
    CountedReading late(Splitter::sentences("One. Two. "));
    late.reader.expectsMore = true;
    late.reader.start(5);
    late.reader.seek(0);
    late.reader.extend({ { "Three.", 10 } });
    check("reader: the next chunk does not undo a seek to before the start", late.reader.currentSentenceIndex() == 0);

    CountedReading paused(Splitter::sentences("One. "));
    paused.reader.expectsMore = true;
    paused.reader.pause();
    // Goes past the text while more is expected, then back to its beginning. Neither step may end
    // the pause.
    paused.reader.skipToEnd();
    paused.reader.seek(0);
    check("reader: a paused read stays paused when it seeks past its text and back", !paused.reader.isUnderway());
}

void pausedBetweenSentences()
{
    // 800 zero samples at 16000 a second give 0.05 seconds of silence, just enough for a sentence
    // that can really be played.
    const std::optional<QString> silence = RunSynthesizer::writeWAV({ 16000, std::vector<float>(800) });
    if (!silence)
        return check("reader: silent wav fixture", false);
    const QScopedValueRollback muted(Reader::testMute, true);
    // The first sentence has its sound and the second has none. As generation is held back by the
    // caller, the reader gets to the second and waits there.
    CountedReading reading({ { "One. ", 0, silence }, { "Two.", 5 } });
    Reader& reader = reading.reader;
    bool started = false;
    reader.onState = [&](bool playing) { started = started || playing; };
    reader.resume();
    platform::turnUntil([&] { return reader.currentSentenceIndex() >= 1; }, 20);
    reader.pause();
    // Taken between pause and resume, because the resume below would change what it shows.
    const bool playsPaused = reader.isPlaying();
    reader.resume();
    check("reader: paused between sentences is not playing, nor after a resume still waiting",
        started && reader.currentSentenceIndex() == 1 && !playsPaused && !reader.isPlaying());
    reader.stop();
}

void chunkedSharedVoice()
{
    // Switches the built-in voice off for this test, whatever the machine has; the old value
    // returns at the end.
    const QScopedValueRollback<std::optional<bool>> natural(Reader::builtInVoiceOverride, false);
    // English comes first in the list, so a Korean voice can only have been chosen because of the
    // text.
    CountedReading reading({}, { kEnglish, kKorean });
    Reader& reader = reading.reader;
    reader.expectsMore = true;
    reader.pause();
    const bool heldNone = !reader.sharedVoice();
    reader.extend({ { "안녕하세요. ", 0 } });
    check("reader: a chunked read's held voice is decided once text arrives",
        heldNone && reader.sharedVoice() && reader.sharedVoice()->voice == "st_ko_F3");
    reader.stop();
}

void snapshotRuns()
{
    QStringList languages;
    // The digits have no letters to tell a language by. They must follow the Korean sentence
    // before them and not fall to English, the first in the list.
    for (const LanguageRun& run : Reader::runs(1, { "안녕하세요. ", "4635 373." }, { kEnglish, kKorean }, std::nullopt))
        languages += run.code.value_or("nil");
    expectTexts(
        "reader: a sentence without letters is routed by its neighbour in the snapshot", languages, { "ko-KR" });
}

}

void reader()
{
    // Holds for all the calls below and is undone on return. Sentences without sound stay without
    // it, which the tests of waiting depend on.
    const QScopedValueRollback unrendered(Reader::testHoldGeneration, true);
    seeking();
    withoutText();
    seekingInChunks();
    pausedBetweenSentences();
    chunkedSharedVoice();
    snapshotRuns();
}

void audio()
{
    QStringList folders;
    std::vector<Sentence> sentences;
    for (const qsizetype index : { 0, 1 }) {
        // Each sentence gets a folder of its own with a random name, so that runs at the same time
        // do not delete each other's files.
        folders += platform::temporaryFolder() + "/quorvane-stitch-test-" + QUuid::createUuid().toString(QUuid::Id128);
        QDir().mkpath(folders.last());
        // Three bytes that are no sound will do, since the file is not played and just has to
        // exist.
        platform::writeAtomically(folders.last() + "/run.wav", "\1\2\3");
        // "S0. " is 4 characters long, so the second sentence begins at 4.
        sentences.push_back({ QString("S%1. ").arg(index), 4 * index, folders.last() + "/run.wav" });
    }
    const auto exists = [](const QString& folder) { return QFile::exists(folder); };
    CountedReading reading(sentences);
    // Checked first, because the last check would also pass if the folders had never been made.
    check("audio: fixture files exist", std::ranges::all_of(folders, exists));
    reading.reader.deleteAudio();
    // The folders themselves are tested, so deleting just run.wav in them would not be enough.
    check("audio: deleteAudio removes the stitch directories", std::ranges::none_of(folders, exists));
}

}
