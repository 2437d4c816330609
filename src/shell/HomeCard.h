#pragma once

#include "engine/EngineState.h"
#include "foundation/Prefs.h"
#include "panel/home/HomeState.h"

// What the Home card tells, from the state of the whole program.
namespace HomeCard {

struct Facts {
    EngineState reading;
    EngineState dictation;
    std::optional<InstallProgress> installProgress;
    std::optional<QString> statusLine;
    std::optional<QString> accessibilityProblem;     // why the program cannot see the keyboard
    bool needsMicrophone = false;
    bool dictationWarm = false;
    bool dictationExists = false;
    std::optional<QString> shortcutNote;     // why the read shortcut is not what the user set
    bool shortcutWorks = true;
};

HomeState state(const Facts& facts, const Prefs& prefs);

}
