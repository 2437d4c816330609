/*
 * Renders the Connect pill and the consent panel to PNG files from fixed sample data. Each mode
 * hands over a list of names with drawing functions, and one shared loop calls each function once
 * per appearance. Nothing is drawn while the list is built, so the language chosen at the start of
 * that loop's function applies to all the pictures.
 */
#include <cstdio>

#include <QDir>

#include "cli/Modes.h"
#include "cli/pictures/Pictures.h"
#include "connect_ui/consent/ConsentPanel.h"
#include "connect_ui/pill/ConnectPillPanel.h"
#include "panel/window/WindowPicture.h"
#include "platform/system/Programs.h"

namespace {

using Draw = std::function<QImage(const QString& appearance)>;

// Gives nothing when no program with this id is found, so the pictures can differ from one machine
// to another.
std::optional<QString> sampleProgram()
{
    const std::optional<platform::Program> notes = platform::programs::withId("md.obsidian");
    return notes ? std::optional(notes->file) : std::nullopt;
}

// Each sample in the light and in the dark appearance.
int write(const Arguments& arguments, const QString& flag, const std::vector<std::pair<QString, Draw>>& samples)
{
    // Without a language argument the language in force is left as it is.
    if (const std::optional<AppLanguage> language = Pictures::language(arguments))
        L10n::use(*language);
    // The flag must have a value on the command line by the time this runs, as the optional is
    // read without a check.
    const QString folder = *arguments.value(flag);
    QDir().mkpath(folder);
    Pictures::Output output(folder);
    for (const QString appearance : { "light", "dark" }) {
        for (const auto& [name, draw] : samples) {
            // For example, "pill-paused" in the dark appearance becomes "pill-paused-dark.png".
            const QString path = QDir(folder).filePath(name + '-' + appearance + ".png");
            output.write(draw(appearance), path);
            std::puts(qUtf8Printable(path));
        }
    }
    return output.close();
}

Draw pill(SessionPhase phase, double progress, double rate, const QString& voice)
{
    const ConnectPillModel model { phase, rate, 1, 3, progress, "Obsidian", sampleProgram(), std::nullopt, voice };
    // The model is captured by value because the function runs after pill() has returned.
    return [model](const QString& appearance) { return ConnectPillPanel::snapshot(model, appearance == "dark"); };
}

Draw card(const ConsentRequest& request)
{
    // The request is copied too, as it refers to a temporary of the caller. Each call builds a new
    // panel, so no state passes from the light picture to the dark one.
    return [request](const QString& appearance) {
        ConsentPanel panel({ request, QDateTime::currentDateTimeUtc() }, {});
        panel.setAppearance(appearance);
        return WindowPicture::image(panel, true);
    };
}

}

int Modes::connectPillPng(const Arguments& arguments)
{
    return write(arguments, "--connect-pill-png",
        { { "pill-loading", pill(SessionPhase::Loading, 0, 1, "af_heart") },
            { "pill-playing", pill(SessionPhase::Playing, 0.38, 1, "af_heart") },
            { "pill-paused", pill(SessionPhase::Paused, 0.62, 1.25, "st_ko_F1") },
            { "pill-longvoice", pill(SessionPhase::Playing, 0.38, 1, "af_wilhelminarosea") } });
}

int Modes::connectConsentPng(const Arguments& arguments)
{
    const ConnectIdentity verified { "6JSW4SJWN9:md.obsidian", true, sampleProgram(), "Dynalist Inc." };
    return write(arguments, "--connect-consent-png",
        { { "consent-verified", card({ "v", "Obsidian", "md.obsidian", verified }) },
            { "consent-unverified", card({ "u", "my-script", "dev.my-script", { "unverified:dev.my-script" } }) } });
}
