#pragma once

// The normal start: runs the program until the user quits it, or hands over to the one that runs already.
// Returns the exit status.
int runApplication(int argc, char** argv);
