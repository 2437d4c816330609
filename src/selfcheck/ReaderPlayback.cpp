/*
 * Plays short readings muted and checks that a Reader reaches the end after something goes wrong
 * or changes midway. One suite holds up a render so that the first sentence fails; the other swaps
 * voice and speed within a word. Both collect what the reader's callbacks report while they turn
 * the main loop themselves, and hand the outcome to check.
 */
#include <atomic>
#include <chrono>
#include <thread>

#include <QFile>
#include <QUuid>

#include "platform/Folders.h"
#include "platform/MainLoop.h"
#include "platform/Sound.h"
#include "reading/Reader.h"
#include "selfcheck/Suites.h"
#include "selfcheck/UnitTests.h"

using UnitTests::check;

namespace {

QString yesOrNo(bool value)
{
    return value ? "true" : "false";
}

// Mutes for one scope. The old value is put back at the end, so suites that run later find the
// setting as it was.
class Muted {
public:
    Muted() { Reader::testMute = true; }
    ~Muted() { Reader::testMute = m_before; }

private:
    const bool m_before = Reader::testMute;
};

class SilentFile {
public:
    explicit SilentFile(double seconds)
    {
        constexpr int rate = 24000;
        // 0.4 seconds make 9600 zero samples. A failed write leaves an empty path, which the suite
        // checks first.
        if (!platform::writeSound(m_path, { rate, std::vector<float>(size_t(seconds * rate)) }))
            m_path.clear();
    }
    ~SilentFile() { QFile::remove(m_path); }
    const QString& path() const { return m_path; }

private:
    QString m_path = platform::temporaryFolder() + "/quorvane-unit-" + QUuid::createUuid().toString(QUuid::WithoutBraces) + ".wav";
};

}

namespace Suites {

void readerRenderStall()
{
    // Declared before the reader, so the file is removed after the reader is gone.
    const SilentFile silence(0.4);
    check("reader stall: silent wav fixture", !silence.path().isEmpty());
    const Muted muted;
    const std::vector<LanguagePref> english { { "en-US", Provider::Kokoro, "af_heart" } };
    // The second sentence starts at 5, the length of "One. " with its space.
    Reader reader({ { "One. ", 0, silence.path() }, { "Two.", 5, silence.path() } }, "af_heart", 1, english);
    int finished = 0;
    reader.onFinish = [&] { ++finished; };

    reader.togglePause();
    check("reader stall: the first sentence plays", reader.player() && reader.isPlaying());
    if (!reader.player())
        return;
    reader.togglePause();
    // Shared with the callback, which may outlive this function; the exchange lets one render
    // stall and no more.
    const auto stalls = std::make_shared<std::atomic<bool>>(true);
    reader.player()->setBeforeRender([stalls] {
        if (stalls->exchange(false))
            std::this_thread::sleep_for(std::chrono::seconds(6));
    });
    platform::turnFor(0.1);
    reader.togglePause();
    // Checked without turning the main loop, so the move to the next sentence has to happen within
    // togglePause.
    check("reader stall: a play the render never answers fails that sentence, not the app", reader.currentSentenceIndex() == 1,
        [&] { return "still on the stalled player, playing=" + yesOrNo(reader.isPlaying()); });
    platform::turnUntil([&] { return finished > 0; }, 3);
    check("reader stall: reading goes on to the next sentence and finishes", finished == 1 && !reader.isPlaying(),
        [&] { return "finished=" + QString::number(finished) + " playing=" + yesOrNo(reader.isPlaying()); });
}

// Another voice and speed in the middle of a word: the sentence begins again, and all are read to the end in order.
void readerChanges()
{
    const Muted muted;
    const QString text = "The first one is read twice. 🎉 The second is read once.";
    Reader reader(text, "", 2, { { "en-US", Provider::Apple, "espeak.en-us" } });
    std::vector<qsizetype> begun;
    std::vector<TextRange> lit;
    bool finished = false;
    reader.onSentence = [&](std::optional<TextRange> sentence) {
        if (sentence)
            begun.push_back(sentence->at);
    };
    reader.onWord = [&](std::optional<TextRange> word) {
        if (word && (lit.empty() || lit.back() != *word))
            lit.push_back(*word);
    };
    reader.onFinish = [&] { finished = true; };

    reader.start();
    // Three words lit means the reader is inside the six-word first sentence.
    check("a system voice begins to read", platform::turnUntil([&] { return lit.size() >= 3; }, 10));
    const QString firstAudio = reader.sentences()[0].audioPath.value_or(QString());
    reader.setLanguages({ { "en-GB", Provider::Apple, "espeak.en-gb+f2" } });
    check("the old voice's audio is gone at once", !firstAudio.isEmpty() && !QFile::exists(firstAudio));
    reader.setSpeed(4);
    // Words lit before the restart would spoil the ascending order checked below.
    lit.clear();
    check("a reading survives another voice and speed within a word", platform::turnUntil([&] { return finished; }, 20));
    // Two changes give one restart: 0 at the start, 0 again, then 29, where the second sentence
    // begins with the emoji.
    check("the sentence begins again, the next follows", begun == std::vector<qsizetype> { 0, 0, 29 });
    const bool isInOrder = std::is_sorted(lit.begin(), lit.end(), [](const TextRange& one, const TextRange& other) { return one.at < other.at; });
    const QString last = lit.empty() ? QString() : text.mid(lit.back().at, lit.back().length);
    check("its words are lit in order to the last", isInOrder && last.startsWith("once"), [&] { return last; });
}

}
