/*
 * Keeps one copy of the settings and sends changes along a single route: edit() alters a copy,
 * show() stores it and runs the followers in the order they were added, and onChange hears of it
 * last. Calling show() directly skips onChange, so settings that come from outside are displayed
 * without being reported as the user's.
 */
#include "windows/settings/PrefsForm.h"

#include "foundation/Tell.h"
#include "panel/look/Fonts.h"

void PrefsForm::show(const Prefs& prefs)
{
    // Stored before the followers run, because controls they move compare their new value with
    // m_prefs.
    m_prefs = prefs;
    for (const auto& follower : m_followers)
        follower(m_prefs);
}

void PrefsForm::edit(const std::function<void(Prefs&)>& change)
{
    Prefs edited = m_prefs;
    change(edited);
    show(edited);
    tell(onChange, edited);
}

void PrefsForm::follow(std::function<void(const Prefs&)> follower)
{
    // emplace_back() returns the stored follower, which is called straight away so that a new
    // control starts with the current value.
    m_followers.emplace_back(std::move(follower))(m_prefs);
}

SettingsSwitch* PrefsForm::toggle(const QString& title, bool Prefs::*field, const QString& toolTip)
{
    auto* control = new SettingsSwitch(title);
    control->setToolTip(toolTip);
    // A screen reader toggles without a click.
    QObject::connect(control, &QCheckBox::toggled, control, [=, this](bool on) {
        // The follower's setChecked() also emits toggled. By then the field holds the same value,
        // so only a change by the user is written.
        if (on != m_prefs.*field)
            set(field, on);
    });
    follow([=](const Prefs& prefs) { control->setChecked(prefs.*field); });
    return control;
}

ShortcutRecorder* PrefsForm::recorder(ShortcutRecorder::Mode mode, KeyCombo Prefs::*field)
{
    auto* control = new ShortcutRecorder(mode);
    control->onCapture = [=, this](const KeyCombo& combo) { set(field, combo); };
    follow([=](const Prefs& prefs) { control->set(prefs.*field); });
    return control;
}

PopUpButton* PrefsForm::popUp(const QStringList& titles)
{
    std::vector<PopUpButton::Item> items;
    for (const QString& title : titles)
        items.push_back({ title });
    auto* button = new PopUpButton;
    button->setFont(Fonts::system(12));
    button->setItems(std::move(items));
    return button;
}
