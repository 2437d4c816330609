/*
 * Copies the platform's trust problem into the program's state, at construction and whenever the
 * alert reports a change.
 */
#include "shell/state/Permissions.h"

#include "platform/keys/Trust.h"

Permissions::Permissions(LiveState& state)
    : m_state(state)
    , m_alert(platform::isTrusted, nullptr, [this] { publish(); })
{
    publish();
}

void Permissions::publish()
{
    m_state.set(&ProgramState::accessibilityProblem, platform::trustProblem());
}
