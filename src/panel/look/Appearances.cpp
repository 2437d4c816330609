/*
 * Keeps the choice of light or dark in the palette itself: one made by `palette` is set on the
 * application or on a window, and `of` reads the choice back from how light its window colour is.
 * Widgets inherit the palette, so `resolved` finds the right colour for a view without asking for
 * the setting.
 */
#include "panel/look/Appearances.h"

#include <QApplication>
#include <QWidget>

#include "panel/look/Paper.h"
#include "platform/desktop/Desktop.h"
#include "platform/tasks/Notifications.h"

namespace {

Appearance wished(const QString& setting, Appearance otherwise)
{
    if (setting == QLatin1String("light"))
        return Appearance::Light;
    return setting == QLatin1String("dark") ? Appearance::Dark : otherwise;
}

void followDesktop(const QString& setting)
{
    const Appearance desktop = platform::desktop::prefersDark() ? Appearance::Dark : Appearance::Light;
    QApplication::setPalette(Appearances::palette(wished(setting, desktop)));
}

}

Appearance Appearances::of(const QWidget* view)
{
    return view ? of(view->palette()) : program();
}

Appearance Appearances::of(const QPalette& palette)
{
    // Relies on `palette` giving a window colour under half lightness for dark and not under it
    // for light.
    return palette.color(QPalette::Window).lightnessF() < 0.5 ? Appearance::Dark : Appearance::Light;
}

Appearance Appearances::program()
{
    return of(QApplication::palette());
}

void Appearances::useForProgram(const QString& setting)
{
    // Static, so that it lives on after the call. A later call replaces it, and the new setting
    // goes with it.
    static platform::Observation wishes;
    wishes = platform::observe(platform::desktop::kWishesChanged, [setting] { followDesktop(setting); });
    // The first time is now; the observer runs only at a change.
    followDesktop(setting);
}

void Appearances::use(QWidget& window, const QString& setting)
{
    const bool own = setting == QLatin1String("light") || setting == QLatin1String("dark");
    // An empty palette drops what was set here before, and the window inherits the program's
    // again. `Light` as the fallback never comes into play, since `own` is true there.
    window.setPalette(own ? palette(wished(setting, Appearance::Light)) : QPalette());
}

QPalette Appearances::palette(Appearance appearance)
{
    struct Role {
        QPalette::ColorRole role;
        Color color;
        Color disabled;
    };
    constexpr Color kFaint = Color::pair(Color::white(0, 0.28), Color::white(1, 0.28));
    constexpr Color kField = Color::pair(Color::white(1), Color::white(1, 0.06));
    constexpr Color kMenu = Color::pair(Paper::rgb(0xFCFCFA), Paper::rgb(0x242724));
    const Role roles[] = {
        { QPalette::Window, SystemColor::kWindowBackground, SystemColor::kWindowBackground },
        { QPalette::WindowText, SystemColor::kLabel, kFaint },
        { QPalette::Base, kField, kField },
        { QPalette::AlternateBase, kField, kField },
        { QPalette::Text, SystemColor::kLabel, kFaint },
        { QPalette::PlaceholderText, SystemColor::kSecondaryLabel, kFaint },
        { QPalette::Button, SystemColor::kWindowBackground, SystemColor::kWindowBackground },
        { QPalette::ButtonText, SystemColor::kLabel, kFaint },
        { QPalette::Highlight, Paper::acid, Paper::acid },
        { QPalette::HighlightedText, Paper::ink, Paper::ink },
        { QPalette::ToolTipBase, kMenu, kMenu },
        { QPalette::ToolTipText, SystemColor::kLabel, SystemColor::kLabel },
        { QPalette::Link, SystemColor::kAccent, SystemColor::kAccent },
    };

    QPalette palette;
    for (const auto& [role, color, disabled] : roles) {
        // This sets the role for all groups, so the disabled colour has to come second.
        palette.setColor(role, color.resolved(appearance));
        palette.setColor(QPalette::Disabled, role, disabled.resolved(appearance));
    }
    return palette;
}

QColor resolved(const Color& color, const QWidget* view)
{
    return color.resolved(Appearances::of(view));
}
