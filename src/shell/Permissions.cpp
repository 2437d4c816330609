/*
 * Copies the trust problem into the program's state, at the start and whenever the alert reports a
 * change. While trust is missing a timer makes the alert look again every 1.5 seconds; once it is
 * there, timer and helper window go.
 */
#include "shell/Permissions.h"

#include "platform/keys/Trust.h"
#include "windows/welcome/AccessibilityHelper.h"

Permissions::Permissions(LiveState& state)
    : m_state(state)
    , m_alert(platform::isTrusted, nullptr, [this] { accessibilityChanged(); })
{
    accessibilityChanged();
}

void Permissions::accessibilityChanged()
{
    constexpr double kLookAgain = 1.5;
    m_state.set(&ProgramState::accessibilityProblem, platform::trustProblem());
    if (!m_alert.missing()) {
        m_trustTimer.reset();
        AccessibilityHelper::shared().close();
    } else if (!m_trustTimer) {
        m_trustTimer = std::make_unique<platform::RepeatingTimer>(kLookAgain, [this] { m_alert.refresh(); });
    }
}

// Nobody can grant it here: the user is told what it takes.
void Permissions::grantAccessibility()
{
    AccessibilityHelper::shared().show();
}
