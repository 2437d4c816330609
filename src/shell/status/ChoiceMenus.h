#pragma once

#include "shell/state/LiveSettings.h"
#include "shell/status/StatusMenu.h"

// The status menu's submenus that change a setting.
namespace ChoiceMenus {

// The voices of the language that the text is in; of the first language without a text.
MenuItem voice(LiveSettings& settings, const QString& text);
MenuItem speed(LiveSettings& settings);

}
