#pragma once

// How the scripts that download and install end, as engine/failures.sh has it.
namespace SetupStatus {

enum : int { Done = 0, Failed = 1, NoNetwork = 3, NoSpace = 4, NoTool = 5 };

}
