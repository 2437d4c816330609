/*
 * Keeps the engine's copy of the settings and the program's in step. Pushes are numbered on the
 * main thread and sent one by one on a serial queue, where `introduce` also waits its turn. The
 * outcome of the latest push decides the stored flag. While that flag is set or an answer is due,
 * `pull` pushes instead of adopting what the engine has.
 */
#include "engine/EngineSettings.h"

#include <algorithm>
#include <atomic>

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include "engine/EngineControl.h"
#include "engine/TTSClient.h"
#include "engine/VoiceCatalog.h"
#include "foundation/AppPaths.h"
#include "foundation/Log.h"
#include "foundation/settings/PrefsStore.h"
#include "foundation/settings/Speeds.h"
#include "foundation/text/Numbers.h"
#include "platform/tasks/MainLoop.h"
#include "platform/tasks/SerialQueue.h"

namespace {

const QString kEndpoint = "/settings";
constexpr double kTimeout = 5;

// Set while the engine does not hold the program's settings, also across runs.
const QString kOutOfStep = "engineSettingsOutOfStep";

// The number of the last push, raised on the main thread and also read on the queue. Work that
// carries a lower number is out of date.
std::atomic<int> latestPush = 0;
// False from a push until the latest one has succeeded or failed. For the main thread only, hence
// not atomic.
bool isAnswered = true;

// One after another, so that the engine ends up with the latest.
platform::SerialQueue& pushes()
{
    // Never destroyed, so that a job still running at exit does not lose its queue.
    static platform::SerialQueue& queue = *new platform::SerialQueue("com.quorvane.engine-settings");
    return queue;
}

void remember(bool outOfStep)
{
    if (defaults().value(kOutOfStep).toBool() != outOfStep)
        defaults().set(kOutOfStep, outOfStep);
}

QByteArray document(const Prefs& prefs)
{
    QJsonArray pronunciations;
    for (const VocabEntry& entry : prefs.pronunciations())
        pronunciations.append(QJsonObject { { "term", entry.term }, { "say", entry.say }, { "lang", entry.lang } });
    const QJsonObject settings { { "voice", prefs.voice }, { "speed", prefs.speed },
        { "pronunciations", pronunciations } };
    return QJsonDocument(settings).toJson(QJsonDocument::Compact);
}

// Runs on the queue of `pushes`. True when the engine has taken the settings.
bool send(const QByteArray& settings)
{
    const platform::HttpReply reply = EngineControl::ask("PUT", kEndpoint, settings, kTimeout);
    if (reply.status == 0)
        Log::write("settings: engine sync failed — " + reply.error);
    else if (reply.status != 200)
        Log::write("settings: engine sync returned " + QString::number(reply.status));
    return reply.status == 200;
}

void pushed(int number, bool isTaken)
{
    platform::expectMainThread();
    // The outcome of an overtaken push says nothing about the newest settings: if 1 fails while 2
    // is waiting, 2 decides.
    if (number != latestPush)
        return;
    isAnswered = true;
    remember(!isTaken);
}

bool adoptVoice(Prefs& prefs, const QString& id)
{
    if (id == prefs.voice)
        return false;
    // A voice that the catalogue does not know is not adopted.
    const auto found = VoiceCatalog::shared().lookup(id);
    if (!found)
        return false;
    const auto& [code, voice] = *found;
    prefs.voice = id;
    // The voice also becomes the choice for its language, if the user has declared that; otherwise
    // the list stays as it is.
    const auto declared = std::ranges::find(prefs.languages, code, &LanguagePref::code);
    if (declared != prefs.languages.end())
        *declared = { code, voice.provider, id };
    return true;
}

bool adoptSpeed(Prefs& prefs, double speed)
{
    // Compared exactly: a speed that is not one of `kSpeeds` is not adopted.
    if (speed == prefs.speed || std::ranges::find(kSpeeds, speed) == kSpeeds.end())
        return false;
    prefs.speed = speed;
    return true;
}

}

void Supervisor::EngineSettings::push(const Prefs& prefs)
{
    platform::expectMainThread();
    const int number = ++latestPush;
    isAnswered = false;
    pushes().async([number, settings = document(prefs)] {
        // Skips what was overtaken in the queue: if 2 and 3 are queued while 1 is being sent, 2 is
        // dropped and 3 goes out.
        if (number != latestPush)
            return;
        // The capture is evaluated here, so `send` blocks the queue and just its result goes to
        // the main thread.
        platform::onMain([number, isTaken = send(settings)] { pushed(number, isTaken); });
    });
}

void Supervisor::EngineSettings::introduce()
{
    // The process that was last given the settings; a restarted engine has another pid and gets
    // them anew.
    static std::atomic<pid_t> introduced = 0;
    const std::optional<pid_t> engine = TTSClient::enginePid();
    if (!engine || introduced == *engine)
        return;
    pushes().sync([&] {
        // Checked again on the queue, as another caller may have introduced the same engine during
        // the wait. The captures by reference hold because `sync` returns after the job.
        if (introduced != *engine && !send(document(PrefsStore::load())))
            platform::onMain([] { remember(true); });
        // Set even after a failure: the flag then makes a later `pull` push the settings.
        introduced = *engine;
    });
}

void Supervisor::EngineSettings::pull(std::function<Prefs()> live, std::function<void(const Prefs&)> adopted)
{
    platform::expectMainThread();
    if (!TTSClient::isUp())
        return;
    // The engine has not heard of the user's last choice, and its old settings must not undo that.
    if (!isAnswered || defaults().value(kOutOfStep).toBool()) {
        push(live());
        return;
    }
    // Taken before the request goes out, so that a push made while it is under way can be noticed.
    const int number = latestPush;
    const auto adopt = [=](const platform::HttpReply& reply) {
        const QJsonObject settings = QJsonDocument::fromJson(reply.body).object()["settings"].toObject();
        if (number != latestPush)
            return;     // the user has chosen anew meanwhile
        Prefs prefs = live();
        // A missing value falls back to the present one, so a failed request changes nothing.
        // Voice and speed are adopted in separate statements because an `||` would skip the speed
        // once the voice had changed.
        const bool voice = adoptVoice(prefs, settings["voice"].toString(prefs.voice));
        const bool speed = adoptSpeed(prefs, settings["speed"].toDouble(prefs.speed));
        if (!voice && !speed)
            return;
        Log::write("settings: adopted voice=" + prefs.voice + " speed=" + decimal(prefs.speed) + " from the engine");
        adopted(prefs);
    };
    platform::inBackground([adopt] {
        // The request, too, runs as the capture is evaluated, and so in the background; `adopt`
        // runs on the main thread.
        platform::onMain([adopt, reply = EngineControl::ask("GET", kEndpoint, {}, kTimeout)] { adopt(reply); });
    });
}
