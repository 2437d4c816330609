#pragma once

#include "shell/state/LiveSettings.h"

// Lets the interface speak the first of the user's languages. Windows hear of a change through `L10n::kLanguageChanged`.
class InterfaceLanguage {
public:
    // Uses the language of the settings at once.
    explicit InterfaceLanguage(const LiveSettings& settings);

    // A change of the settings counts on the next turn, because the control that made it is about to be replaced.
    // This makes it count now.
    void catchUp();

private:
    const LiveSettings& m_settings;
    platform::Observation m_changes;
};
