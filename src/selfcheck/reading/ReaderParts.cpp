/*
 * Checks how a sentence is cut into parts and how a reading plays them while later ones are still
 * being rendered. The cutting needs no engine; the rest runs against one shared fake engine that
 * records the texts it is asked for and answers when told to. A test therefore moves in steps:
 * wait for a request, answer it with a sound of a chosen length, then look at the words lit. Each
 * must leave no request unanswered, or the next one's counts would be off.
 */
#include <algorithm>

#include "engine/Supervisor.h"
#include "platform/system/Folders.h"
#include "platform/tasks/MainLoop.h"
#include "reading/language/Splitter.h"
#include "recognition/WhisperEngine.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/FakeEngine.h"
#include "selfcheck/support/RecordedReading.h"
#include "selfcheck/support/TestHome.h"
#include "selfcheck/support/UnitTests.h"

using UnitTests::check;

namespace {

// The upper limit of a wait, not a delay: turnUntil comes back as soon as its condition holds.
constexpr double kPatience = 60;

const LanguagePref kEngineVoice { "en-US", Provider::Kokoro, "af_heart" };
// With its comma and space this is exactly 32 units long, the part length that cutsSentences asks
// for.
const QString kClause = "When the old bridge was closed, ";
const QString kText = kClause + "the members of the committee met again and asked for a new one.";

void cutsSentences()
{
    struct Case {
        const char* name;
        QString text;
        QString first;     // of about 32 letters
    };
    // Lengths behind these cuts, for a wish of 32: the clause up to "Thursday, " has 44 and is
    // still taken whole. "Nobody had ever seen a part " has 28; going on to "of " would make 31
    // and fit, but leave the preposition hanging. The Chinese part ends after 12, at its first
    // comma. The last sentence has 45 and is not cut.
    const Case cases[] = {
        { "a part ends behind a clause", kText, kClause },
        { "a clause may be a little longer", "When the committee finally met on Thursday, the bridge was closed.",
            "When the committee finally met on Thursday, " },
        { "else it ends between words, but not behind an article",
            "Nobody had ever seen a part of the old bridge that was closed on that day.",
            "Nobody had ever seen a part " },
        { "nor behind an abbreviation", "We have asked the good old Prof. Lee whether the bridge would be closed.",
            "We have asked the good " },
        { "a quotation takes its mark along", "Yesterday the old engineer said “The bridge will have to be closed.”",
            "Yesterday the old engineer said " },
        { "a word without a space before it is cut nowhere", QString(100, u'a') + " closed the old bridge for good.",
            QString(100, u'a') + " " },
        { "Chinese ends at its commas", "星期四委员会开会的时候，大家都同意关闭那座旧桥直到检查完毕。",
            "星期四委员会开会的时候，" },
        { "what is little longer than a part is one", "The members of the committee met again today.",
            "The members of the committee met again today." },
    };
    for (const auto& [name, text, first] : cases) {
        const QString part = text.left(Splitter::partEnd(text, 0, 32));
        check(name, part == first, [&] { return part; });
    }
}

bool isAsked(FakeEngine& engine, qsizetype texts)
{
    // Waits for an exact count, so one request too many fails just as one too few does.
    return platform::turnUntil([&] { return engine.texts.size() == texts; }, kPatience);
}

// Speaks whatever is still asked for.
bool finishes(FakeEngine& engine, RecordedReading& reading)
{
    return platform::turnUntil(
        [&] {
            // Answers one request per turn, because each answer can lead the reading to ask for
            // its next part.
            if (engine.unanswered > 0)
                engine.speak(0.5);
            return reading.finished;
        },
        kPatience);
}

// A sentence that stands still, its first part heard and the next one asked for.
void readFirstPart(FakeEngine& engine, RecordedReading& reading)
{
    // Cleared so that the counts below start at this reading. On return one request is unanswered
    // and the player is gone, so the reading waits in the middle of its sentence.
    engine.texts.clear();
    reading->start();
    isAsked(engine, 1);
    engine.speak(0.5);
    isAsked(engine, 2);
    platform::turnUntil([&] { return !reading.lit.empty() && !reading->player(); }, kPatience);
}

QString firstLit(const RecordedReading& reading)
{
    // Takes the range as an offset into kText, so it suits only readings whose text is kText
    // alone.
    return reading.lit.empty() ? QString() : kText.mid(reading.lit.front().at, reading.lit.front().length);
}

void playsAsItGrows(FakeEngine& engine)
{
    RecordedReading reading(kText, kEngineVoice, 1);
    reading->start();
    check("a sentence that is waited for is asked for clause by clause",
        isAsked(engine, 1) && engine.texts.last() == kClause, [&] { return engine.texts.join('|'); });
    engine.speak(2);
    check("its first part plays while the next one is rendered",
        isAsked(engine, 2) && platform::turnUntil([&] { return !reading.lit.empty(); }, kPatience));
    engine.speak(0.5);
    // 2 seconds and 0.5 make 2.5 once the second part has joined the same player. A time below 2
    // then shows that it joined before the first part ran out. A missing player ends the wait
    // early and fails the check.
    const auto hasGrown = [&] { return !reading->player() || reading->player()->duration() == 2.5; };
    check("which follows without a gap",
        platform::turnUntil(hasGrown, kPatience) && reading->player() && reading->player()->currentTime() < 2);
    check("to the end of the sentence", finishes(engine, reading) && engine.texts.join("") == kText);
    const bool isInOrder = std::ranges::is_sorted(reading.lit, {}, &TextRange::at);
    check("which begins once, its words in order", reading.played == std::vector<size_t> { 0 } && isInOrder,
        [&] { return QString::number(reading.played.size()); });
}

void waitsForItsRest(FakeEngine& engine)
{
    RecordedReading reading(kText, kEngineVoice, 1);
    readFirstPart(engine, reading);
    check("a sentence whose next part is late is still being read", reading->isPlaying());
    // The second part arrives during the pause. The third request proves that it was taken in, so
    // the silence checked next is not just lateness.
    reading->pause();
    reading.lit.clear();
    engine.speak(0.5);
    isAsked(engine, 3);
    check("paused then, it stays silent when that comes", !reading->player() && reading.lit.empty());
    reading->resume();
    // "the" is the first word behind kClause. The sentence is listed once in played, so going on
    // does not count as beginning it again.
    check("and goes on behind what was heard",
        finishes(engine, reading) && firstLit(reading) == "the" && reading.played == std::vector<size_t> { 0 },
        [&] { return firstLit(reading); });
}

void seeksWhatIsNotThere(FakeEngine& engine)
{
    RecordedReading reading(kText, kEngineVoice, 1);
    readFirstPart(engine, reading);
    reading.lit.clear();
    check("a word of a later part can be chosen", reading->seek(kText.indexOf("asked")));
    check("and is read as soon as it is there", finishes(engine, reading) && firstLit(reading) == "asked",
        [&] { return firstLit(reading); });
}

void losesOnePart(FakeEngine& engine)
{
    RecordedReading reading(kText, kEngineVoice, 1);
    engine.texts.clear();
    reading->start();
    isAsked(engine, 1);
    // Answers the first part with an error. The text is emptied only after the second request has
    // come, when the failure has been dealt with, so the later parts get sound again.
    engine.speech = R"({"status": "error", "message": "out of memory"})"
                    "\n";
    engine.speak(0.5);
    isAsked(engine, 2);
    engine.speech.clear();
    reading.lit.clear();
    const bool isRead = finishes(engine, reading);
    // "new" ends exactly at size - 5 and "one" beyond it, so only the last word meets this
    // condition.
    const bool isLast = !reading.lit.empty() && reading.lit.back().end() > kText.size() - 5;
    check("a part that fails costs no more than itself", isRead && isLast && reading.notes.size() == 1,
        [&] { return reading.notes.join(", "); });
}

void keepsWholeWhatIsEarly(FakeEngine& engine)
{
    RecordedReading reading("One. " + kText + " " + kText, kEngineVoice, 1);
    engine.texts.clear();
    reading->start();
    isAsked(engine, 1);
    // 30 seconds of sound for "One. " leave plenty of time, so the next sentence is asked for in
    // one piece.
    engine.speak(30);
    check("a sentence that is not waited for stays whole", isAsked(engine, 2) && engine.texts.last() == kText + " ",
        [&] { return engine.texts.last(); });
    reading->skip(2);
    // Three texts with one unanswered means that the request for the skipped sentence was given
    // up, not left waiting beside the new one.
    const auto isReplaced = [&] { return engine.texts.size() == 3 && engine.unanswered == 1; };
    check("a jump leaves it for the first part of another",
        platform::turnUntil(isReplaced, kPatience) && engine.texts.last() == kClause,
        [&] { return engine.texts.last(); });
    // Waits until the last request is withdrawn, so that the next test starts with an idle engine.
    reading->stop();
    platform::turnUntil([&] { return engine.unanswered == 0; }, kPatience);
}

void waitsForNoWordTimes(FakeEngine& engine)
{
    const QString sound = platform::temporaryFolder() + "/untimed.wav";
    // 12,000 samples at 24,000 a second are half a second of silence. The reply names this file
    // and gives no word times.
    platform::writeSound(sound, { 24000, std::vector<float>(12000) });
    engine.speech = R"({"status": "ok", "audio_file": ")" + sound.toUtf8() + "\"}\n";
    // Shut down first, so that a recognizer found warm at the end could only have been started by
    // this reading.
    Supervisor::shared().shutdown();
    RecordedReading reading("Hello.", kEngineVoice, 1);
    reading.play(kPatience);
    check("a reading that begins does not wait until its words are found",
        reading.finished && reading.played.size() == 1 && !Supervisor::shared().whisper().isWarm());
}

}

void Suites::readerParts()
{
    cutsSentences();
    if (!TestHome::isThereWithoutEngine())
        return;
    FakeEngine engine;
    engine.answer = [](const QString&) { return FakeEngine::Reply { 404, {} }; };
    // This one has to come first, as it counts requests without clearing the list.
    // waitsForNoWordTimes comes last, as it leaves its own reply set in the engine.
    playsAsItGrows(engine);
    waitsForItsRest(engine);
    seeksWhatIsNotThere(engine);
    losesOnePart(engine);
    keepsWholeWhatIsEarly(engine);
    waitsForNoWordTimes(engine);
}
