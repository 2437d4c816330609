/*
 * Draws the Settings window and the voice-upgrade alerts into PNG files for command-line runs.
 * Language and appearance are set before a window or alert is built, and sample history, with
 * sample connections where asked for, goes in before the window is refreshed. The Settings run
 * then goes one of three ways: the stages of connecting a plug-in, a live preview, or a picture of
 * each pane. Pictures pass through a Pictures::Output, whose close() gives the mode's result.
 */
#include <cstdio>
#include <memory>

#include <QApplication>
#include <QDir>
#include <QMessageBox>

#include "cli/Modes.h"
#include "cli/pictures/ConnectionsSample.h"
#include "cli/pictures/Pictures.h"
#include "foundation/AppPaths.h"
#include "foundation/settings/PrefsStore.h"
#include "panel/window/WindowPicture.h"
#include "selfcheck/support/Await.h"
#include "selfcheck/support/SampleHistory.h"
#include "windows/languages/BetterVoices.h"
#include "windows/settings/SettingsWindow.h"

namespace {

void drawPanes(SettingsWindow& window, const Arguments& arguments, const QDir& folder, Pictures::Output& output)
{
    const bool shadow = !kIsReleaseVariant && arguments.has("shadow");
    for (const QString& pane : window.tabIDs()) {
        window.select(pane);
        if (arguments.has("history-expanded") && (pane == "Dictation" || pane == "Read Aloud"))
            window.showHistory(pane == "Dictation" ? HistoryKind::Dictations : HistoryKind::Readings);
        // Spaces in a pane's name become hyphens, so "Read Aloud" is written to Read-Aloud.png.
        output.write(WindowPicture::image(window, shadow), folder.filePath(QString(pane).replace(' ', '-') + ".png"));
        if (shadow)
            continue;
        // Prints the width the pane needs: with a window 600 wide and a fitting width of 720 it
        // says 720, and the addition below names the 600.
        std::printf(
            "%s: %d×%d", qUtf8Printable(pane), std::max(window.width(), window.fittingWidth()), window.height());
        if (window.fittingWidth() > window.width())
            std::printf(" (grows the window from %d×%d)", window.width(), window.height());
        std::puts("");
    }
}

// The three stages of connecting a plug-in.
int drawSetup(SettingsWindow& window, const QString& folder)
{
    window.open({ "Connections", "obsidian" });
    const PluginSetupPage* page = window.connections.setupPage();
    // The two messages tell a missing row from a row that has no setup page.
    if (!page) {
        std::puts(window.connections.row("obsidian") ? "no setup page" : "no Obsidian row");
        return 1;
    }
    Pictures::Output output(folder);
    const auto draw = [&](const char* file) {
        output.write(WindowPicture::image(window, true), QDir(folder).filePath(file));
    };
    draw("Setup-1-before.png");
    page->connectButton->click();
    draw("Setup-2-connecting.png");
    const ConnectCatalogEntry& entry = page->entry;
    // The grant is put straight into the store, so the connected stage can be drawn without a
    // plug-in answering. The entry must have a client id and a signer team id.
    window.connections.store().mintGrant(
        entry.clientIds.first(), *entry.signerTeamId + ":md.obsidian.helper.Renderer", entry.name);
    draw("Setup-3-connected.png");
    return output.close();
}

int preview(SettingsWindow& window)
{
    window.select("Connections");
    // Closing the window has to end the event loop, or exec() below would not return.
    window.onClosed = [] { QApplication::quit(); };
    window.orderFront(true);
    return QApplication::exec();
}

}

// Every pane of the Settings window.
int Modes::settingsPng(const Arguments& arguments)
{
    const QString folder = *arguments.value("--settings-png");
    L10n::use(Pictures::language(arguments).value_or(AppLanguage::English));
    awaitVoices();
    Appearances::useForProgram(arguments.has("dark") ? "dark" : arguments.has("light") ? "light" : "system");

    // Declared before the window, so it is destroyed after it.
    std::optional<ConnectionsSample> sample;
    SettingsWindow window;
    const bool setup = !kIsReleaseVariant && arguments.has("setup");
    if (const std::optional<QString> kind = arguments.option("connect-sample");
        kind || setup || arguments.has("preview")) {
        bool isNumber = false;
        // An absent option or a word fails to convert and counts as filled, and so does 1. Another
        // number, such as 0, gives the unfilled sample. The conversion stands on the left because
        // it sets isNumber for the right side.
        const bool filled = kind.value_or(QString()).toInt(&isNumber) == 1 || !isNumber;
        sample.emplace(window.connections, filled);
    }
    for (const HistoryKind kind : { HistoryKind::Dictations, HistoryKind::Readings })
        window.history(kind).setSample(SampleHistory::items(L10n::language()));
    window.refresh(PrefsStore::load());
    // Setup is tested first, so it wins when preview is given too.
    if (setup)
        return drawSetup(window, folder);
    if (arguments.has("preview"))
        return preview(window);

    Pictures::Output output(folder);
    drawPanes(window, arguments, folder, output);
    return output.close();
}

// The two offers of a better voice.
int Modes::upgradeAlertPng(const Arguments& arguments)
{
    const QString folder = *arguments.value("--upgrade-alert-png");
    L10n::use(Pictures::language(arguments).value_or(AppLanguage::English));
    Appearances::useForProgram("system");
    const QString code = arguments.option("code").value_or("ja-JP");
    // Without a readable number this is 0.
    const int generation = arguments.option("os").value_or(QString()).toInt();
    const std::pair<QString, VoiceUpgrade> offers[] = {
        { "upgrade-in-app", { VoiceUpgrade::Kind::InApp, "misaki[ja]" } },
        { "upgrade-macos", { VoiceUpgrade::Kind::System, {} } },
    };

    Pictures::Output output(folder);
    for (const auto& [name, upgrade] : offers) {
        const Alert alert = *BetterVoices::upgradeAlert(upgrade, code, generation);
        const std::unique_ptr<QMessageBox> box(alert.make());
        // Lets show() lay the box out without it appearing on the screen.
        box->setAttribute(Qt::WA_DontShowOnScreen);
        box->setAutoFillBackground(true);
        box->show();     // only now does it find its size
        output.write(WindowPicture::image(*box), QDir(folder).filePath(name + ".png"));
        std::printf(
            "%s: %s\n%s\n\n", qUtf8Printable(name), qUtf8Printable(alert.message), qUtf8Printable(alert.information));
    }
    return output.close();
}
