/*
 * Checks the client side of the engine's services against a fake engine that gives prepared
 * replies and records the requests. It covers the voice list, speech replies, the installation of
 * extras, and settings passed in both directions. Each group sets the reply it needs before it
 * sends anything, and those that count requests clear the record first. The voice list on disk
 * changes on the way, so the suite saves it at the start and puts it back at the end.
 */
#include <optional>

#include <QFile>

#include "engine/EngineExtras.h"
#include "engine/EngineSettings.h"
#include "engine/TTSClient.h"
#include "engine/VoiceCatalog.h"
#include "foundation/AppPaths.h"
#include "foundation/voices/LanguageList.h"
#include "platform/system/Folders.h"
#include "platform/tasks/MainLoop.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/Await.h"
#include "selfcheck/support/FakeEngine.h"
#include "selfcheck/support/OpenSettings.h"
#include "selfcheck/support/TestHome.h"
#include "selfcheck/support/UnitTests.h"

using UnitTests::check;

namespace {

// The limit for things that should happen. A wait ends as soon as its condition holds, so a
// generous limit costs time only on failure.
constexpr double kPatience = 10;

// Besides two providers for one language, the list has flaws on purpose: a voice with a name but
// no id, and a group of voices without a language code. Neither may turn up as a voice.
const QByteArray kLanguages = R"({"languages": [
    {"code": "en-US", "provider": "kokoro", "voices": [{"id": "af_bella", "name": "Bella", "gender": "FEMALE"}, {"id": "af_heart"}]},
    {"code": "en-US", "provider": "supertonic", "voices": [{"id": "st_en_F1"}]},
    {"code": "ja-JP", "needs_extra": "misaki[ja]", "voices": [{"id": "jf_alpha"}, {"name": "nobody"}]},
    {"code": "ja-JP", "provider": "supertonic", "voices": [{"id": "st_ja_F1"}]},
    {"provider": "kokoro", "voices": [{"id": "lost"}]}
]})";

// System voices are left out, since they differ from one machine to the next. An unknown language
// gives an empty list.
QStringList engineVoices(const QString& code)
{
    QStringList ids;
    for (const VoiceOption& voice : VoiceCatalog::shared().capability(code).value_or(LanguageCapability()).voices) {
        if (voice.provider != Provider::Apple)
            ids += voice.id;
    }
    return ids;
}

void discovery(FakeEngine& engine)
{
    engine.answer = [](const QString&) { return FakeEngine::Reply { 200, kLanguages }; };
    awaitVoices();
    const QStringList english = engineVoices("en-US");
    const QStringList japanese = engineVoices("ja-JP");
    // The reply names af_bella before af_heart, so the expected order shows that the voices are
    // sorted and not just copied. The Supertonic voice st_en_F1 is absent because Kokoro covers
    // English.
    check("the best voices come first, and Supertonic hides where Kokoro speaks",
        english == QStringList { "af_heart", "af_bella" }, [&] { return english.join(", "); });
    check("a language that waits for its extra keeps its Supertonic voices",
        japanese == QStringList { "jf_alpha", "st_ja_F1" }, [&] { return japanese.join(", "); });
    // The voice is in the Japanese list checked above, yet looking it up by its id must find
    // nothing until the extra is there.
    check("a voice that waits for its extra belongs to no language yet", !VoiceCatalog::shared().lookup("jf_alpha"));

    // Valid JSON, but with an object where the list belongs.
    engine.answer = [](const QString&) { return FakeEngine::Reply { 200, R"({"languages": {}})" }; };
    awaitVoices();
    check("an answer that is no list leaves the saved one in use",
        VoiceCatalog::shared().listIsCached() && engineVoices("en-US") == english);
}

void speechReplies(FakeEngine& engine)
{
    const QString words = platform::temporaryFolder() + "/words.json";
    // The second word has no times, so one word of the two is expected to remain.
    platform::writeAtomically(words, R"([{"t": "Hi", "s": 0, "e": 0.5}, {"t": "there"}])");
    const QByteArray withWords =
        R"({"status": "ok", "audio_file": "a.wav", "words_file": ")" + words.toUtf8() + "\"}\n";

    struct Case {
        const char* name;
        QByteArray reply;
        std::optional<size_t> words;     // none: no speech
    };
    // No speech and speech without words are different results: an empty count stands for the
    // first, 0 for the second. The error case carries an audio file as well, to show that the
    // status decides.
    const Case cases[] = {
        { "speech without word times is speech", "{\"status\": \"ok\", \"audio_file\": \"a.wav\"}\n", 0 },
        { "an answer needs no line end", R"({"status": "ok", "audio_file": "a.wav"})", 0 },
        { "words without times are left out", withWords, 1 },
        { "an error is no speech, whatever comes with it", "{\"status\": \"error\", \"audio_file\": \"a.wav\"}\n", {} },
        { "half an answer is no speech", R"({"status": "ok", "audio_)", {} },
    };
    for (const auto& [name, reply, expected] : cases) {
        engine.speech = reply;
        const auto answer = await([] { return TTSClient::synthesize("Hi there", "af_heart"); });
        const auto* speech = std::get_if<TTSClient::Speech>(&answer);
        check(name, (speech ? std::optional(speech->words.size()) : std::nullopt) == expected);
    }
    // Comes after the loop, because it is the case with word times that reads the file.
    check("a file of words is deleted once it is read", !QFile::exists(words));
}

void extras(FakeEngine& engine)
{
    struct Case {
        const char* name;
        FakeEngine::Reply reply;
        QString expected;     // empty: installed
    };
    const Case cases[] = {
        { "an extra is installed", { 200, "{}" }, {} },
        { "the engine's reason against an extra is passed on", { 409, R"({"message": "No room."})" }, "No room." },
        { "a refusal without a reason names its status", { 409, {} }, "HTTP 409" },
    };
    for (const auto& [name, reply, expected] : cases) {
        engine.requests.clear();
        // The reply is copied into the function, which stays with the engine after this round of
        // the loop. Requests other than the installation still get a valid voice list.
        engine.answer = [reply = reply](const QString& request) {
            return request == "POST /languages/ja-JP/install" ? reply : FakeEngine::Reply { 200, kLanguages };
        };
        // Three outcomes are kept apart: no value while no answer has come, an empty text for
        // success, and the reason for a failure.
        std::optional<QString> outcome;
        ProviderRegistry::installExtra(
            "ja-JP", [&](const auto& failure) { outcome = failure ? failure->localizedDescription() : QString(); });
        platform::turnUntil([&] { return outcome.has_value(); }, kPatience);
        check(name, outcome == expected, [&] { return outcome.value_or("no answer"); });
    }
}

void adoptedSettings(FakeEngine& engine)
{
    engine.answer = [](const QString&) { return FakeEngine::Reply { 200, kLanguages }; };
    // The voices must be known before settings are pulled: that is how af_heart and st_ja_F1 are
    // recognised and "nobody" is not.
    awaitVoices();
    Prefs mine;
    mine.voice = "bf_emma";
    mine.languages = { { "en-US", Provider::Apple, "espeak.en-us" } };
    // Builds an expected result from the current settings, so that fields the engine does not
    // mention are compared too and must stay as they were.
    const auto with = [&](const QString& voice, double speed, const LanguagePref& language) {
        Prefs prefs = mine;
        prefs.voice = voice;
        prefs.speed = speed;
        prefs.languages = { language };
        return std::optional(prefs);
    };
    const LanguagePref declared = mine.languages.front();

    struct Case {
        const char* name;
        QByteArray settings;
        std::optional<Prefs> expected;
    };
    // No expected settings means that nothing may be adopted. In the last case the voice is
    // Japanese while just English is declared, so the voice changes and the English entry keeps
    // its own.
    const Case cases[] = {
        { "the same settings change nothing", R"("voice": "bf_emma", "speed": 1.0)", {} },
        { "an unknown voice is not adopted, a speed beside it is", R"("voice": "nobody", "speed": 1.5)",
            with("bf_emma", 1.5, declared) },
        { "a speed that no menu offers is not adopted", R"("speed": 1.33)", {} },
        { "a known voice is adopted with its language", R"("voice": "af_heart")",
            with("af_heart", 1, { "en-US", Provider::Kokoro, "af_heart" }) },
        { "a voice of an undeclared language changes no other", R"("voice": "st_ja_F1")",
            with("st_ja_F1", 1, declared) },
    };
    for (const auto& [name, settings, expected] : cases) {
        engine.requests.clear();
        engine.answer = [settings = settings](const QString&) {
            return FakeEngine::Reply { 200, "{\"settings\": {" + settings + "}}" };
        };
        std::optional<Prefs> adopted;
        Supervisor::EngineSettings::pull([&] { return mine; }, [&](const Prefs& prefs) { adopted = prefs; });
        // Where nothing should be adopted, the wait runs to its limit, so that limit is short.
        // Otherwise it ends with the adoption.
        platform::turnUntil([&] { return adopted.has_value(); }, expected ? kPatience : 0.3);
        // Exactly one GET is allowed: a pull must not send the app's own settings when none are
        // waiting to be sent.
        check(name, engine.requests == QStringList("GET /settings") && adopted == expected);
    }
}

// The count includes requests already recorded, so it is the total since the record was last
// cleared.
void awaitRequests(const FakeEngine& engine, int count)
{
    platform::turnUntil([&] { return engine.requests.size() >= count; }, kPatience);
    platform::turnFor(0.2);     // for the answer to the last
}

// A choice that never reached the engine must not be undone by what the engine still holds.
void unheardSettings(FakeEngine& engine)
{
    // The reply function refers to this variable, so changing it changes the status of later
    // replies.
    int status = 500;
    engine.requests.clear();
    engine.answer = [&](const QString&) {
        return FakeEngine::Reply { status, R"({"settings": {"voice": "af_heart", "speed": 2.0}})" };
    };
    bool adopted = false;
    // The pull offers default settings, while the engine reports another voice and speed 2.0, so
    // an adoption could not go unnoticed.
    const auto pull = [&] {
        Supervisor::EngineSettings::pull([] { return Prefs(); }, [&](const Prefs&) { adopted = true; });
    };
    Supervisor::EngineSettings::push(Prefs());
    awaitRequests(engine, 1);
    // Changed after the wait, so the first PUT has been refused with 500 by then. The next pull
    // must send the settings again and leave the engine's own alone.
    status = 200;
    pull();
    awaitRequests(engine, 2);
    check("settings that the engine did not take are sent again before any are adopted",
        engine.requests == QStringList { "PUT /settings", "PUT /settings" } && !adopted,
        [&] { return engine.requests.join(", "); });
    // The second PUT succeeded, so nothing is waiting to be sent and this pull may adopt what the
    // engine reports.
    pull();
    check("then the engine's own changes count again", platform::turnUntil([&] { return adopted; }, kPatience));
}

// Sent all at once they could overtake each other, and the engine would keep an earlier one.
void quickChoices(FakeEngine& engine)
{
    engine.requests.clear();
    engine.answer = [](const QString&) { return FakeEngine::Reply { 200, "{}" }; };
    for (int choice = 0; choice < 8; ++choice)
        Supervisor::EngineSettings::push(Prefs());
    awaitRequests(engine, 1);
    // Eight choices may cause at most two requests: one that goes out at once, and one for
    // whatever was chosen last while it was under way.
    check("choices in quick succession reach the engine as the first and the last of them",
        !engine.requests.isEmpty() && engine.requests.size() <= 2, [&] { return engine.requests.join(", "); });
}

}

// In a test home, in the place of the real engine.
void Suites::engineServices()
{
    if (!TestHome::isThereWithoutEngine())
        return;
    const std::optional<QJsonArray> saved = LanguageList::cached();
    {
        // The inner block ends the fake engine before the saved list is put back, so none of its
        // replies can follow and overwrite it.
        FakeEngine engine;
        check("the checks' own engine listens", engine.isListening(), [&] { return engine.error(); });
        discovery(engine);
        speechReplies(engine);
        extras(engine);
        SettingsChecks::betterVoicesArrive(engine);
        adoptedSettings(engine);
        unheardSettings(engine);
        quickChoices(engine);
    }
    // If there was no saved list before, the file that the checks created is removed, which
    // restores the same state.
    if (saved)
        LanguageList::keep(*saved);
    else
        QFile::remove(LanguageList::cachePath());
}
