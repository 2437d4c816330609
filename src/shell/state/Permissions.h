#pragma once

#include "shell/state/LiveState.h"
#include "shell/status/AccessibilityAlert.h"

// Keeps in the program's state whether it may see the keyboard. That depends on the session: it can end with the
// connection to the display, but nobody can grant it while the program runs.
class Permissions {
public:
    explicit Permissions(LiveState& state);

private:
    void publish();

    LiveState& m_state;
    AccessibilityAlert m_alert;
};
