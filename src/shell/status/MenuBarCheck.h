#pragma once

#include "platform/tasks/Lifetime.h"
#include "shell/state/LiveState.h"
#include "shell/status/MenuBarOverflow.h"

class StatusItem;

// Tells the user, once for each version, that the desktop does not show the status item. It looks after the start, and
// when the Welcome window has gone.
class MenuBarCheck {
public:
    MenuBarCheck(const StatusItem& item, const LiveState& state);

private:
    void begin();
    void look();

    const StatusItem& m_item;
    const LiveState& m_state;
    MenuBarOverflow m_overflow;
    platform::Lifetime m_looks;     // ends the looks that are still to come
    platform::Observation m_welcome;
};
