#pragma once

#include <memory>

#include "shell/LiveState.h"
#include "shell/status/AccessibilityAlert.h"

// Keeps in the program's state whether it may see the keyboard, and answers the user who wants to allow it.
class Permissions {
public:
    explicit Permissions(LiveState& state);

    void grantAccessibility();

private:
    void accessibilityChanged();

    LiveState& m_state;
    AccessibilityAlert m_alert;
    std::unique_ptr<platform::RepeatingTimer> m_trustTimer;     // while trust is missing
};
