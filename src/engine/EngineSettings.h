#pragma once

#include <functional>

#include "engine/Supervisor.h"
#include "foundation/settings/Prefs.h"

// The speech engine keeps its own copy of voice, speed and pronunciations. Failures are only logged. `push` and `pull`
// return at once and are for the main thread.
class Supervisor::EngineSettings {
public:
    static void push(const Prefs& prefs);

    // Gives the saved settings to an engine that has not had them from this program, and waits for that. Never on the
    // main thread.
    static void introduce();

    // Adopts a voice or a speed that was changed at the engine. `live` is asked for the settings when the engine's
    // answer is there; `adopted` gets them with the change, and only when there is one.
    static void pull(std::function<Prefs()> live, std::function<void(const Prefs&)> adopted);
};
