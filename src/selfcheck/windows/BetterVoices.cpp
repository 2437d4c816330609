/*
 * Plays one upgrade of a voice through the real Settings window, with the fake engine giving the
 * answers. Two flags hold the engine's state: `hasRoom` decides whether an installation succeeds,
 * and `isInstalled` decides what the list of voices says afterwards. The first try fails and must
 * leave the preferences alone; the second must change the row's voice.
 */
#include <QMessageBox>

#include "selfcheck/support/Await.h"
#include "selfcheck/support/FakeEngine.h"
#include "selfcheck/support/OpenSettings.h"
#include "selfcheck/support/UnitTests.h"
#include "windows/languages/BetterVoices.h"

using UnitTests::check;

// "Improve…" in a row, from its question to the new voice: refused by the engine first, then installed.
void SettingsChecks::betterVoicesArrive(FakeEngine& engine)
{
    constexpr double kPatience = 30;
    bool hasRoom = false, isInstalled = false;
    engine.answer = [&](const QString& request) -> FakeEngine::Reply {
        if (request.startsWith("POST")) {
            isInstalled = hasRoom;
            return { hasRoom ? 200 : 409, R"({"message": "No room."})" };
        }
        // The language asks for its extra until a POST has succeeded.
        const QByteArray extra = isInstalled ? "" : R"("needs_extra": "misaki[ja]",)";
        return { 200, R"({"languages": [{"code": "ja-JP", )" + extra + R"("voices": [{"id": "jf_alpha"}]}]})" };
    };
    // The catalogue has to hold the fake engine's list before the window is built from it.
    awaitVoices();

    Prefs prefs;
    prefs.languages = { { "ja-JP", Provider::Supertonic, "st_ja_F1" } };
    OpenSettings settings("Languages", prefs);
    // Without the button this does nothing, and the check that follows fails once its wait is
    // over. The question is looked for right after the click and accepted with its default button.
    const auto improve = [&] {
        QPushButton* button = settings.find<QPushButton>(L("Improve…"));
        if (!button)
            return;
        button->click();
        if (auto* question = settings.find<QMessageBox>())
            question->defaultButton()->click();
    };
    const auto says = [&](const QString& note) {
        return platform::turnUntil([&] { return settings.find<QLabel>(note) != nullptr; }, kPatience);
    };

    improve();
    check("better voices that cannot be installed say why",
        says(L("Could not install: %@", QString("No room."))) && !settings.saved);
    hasRoom = true;
    improve();
    check("a second try installs them", says(BetterVoices::installedNote("ja-JP")));
    // The note can appear before the changed preferences are reported, so they get a wait of their
    // own.
    platform::turnUntil([&] { return settings.saved.has_value(); }, kPatience);
    check("the row then takes the better voice, and offers nothing more",
        settings.saved && settings.saved->voice == "jf_alpha" && !settings.find<QPushButton>(L("Improve…")));
    // The earlier answer refers to local variables of this function and must not outlive it.
    engine.answer = [](const QString&) { return FakeEngine::Reply { 404, {} }; };
}
