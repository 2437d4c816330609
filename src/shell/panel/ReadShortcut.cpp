/*
 * Holds the hotkey that starts a reading and keeps it, the setting and the program's state in
 * agreement. After start(), a change of the accessibility problem or the keyboard layout installs
 * it anew, a changed setting is tried out, and a shortcut recorder with the keyboard makes it
 * rest. Every attempt to take the hotkey ends in report(), which tells the state whether it works
 * and why not.
 */
#include "shell/panel/ReadShortcut.h"

#include <algorithm>

#include "foundation/Log.h"
#include "foundation/Selection.h"
#include "foundation/Tell.h"
#include "panel/controls/ShortcutRecorder.h"

namespace {

// Gives the first candidate that the system does not claim, or nothing if it claims all three.
std::optional<KeyCombo> firstFree()
{
    const KeyCombo candidates[] = {
        KeyCombo::defaultRead(),
        { platform::kRKey, KeyCombo::Control | KeyCombo::Option, "⌃⌥R" },
        { platform::kSKey, KeyCombo::Option | KeyCombo::Shift, "⌥⇧S" },
    };
    const auto free = std::ranges::find_if_not(candidates, SystemShortcuts::claims);
    return free == std::end(candidates) ? std::nullopt : std::optional(*free);
}

}

ReadShortcut::ReadShortcut(LiveSettings& settings, LiveState& state)
    : m_settings(settings)
    , m_state(state)
{
    m_hotkey.onFire = [this] { tell(onPress); };
}

void ReadShortcut::start()
{
    Selection::follow();
    m_observations = {
        m_state.follow([this] { install(); }, &ProgramState::accessibilityProblem),
        platform::observe(platform::kKeyboardLayoutChanged, [this] { install(); }),
        m_settings.observe([this] { settingChanged(); }, &Prefs::readShortcut),
        platform::observe(ShortcutRecorder::kKeyboardChanged, [this] { rest(ShortcutRecorder::hasKeyboard()); }),
    };
}

void ReadShortcut::rest(bool resting)
{
    m_isResting = resting;
    // If the hotkey can be had again, the earlier note still holds; if not, a new note names the
    // combination.
    if (!resting)
        return report(m_hotkey.install() ? m_state->shortcutNote : ShortcutNote { m_hotkey.combo() });
    m_hotkey.uninstall();
    // shortcutWorks is left as it was, since resting is not a failure.
    if (m_state->shortcutWorks)
        m_state.set(&ProgramState::shortcutNote, std::nullopt);     // the note was about an earlier shortcut
}

void ReadShortcut::install()
{
    m_hotkey.uninstall();
    if (m_state->accessibilityProblem)
        return report({});

    const KeyCombo wanted = m_settings->readShortcut;
    // A replacement is looked for only during onboarding or while the default is set. A shortcut
    // the user chose later is tried as it is, even if the system claims it.
    const bool isOursToChoose = !m_settings->onboardingDone || wanted == KeyCombo::defaultRead();
    const std::optional<KeyCombo> other =
        isOursToChoose && SystemShortcuts::claims(wanted) ? firstFree() : std::nullopt;
    m_hotkey.setCombo(other.value_or(wanted));
    const bool works = m_hotkey.install();
    if (!works)
        return report(ShortcutNote { wanted });
    if (!other)
        return report({});
    // Saved only after the replacement works. settingChanged() then finds that the hotkey has this
    // combination already and stops.
    m_settings.set(&Prefs::readShortcut, *other);
    report(ShortcutNote { wanted, other });
}

void ReadShortcut::settingChanged()
{
    const KeyCombo wanted = m_settings->readShortcut;
    if (wanted == m_hotkey.combo())
        return;
    if (m_isResting)
        m_hotkey.install();     // while it rests, too, the new shortcut is tried: that alone shows whether it is free
    const bool isTaken = m_hotkey.setCombo(wanted) && m_hotkey.install();
    report(isTaken ? std::nullopt : std::optional(ShortcutNote { wanted }));
    // Writes back what the hotkey now holds, so the setting does not name a combination that was
    // refused by setCombo(). The change this causes ends at the comparison above.
    m_settings.set(&Prefs::readShortcut, m_hotkey.combo());
}

void ReadShortcut::report(const std::optional<ShortcutNote>& note)
{
    m_state.change([&](ProgramState& state) {
        state.shortcutWorks = m_hotkey.isActive();
        state.shortcutNote = state.accessibilityProblem ? std::nullopt : note;     // no shortcut works then
    });
    Log::write(
        (m_hotkey.isActive() ? "hotkey: reading with " : "hotkey: cannot take ") + m_hotkey.combo().displayLabel());
    // Released only after the state and the log have taken isActive(), so that they tell whether
    // the shortcut can be had, not that it rests.
    if (m_isResting)
        m_hotkey.uninstall();
}
