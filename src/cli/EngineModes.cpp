/*
 * Modes that show which voices the discovery finds and that drive the engine from the command
 * line. The listing modes start from one discovery, whose languages they format into lines or menu
 * rows with the helpers at the top. The other modes install an extra, push settings, or test how
 * the shared catalogue refreshes. They wait by turning the main loop, because results and
 * callbacks arrive there, and each returns the exit status of the program.
 */
#include <algorithm>
#include <cstdio>

#include <QJsonArray>
#include <QJsonObject>

#include "cli/Modes.h"
#include "cli/Print.h"
#include "engine/EngineControl.h"
#include "engine/EngineExtras.h"
#include "engine/EngineSettings.h"
#include "engine/Supervisor.h"
#include "engine/TTSClient.h"
#include "engine/VoiceCatalog.h"
#include "engine/VoiceDiscovery.h"
#include "engine/VoiceMenus.h"
#include "foundation/AppPaths.h"
#include "foundation/settings/PrefsStore.h"
#include "foundation/text/Numbers.h"
#include "foundation/voices/LanguageList.h"
#include "foundation/voices/SystemVoices.h"
#include "foundation/voices/VoiceModel.h"
#include "panel/controls/PopUpButton.h"
#include "platform/tasks/MainLoop.h"
#include "platform/tasks/SerialQueue.h"
#include "selfcheck/support/Await.h"

namespace Modes {

namespace {

std::vector<LanguageCapability> discovered()
{
    // The discovery is handed to await as work, so the caller gets the finished list while the
    // main loop has kept turning.
    return await([] { return ProviderRegistry::discover(); }).languages;
}

QString count(const LanguageCapability& language, Provider provider)
{
    // Padding to two places keeps the columns of the list straight for counts up to 99.
    return QString::number(std::ranges::count(language.voices, provider, &VoiceOption::provider)).rightJustified(2);
}

QString notes(const LanguageCapability& language)
{
    // Each remark is independent of the others; a language without one gives an empty string.
    QStringList notes;
    if (language.needsExtra)
        notes += "kokoro needs " + *language.needsExtra;
    if (language.hasUpgrade)
        notes += "upgrade available";
    if (!Providers::wordTimings(language.preferred, language.code))
        notes += "timings via alignment";
    if (!language.isAvailable())
        notes += "UNSPEAKABLE";
    return notes.join(" · ");
}

QString quality(const VoiceOption& voice)
{
    static const QStringList names { "?", "default", "enhanced", "premium" };
    // The clamp keeps the index inside the four names: a quality of 7 reads "premium", one of -1
    // reads "?". Voices of other providers have no such grade and show a dash.
    return voice.provider == Provider::Apple ? names[std::clamp(voice.quality, 0, 3)] : "-";
}

QString route(const VoiceUpgrade& upgrade)
{
    // There is no default case, so a compiler can warn when a new kind is added but not handled;
    // the return at the end is for a value outside the enumeration.
    switch (upgrade.kind) {
    case VoiceUpgrade::Kind::System:
        return "system steps";
    case VoiceUpgrade::Kind::InApp:
        return "in-app (" + upgrade.extra + ")";
    case VoiceUpgrade::Kind::None:
        return "none";
    }
    return {};
}

// Flattens the sections into rows. A heading is disabled and carries no value, while a voice is
// indented and carries its id; voiceMenu tells the two apart by whether the value is valid.
std::vector<PopUpButton::Item> menuItems(const std::vector<VoiceOption>& voices)
{
    std::vector<PopUpButton::Item> items;
    for (const ProviderRegistry::VoiceSection& section : ProviderRegistry::sections(voices)) {
        if (section.heading)
            items.push_back({ .title = *section.heading, .enabled = false });
        for (const VoiceOption& voice : section.voices)
            items.push_back({ .title = "  " + voice.label(), .value = voice.id });
    }
    return items;
}

}

int voiceMenu(const Arguments& arguments)
{
    const QString code = arguments.text("--voice-menu").value_or("en-US");
    const std::vector<LanguageCapability> languages = discovered();
    const auto language = std::ranges::find(languages, code, &LanguageCapability::code);
    if (language == languages.end()) {
        std::fputs(qUtf8Printable("no such language: " + code + "\n"), stderr);
        return 1;
    }
    // The language must be known to the discovery even with "--picker", which only replaces the
    // list of voices by the one the catalogue offers. The catalogue has to be filled before it is
    // asked.
    std::vector<VoiceOption> options = language->usableVoices();
    if (arguments.has("--picker")) {
        awaitVoices();
        options = VoiceCatalog::shared().pickerOptions({ code, Provider::Kokoro, {} }, true);
    }

    PopUpButton popUp;
    popUp.setItems(menuItems(options));
    // An empty list has no front element, so nothing is selected then and the last line may read
    // "none".
    if (!options.empty())
        popUp.selectValue(options.front().id);
    print(language->name + " — " + QString::number(popUp.items().size()) + " menu items");
    for (const PopUpButton::Item& item : popUp.items()) {
        print("  " + item.title
            + (item.value.isValid() ? "   [" + item.value.toString() + "]"
                                    : QString("   (heading, enabled=%1)").arg(truth(item.enabled))));
    }
    const QVariant selected = popUp.selectedValue();
    print("\nselected id: " + (selected.isValid() ? selected.toString() : QString("none")));
    return 0;
}

int appleOnlyVoices(const Arguments&)
{
    // The result is not used here; the discovery runs first because the registry is read below.
    discovered();
    std::set<QString> covered = ProviderRegistry::supertonicLanguages();
    // Kokoro's prefixes and Apple's tags are both cut to their language part before they are
    // compared, so a language counts as covered whatever region its tag names.
    for (const QString& tag : ProviderRegistry::kokoroPrefixes())
        covered.insert(ProviderRegistry::languagePart(tag));
    for (const auto& [tag, voices] : ProviderRegistry::appleVoices()) {
        // A tag for which the registry has no best voice is left out, as is one whose language
        // another provider covers.
        if (const auto voice = ProviderRegistry::bestAppleVoice(tag);
            voice && !covered.contains(ProviderRegistry::languagePart(tag)))
            print(tag + " " + *voice);
    }
    return 0;
}

int languages(const Arguments&)
{
    const std::vector<LanguageCapability> languages = discovered();
    print(TTSClient::isUp() ? "engine running" : "engine not running — Kokoro languages omitted");
    print(QString::number(languages.size()) + " languages\n");
    for (const LanguageCapability& language : languages) {
        print("  " + language.code.leftJustified(7) + " " + language.name.leftJustified(22)
            + " kokoro:" + count(language, Provider::Kokoro) + " supertonic:" + count(language, Provider::Supertonic)
            + " apple:" + count(language, Provider::Apple)
            + "  usable:" + QString::number(language.usableVoices().size()).rightJustified(2)
            + "  prefers:" + Providers::rawValue(language.preferred) + "  " + notes(language));
    }
    return 0;
}

int upgradeRoutes(const Arguments&)
{
    std::vector<LanguageCapability> languages = discovered();
    // Sorted by code, so that the tables of two runs can be compared line by line.
    std::ranges::sort(languages, {}, &LanguageCapability::code);
    print(TTSClient::isUp() ? "engine running" : "engine not running (saved list or none)");
    print("language\tcode\tchosen voice\tprovider\tquality\told offer\tnew route");
    for (const LanguageCapability& language : languages) {
        // A language without a default voice has nothing to upgrade and gets no row.
        const std::optional<VoiceOption> voice = language.defaultVoice();
        if (!voice)
            continue;
        // The order of the fields must match the heading printed above, as only tabs separate
        // them.
        const QStringList fields { language.name, language.code, voice->name, Providers::rawValue(voice->provider),
            quality(*voice), language.offersMacOSUpgrade(*voice) ? "yes (system)" : "no",
            route(language.upgrade(*voice)) };
        print(fields.join('\t'));
    }
    return 0;
}

int installExtra(const Arguments& arguments)
{
    struct Result {
        bool arrived = false;
        std::optional<ProviderRegistry::EngineError> failure;
    };
    // Shared with the callback, because that may still come after the wait has timed out and this
    // function has returned; a captured local variable would be gone by then.
    const auto result = std::make_shared<Result>();
    // The argument can be dereferenced unchecked because the table of modes lets this flag count
    // only with a value.
    ProviderRegistry::installExtra(*arguments.value("--install-extra"), [result](const auto& failure) {
        *result = { true, failure };
    });
    // Waits up to 900 seconds. Running out of time and a reported failure both end with status 1,
    // but print different lines.
    if (!platform::turnUntil([&] { return result->arrived; }, 900)) {
        print("timed out");
        return 1;
    }
    print(result->failure ? "failed: " + result->failure->localizedDescription() : "installed");
    return result->failure ? 1 : 0;
}

// A discovery that finished while the engine was down must not leave the catalogue without the engine's voices once the
// engine runs.
int catalogRefreshTest(const Arguments&)
{
    // The test goes in four steps: a saved list without Supertonic voices is loaded while the
    // engine is down, a new discovery is held at a gate, the engine starts, and the gate opens.
    // After that the catalogue must come to the engine's Korean voices without another refresh
    // from here.
    constexpr double kPatience = 120;
    VoiceCatalog& catalog = VoiceCatalog::shared();
    // Asks the catalogue anew at each call, so it can serve as the condition of a wait. A language
    // the catalogue lacks is replaced by an empty capability and counts as 0 voices.
    const auto koreanEngineVoices = [&] {
        const std::vector<VoiceOption> voices =
            catalog.capability("ko-KR").value_or(LanguageCapability()).usableVoices();
        return std::ranges::count_if(
            voices, [](const VoiceOption& voice) { return voice.provider != Provider::Apple; });
    };
    const auto fail = [](const QString& reason) {
        print("FAIL: " + reason);
        return 1;
    };

    // With the engine up, a discovery could find its voices at once and the stale list would prove
    // nothing.
    if (TTSClient::isUp())
        return fail("precondition — the engine must be stopped first");
    const std::optional<QJsonArray> saved = LanguageList::cached();
    if (!saved)
        return fail("no saved voice list at " + LanguageList::cachePath() + " to make stale");
    // Keeps the saved entries of the other providers, so the list is still a usable one that
    // merely lacks Supertonic.
    QJsonArray stale;
    for (const QJsonValue entry : *saved) {
        if (entry["provider"].toString() != Providers::rawValue(Provider::Supertonic))
            stale.append(entry);
    }
    LanguageList::keep(stale);
    awaitVoices();
    // Both must hold: the catalogue shows the saved list rather than a fresh one, and that list
    // has no Korean engine voice. Otherwise a later success could have another cause.
    if (!catalog.listIsCached() || koreanEngineVoices() != 0) {
        return fail(QString("precondition — expected the stale saved list (cached=%1, ko engine voices=%2)")
                        .arg(truth(catalog.listIsCached()))
                        .arg(koreanEngineVoices()));
    }
    print("stale list loaded: Korean has no engine voices");

    // The count is taken and the gate set before the refresh; set later, the gate could miss the
    // discovery. The risen count then shows that the discovery has begun, and only then is the
    // engine started.
    const int before = ProviderRegistry::discoveries();
    const platform::Signal gate;
    ProviderRegistry::setTestGate(gate);
    catalog.refresh();
    platform::turnUntil([&] { return ProviderRegistry::discoveries() > before; }, kPatience);
    if (!await([] { return Supervisor::shared().prepareReading(); }))
        return fail("engine did not start");
    // Lets the main loop handle what the engine's start has queued while the discovery is still
    // held.
    platform::turnFor(0.5);
    // The gate is taken away before it is raised, so that discoveries which begin from now on do
    // not meet it. The signal is const here, so a copy is raised; this relies on copies sharing
    // one state.
    ProviderRegistry::setTestGate(std::nullopt);
    platform::Signal(gate).raise();

    platform::turnUntil([&] { return koreanEngineVoices() > 0; }, kPatience);
    print("discoveries: " + QString::number(ProviderRegistry::discoveries() - before));
    if (koreanEngineVoices() == 0)
        return fail("the stale list was kept after the engine came up");
    print(QString("PASS: Korean has %1 engine voices after the engine came up").arg(koreanEngineVoices()));
    return 0;
}

int syncSettings(const Arguments&)
{
    const Prefs prefs = PrefsStore::load();
    Supervisor::EngineSettings::push(prefs);
    print("pushed: voice=" + prefs.voice + " speed=" + decimal(prefs.speed)
        + " pronunciations=" + QString::number(prefs.pronunciations().size()));
    // Gives the push time on the main loop before the engine is asked what it now holds.
    platform::turnFor(2);
    const auto reply = await([] { return EngineControl::ask("GET", "/settings", {}, 60); });
    // Status 0 stands for no answer at all. That is not treated as a failure: the mode still ends
    // with 0.
    print(reply.status == 0 ? "engine not reachable — it will read the file when it next starts"
                            : "engine now reports: " + QString::fromUtf8(reply.body));
    return 0;
}

}
