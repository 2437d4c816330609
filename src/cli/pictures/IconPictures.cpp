/*
 * Draws the status item in six states on a light and a dark ground, which makes twelve enlarged
 * pictures, and then prints the update menu title in each language. The pictures and the titles
 * are independent; the exit status depends on the pictures alone.
 */
#include <cstdio>

#include <QDir>
#include <QPainter>

#include "cli/Modes.h"
#include "cli/pictures/Pictures.h"
#include "panel/look/MenuBarIcon.h"
#include "windows/updates/UpdateIndicator.h"

namespace {

struct Ground {
    const char* name;
    QColor color;
    // The colour handed to the icon to draw with, chosen to stand out from the ground.
    QColor ink;
    Appearance appearance;
};

// Size and margin are in unscaled units until they are multiplied by the scale. An icon of 18×18
// gets 4 on each side, so the picture measures (18 + 8) × 4 = 104 pixels each way, with the icon
// drawn from pixel 16.
QImage onGround(const MenuBarIcon& icon, const Ground& ground)
{
    constexpr int kScale = 4;
    constexpr int kMargin = 4;
    const QSizeF size = icon.size() + QSizeF(2 * kMargin, 2 * kMargin);
    QImage picture((size * kScale).toSize(), QImage::Format_ARGB32_Premultiplied);
    picture.fill(ground.color);
    // The painter is a temporary that ends with this statement, so painting is finished before the
    // picture is returned.
    QPainter(&picture).drawImage(kMargin * kScale, kMargin * kScale, icon.image(kScale, ground.ink, ground.appearance));
    return picture;
}

}

// The status item in each of its states.
int Modes::menubarPng(const Arguments& arguments)
{
    const std::pair<const char*, MenuBarIcon> icons[] = {
        { "plain", MenuBarIcon() },
        { "badge", MenuBarIcon(18, MenuBarState::Idle, true) },
        { "clipboard", MenuBarIcon(18, MenuBarState::Idle, false, true) },
        { "clipboard-and-badge", MenuBarIcon(18, MenuBarState::Idle, true, true) },
        { "listening", MenuBarIcon(18, MenuBarState::Listening) },
        { "processing", MenuBarIcon(18, MenuBarState::Processing) },
    };
    const Ground grounds[] = {
        { "light", QColor::fromRgbF(0.93F, 0.93F, 0.93F), Qt::black, Appearance::Light },
        { "dark", QColor::fromRgbF(0.16F, 0.16F, 0.16F), Qt::white, Appearance::Dark },
    };
    const QString folder = *arguments.value("--menubar-png");
    Pictures::Output output(folder);
    for (const auto& [name, icon] : icons)
        for (const Ground& ground : grounds)
            output.write(
                onGround(icon, ground), QDir(folder).filePath(QString("menubar-%1-%2.png").arg(name, ground.name)));

    UpdateIndicator update;
    update.apply(UpdateIndicator::WillShow { .version = "9.9.9" });
    // The title is asked for anew after each switch of language, so one indicator serves them all.
    // A dash is printed where there is no title.
    for (const AppLanguage language : AppLanguages::kAll) {
        L10n::use(language);
        std::printf("%s: %s\n", qUtf8Printable(AppLanguages::rawValue(language)),
            qUtf8Printable(update.menuTitle().value_or("—")));
    }
    return output.close();
}
