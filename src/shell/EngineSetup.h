#pragma once

// What a start does for the speech engine.
namespace EngineSetup {

// Installs it in the background when that has not been done, or not to its end.
void installIfNeeded();

}
