#pragma once

#include <functional>

// Whether the reading view scrolls to the spoken word: it stops while the user looks elsewhere.
struct FollowAlong {
    bool enabled = true;
    bool scrolledAway = false;
    bool revealNext = false;     // show the next word once, whatever the other two say

    void set(bool on);
    void userScrolled();
    void contentReplaced();

    // Whether to scroll to the new word. `visible` is asked only while scrolled away.
    bool wordMoved(const std::function<bool()>& visible);

    bool showsFollowing(bool wordVisible) const { return enabled && (!scrolledAway || wordVisible); }
};
