#pragma once

#include <functional>

#include "foundation/keys/Hotkey.h"
#include "shell/state/LiveSettings.h"
#include "shell/state/LiveState.h"

// Keeps the read shortcut of the settings working, or says in the program's state why it does not. One that cannot be had
// in place of a working one is taken back.
class ReadShortcut {
public:
    ReadShortcut(LiveSettings& settings, LiveState& state);

    std::function<void()> onPress;

    void start();

private:
    // While it rests its keys reach the window in front, such as one that records a shortcut.
    void rest(bool resting);
    void install();
    void settingChanged();
    void report(const std::optional<ShortcutNote>& note);

    LiveSettings& m_settings;
    LiveState& m_state;
    Hotkey m_hotkey;
    bool m_isResting = false;
    platform::Observations m_observations;
};
