#pragma once

#include <functional>

#include "engine/Supervisor.h"
#include "foundation/Prefs.h"

// The speech engine keeps its own copy of voice, speed and pronunciations. Both operations return at once; failures are
// only logged. Main thread.
class Supervisor::EngineSettings {
public:
    static void push(const Prefs& prefs);

    // Adopts a voice or a speed that was changed at the engine. `live` is asked for the settings when the engine's
    // answer is there; `adopted` gets them with the change, and only when there is one.
    static void pull(std::function<Prefs()> live, std::function<void(const Prefs&)> adopted);
};
