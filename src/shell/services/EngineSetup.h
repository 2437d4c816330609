#pragma once

class LiveSettings;

// What a start does for the speech engine.
namespace EngineSetup {

// In the background: installs it when that has not been done, or not to its end, and has it list its voices as long as
// the declared languages wait for them.
void installIfNeeded(const LiveSettings& settings);

// Ends an engine that another version of the program has left running: the next reading starts this version's.
void endOutdatedEngine(LiveSettings& settings);

}
