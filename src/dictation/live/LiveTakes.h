#pragma once

#include <vector>

#include "dictation/live/LiveSession.h"
#include "platform/desktop/FrontWindow.h"
#include "platform/tasks/Lifetime.h"
#include "platform/tasks/Notifications.h"

// All that may press keys in a field: the take that is recorded, and the typers that still have an earlier one to correct
// or to erase. As soon as the user does anything else none of them presses another key. Main thread only.
class LiveTakes {
public:
    using Session = std::shared_ptr<LiveSession>;

    // The session may be none. One that follows an unsettled take, or a watched typer, types nothing until `allLanded`.
    void begin(Session session, bool followsUnsettled);
    LiveSession* recording() const { return m_recording.get(); }

    Session release();     // its typer is watched from now on
    void watch(const std::shared_ptr<LiveTyper>& typer);
    void ended(const LiveTyper& typer);
    void allLanded();

    void userTyped(int64_t keyCode);
    void userEscaped();     // which cancels the take that is recorded
    void userClicked();

    static bool activationFreezes(const std::optional<platform::FrontWindow>& window);

private:
    void freezeWatched(const QString& reason);

    Session m_recording;
    std::vector<std::shared_ptr<LiveTyper>> m_watched;
    platform::Observation m_activations;     // while any is watched
    platform::Lifetime m_gate;
};
