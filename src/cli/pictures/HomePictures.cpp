/*
 * Draws the home panel and the open voice list to PNG files, with voices and speed from the saved
 * settings and histories from samples. The language is set first, because the sample state looks
 * up its texts as it is built. The voices are awaited before anything is drawn.
 */
#include <cstdio>

#include <QDir>

#include "cli/Modes.h"
#include "cli/pictures/Pictures.h"
#include "foundation/settings/PrefsStore.h"
#include "panel/home/HomeView.h"
#include "panel/voices/VoicePickerButton.h"
#include "panel/window/OverlayPanel.h"
#include "panel/window/WindowPicture.h"
#include "selfcheck/support/Await.h"
#include "selfcheck/support/SampleHistory.h"
#include "windows/updates/UpdateIndicator.h"

namespace {

// The check matters because front() on an empty list is undefined; an empty name stands for having
// no voice.
QString firstVoice(const Prefs& prefs)
{
    return prefs.languages.empty() ? QString() : prefs.languages.front().voice;
}

HomeState sampleState(const Arguments& arguments, AppLanguage language)
{
    UpdateIndicator update;
    // The version goes through the indicator, so the title in the picture gets the indicator's own
    // wording.
    if (const auto version = arguments.option("update"))
        update.apply(UpdateIndicator::WillShow { .version = *version });

    HomeState state;
    state.statusDetail = L("Both engines warm");
    state.needsAccessibility = arguments.has("noax");
    state.updateTitle = update.homeTitle();
    if (!arguments.has("empty-history"))
        state.recents = state.dictations = SampleHistory::items(language);
    return state;
}

QStringList looks(const Arguments& arguments)
{
    // "light" is tested first and so wins if both words are given; with neither, both looks are
    // drawn.
    if (arguments.has("light"))
        return { "light" };
    return arguments.has("dark") ? QStringList { "dark" } : QStringList { "light", "dark" };
}

}

// Home in each look, with a few texts in its histories.
int Modes::homePng(const Arguments& arguments)
{
    const QString folder = *arguments.value("--home-png");
    const AppLanguage language = Pictures::language(arguments).value_or(AppLanguage::English);
    L10n::use(language);
    awaitVoices();
    const HomeState state = sampleState(arguments, language);
    const Prefs prefs = PrefsStore::load();

    Pictures::Output output(folder);
    for (const QString& look : looks(arguments)) {
        // Set before the panel is made, so that its widgets are already built under this look. A
        // new panel for each look carries nothing over from the last one.
        Appearances::useForProgram(look);
        OverlayPanel panel;
        panel.setMode(OverlayPanel::Mode::Home, false);
        HomeView& home = panel.homeContent();
        home.setVoices(firstVoice(prefs));
        home.apply(state);
        home.select(prefs.speed);
        // Comes after the voice, the state and the speed are in place, since the fit depends on
        // the content.
        panel.sizeHomeToFit();

        // The name holds the language, the look, and "update" or "none", so runs that differ in
        // these can share a folder.
        const QString name = QString("home-%1-%2-%3.png")
                                 .arg(AppLanguages::rawValue(language), look, state.updateTitle ? "update" : "none");
        const QString path = QDir(folder).filePath(name);
        output.write(WindowPicture::image(panel, arguments.has("shadow")), path);
        const QSize size = panel.frame().size().toSize();
        std::printf("%s %d×%dpt\n", qUtf8Printable(path), size.width(), size.height());
    }
    return output.close();
}

// The open voice list.
int Modes::voicePickerPng(const Arguments& arguments)
{
    const QString file = *arguments.value("--voice-picker-png");
    L10n::use(Pictures::language(arguments).value_or(AppLanguage::English));
    awaitVoices();
    const Prefs prefs = PrefsStore::load();
    VoicePickerButton::Codes declared;
    VoicePickerButton::Codes current;
    // The two lists run in parallel: the voice at a position in the second belongs to the language
    // at that position in the first.
    for (const LanguagePref& language : prefs.languages) {
        declared.push_back(language.code);
        current.push_back(language.voice);
    }
    Pictures::Output output(file);
    // snapshot() is given the path and does the writing, so the output object only takes note of a
    // failure and prints the closing line.
    if (!VoicePickerButton::snapshot(file, declared, current, firstVoice(prefs)))
        output.failed();
    return output.close();
}
