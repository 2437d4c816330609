#pragma once

#include "connect/server/ConnectStore.h"
#include "selfcheck/connect_ui/HotkeyRig.h"

class ConnectionsPane;

// Gives a Connections pane a world of its own, in which nothing is opened and the user's grants are not touched. Either
// the catalogue's applications are installed and a few are connected, or nothing is and Connect is off.
class ConnectionsSample {
public:
    ConnectionsSample(ConnectionsPane& pane, bool filled);

private:
    void fill();

    ConnectStore m_store;
    ConnectTestsC::Clock m_clock;
    HotkeyRouter m_router { m_clock };
};
