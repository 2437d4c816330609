#pragma once

#include "shell/state/LiveSettings.h"

// Keeps voice, speed and pronunciations the same in the settings and in the speech engine.
class EngineSync {
public:
    explicit EngineSync(LiveSettings& settings);

    void start();

    // Takes over what was changed at the engine. For when the user is about to see voice or speed.
    void pull();

private:
    LiveSettings& m_settings;
    bool m_isAdopting = false;
    platform::Observation m_changes;
};
