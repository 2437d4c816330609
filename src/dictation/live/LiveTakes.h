#pragma once

#include <vector>

#include "dictation/live/LiveSession.h"
#include "platform/desktop/FrontWindow.h"
#include "platform/tasks/Lifetime.h"
#include "platform/tasks/Notifications.h"

// The takes that have live text in a field: the one that is recorded, and those that wait for their correction. As soon
// as the user does anything else none of them presses another key. Main thread only.
class LiveTakes {
public:
    using Session = std::shared_ptr<LiveSession>;

    // The session may be none. One that follows an unsettled take types nothing until `allLanded`.
    void begin(Session session, bool followsUnsettled);
    LiveSession* recording() const { return m_recording.get(); }

    Session release();
    void cancel();
    void ended(const Session& session);
    void allLanded();

    void userTyped(int64_t keyCode);
    void userEscaped();     // which cancels the take that is recorded
    void userClicked();

    static bool activationFreezes(const std::optional<platform::FrontWindow>& window);

private:
    void freezeReleased(const QString& reason);

    Session m_recording;
    std::vector<Session> m_released;
    platform::Observation m_activations;     // while there are released ones
    platform::Lifetime m_gate;
};
