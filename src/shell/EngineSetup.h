#pragma once

class LiveSettings;

// What a start does for the speech engine.
namespace EngineSetup {

bool isComplete();

// Installs it in the background when that has not been done, or not to its end.
void installIfNeeded();

// Ends an engine that another version of the program has left running: the next reading starts this version's.
void endOutdatedEngine(LiveSettings& settings);

}
