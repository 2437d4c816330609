#pragma once

#include "platform/desktop/Accessibility.h"
#include "platform/desktop/FrontWindow.h"

namespace platform {

// Whether the keyboard is in a terminal: there Ctrl+C ends the running program, and Ctrl+Shift+V pastes.
bool isTerminal(const FrontWindow& window, const std::optional<accessibility::FocusedElement>& element);

// Whether it is a terminal that has no key for the clipboard: there Shift+Insert pastes the text selected last.
bool pastesOnlySelection(const FrontWindow& window);

// Whether programs run on terminals inside this process, as in an editor with a terminal pane.
bool holdsTerminals(pid_t process);

}
