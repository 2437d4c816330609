#include "dictation/live/LiveSession.h"

#include <cmath>

#include "foundation/Log.h"

QString LiveSession::caseName(Outcome outcome)
{
    constexpr const char* kNames[] = { "typed", "nothingTyped", "frozen", "leftLive" };
    return kNames[size_t(outcome)];
}
