#pragma once

#include "engine/EngineState.h"
#include "foundation/settings/Prefs.h"
#include "panel/home/HomeState.h"
#include "shell/state/LiveState.h"

// What the Home card tells, from the state of the whole program.
namespace HomeCard {

struct Facts {
    EngineState reading;
    EngineState dictation;
    std::optional<InstallProgress> installProgress;
    std::optional<QString> statusLine;
    DownloadState voices {};
    bool dictationWarm = false;
    bool canChooseMicrophone = false;
    bool cannotSave = false;
    ProgramState program;
};

HomeState state(const Facts& facts, const Prefs& prefs);

}
