/*
 * Decides for each new word whether the view scrolls to it; a pause made by the user's scrolling
 * ends once the spoken word is visible again.
 */
#include "panel/reader/FollowAlong.h"

#include <utility>

void FollowAlong::set(bool on)
{
    enabled = on;
    scrolledAway = false;
}

void FollowAlong::userScrolled()
{
    if (enabled)
        scrolledAway = true;
}

void FollowAlong::contentReplaced()
{
    scrolledAway = false;
    revealNext = true;
}

bool FollowAlong::wordMoved(const std::function<bool()>& visible)
{
    // Comes before the other tests and uses up the flag.
    if (std::exchange(revealNext, false))
        return true;
    if (scrolledAway && visible())
        scrolledAway = false;
    return enabled && !scrolledAway;
}
