/*
 * Runs the real supervisor and engine through loading, shutdown, shared starts and sudden ends.
 * Work that blocks goes to background threads, while the calling thread turns the main loop so
 * that their results can arrive. Engine starts are counted in the log, and signals stop or end the
 * engine between sentences. The steps of the process suite build on each other, as each expects
 * the engine that the step before has left.
 */
#include <cmath>
#include <csignal>

#include <QFile>

#include "engine/Supervisor.h"
#include "engine/TTSClient.h"
#include "foundation/AppPaths.h"
#include "platform/sound/Sound.h"
#include "platform/system/Processes.h"
#include "platform/tasks/MainLoop.h"
#include "platform/tasks/Notifications.h"
#include "platform/tasks/SerialQueue.h"
#include "recognition/WhisperEngine.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/Await.h"
#include "selfcheck/support/TestHome.h"
#include "selfcheck/support/UnitTests.h"

using UnitTests::check;

namespace {

// Waits for its end when the signal ends it.
void signalEngine(int signal)
{
    // A stopped process still exists, so waiting for its end after SIGSTOP would just use up the
    // time limit. With no engine, or a signal that fails, there is nothing to wait for either.
    const std::optional<pid_t> engine = TTSClient::enginePid();
    if (!engine || kill(*engine, signal) != 0 || signal == SIGSTOP)
        return;
    platform::turnUntil([&] { return !platform::processExists(*engine); }, 5);
}

// Asks for the engine from many threads at once, as readings, samples and the language list may.
int startFromManyThreads(int threads)
{
    // Both counters are changed on the main thread alone, so they need no lock although many
    // threads report to them.
    int answered = 0;
    int succeeded = 0;
    for (int thread = 0; thread < threads; ++thread) {
        platform::inBackground([&] {
            const bool running = Supervisor::shared().prepareReading();
            platform::onMainAndWait([&] {
                ++answered;
                succeeded += running;
            });
        });
    }
    // Turning the loop is what lets the waiting threads deliver their answers; a plain blocking
    // wait here would hold them up.
    platform::turnUntil([&] { return answered == threads; }, 100);
    return succeeded;
}

// The end is kept apart from the speech, so a failed request can be told from one still under way.
struct Rendering {
    bool ended = false;
    std::optional<TTSClient::Speech> speech;
};

std::shared_ptr<Rendering> render(const QString& text)
{
    // Shared with the background work, so the result has a place to go even if the caller has
    // stopped waiting.
    const auto rendering = std::make_shared<Rendering>();
    platform::inBackground([=] {
        // The capture calls the engine while the function object is being made, still on the
        // background thread. Just the finished answer crosses to the main thread.
        platform::onMain([rendering, answer = TTSClient::synthesize(text, "af_heart")] {
            const auto* speech = std::get_if<TTSClient::Speech>(&answer);
            *rendering = { true, speech ? std::optional(*speech) : std::nullopt };
        });
    });
    return rendering;
}

// Needs at least two words: with one, the first and last word are the same and the comparison of
// their starts fails. The last word must also end within 0.1 s of the sound's end.
void checkSpeech(const QString& name, const std::shared_ptr<Rendering>& rendering, size_t words)
{
    platform::turnUntil([&] { return rendering->ended; }, 20);
    const std::optional<TTSClient::Speech>& speech = rendering->speech;
    const std::optional<platform::Sound> sound = speech ? platform::readSound(speech->audioPath) : std::nullopt;
    check(name,
        sound && speech->words.size() == words && speech->words.front().start < speech->words.back().start
            && std::abs(speech->words.back().end - sound->seconds()) < 0.1,
        [&] { return speech ? QString("%1 words").arg(speech->words.size()) : "no speech"; });
    // The audio file is left to the receiver, so it is deleted here once it has been measured.
    if (speech)
        QFile::remove(speech->audioPath);
}

int enginesStarted()
{
    QFile log(kSupportDir + "/tts.log");
    if (!log.open(QIODevice::ReadOnly))
        return 0;
    // The log may hold earlier starts, so callers compare with a count taken before. An engine
    // that gave way to a running one counts as well, which reveals a needless second start.
    const QByteArray lines = log.readAll();
    return int(lines.count("ready with") + lines.count("another engine runs already"));
}

}

// With the dictation model of the test home.
void Suites::engineStates()
{
    if (!TestHome::isThereWithoutEngine())
        return;
    Supervisor& supervisor = Supervisor::shared();
    QStringList told;
    const platform::Observation changes = platform::observe(
        kEngineStateChanged, [&] { told += supervisor.statusLine().value_or("nothing"); }, &supervisor);
    const auto prepare = [&] {
        const bool isLoaded = await([&] { return supervisor.prepareDictation(); });
        // Gives notices that are still on their way time to arrive before they are counted.
        platform::turnFor(0.1);
        return isLoaded;
    };
    const bool loaded = prepare();
    const qsizetype changesToLoad = told.size();
    // Two notices are expected: one when loading begins and one when it ends, the latter without a
    // status line.
    check("loading the dictation model is told, and its end",
        loaded && changesToLoad == 2 && told.last() == "nothing" && supervisor.dictation().isReady(),
        [&] { return told.join(", "); });
    check("a state that stays the same is not told again", prepare() && told.size() == changesToLoad);
    supervisor.shutdown();
    check("shutting down frees the model",
        !supervisor.whisper().isWarm() && supervisor.dictation() == EngineState::idle());
}

// The real engine, in a test home where it counts as installed.
void Suites::engineProcess()
{
    if (!TestHome::isThereWithoutEngine())
        return;
    const int before = enginesStarted();
    const int succeeded = startFromManyThreads(8);
    checkSpeech("the engine speaks with word times", render("One two three."), 3);
    check("threads that ask together share one engine", succeeded == 8 && enginesStarted() == before + 1,
        [&] { return QString("%1 of 8 served, %2 started").arg(succeeded).arg(enginesStarted() - before); });

    // Held still, it has the request but no answer yet when it dies.
    signalEngine(SIGSTOP);
    // The order matters: the engine is stopped first, then gets the sentence, and is killed after
    // a pause, so the request is still open when its engine dies.
    const std::shared_ptr<Rendering> interrupted = render("This sentence outlives its engine.");
    platform::turnFor(0.3);
    check("a sentence waits for its engine", !interrupted->ended);
    signalEngine(SIGKILL);
    startFromManyThreads(4);
    checkSpeech("a sentence whose engine died is spoken by the next one", interrupted, 5);
    // The interrupted sentence and four threads all want a new engine at this point. Two starts
    // since the beginning, the first engine and its successor, show that they shared it.
    check("exactly one engine takes the place of a dead one", enginesStarted() == before + 2,
        [&] { return QString("%1 started").arg(enginesStarted() - before); });

    signalEngine(SIGTERM);
    checkSpeech("an engine that has ended is started by the next sentence", render("And we go on."), 4);
    // Nothing after this needs the engine, so it is not left running.
    signalEngine(SIGTERM);
}
