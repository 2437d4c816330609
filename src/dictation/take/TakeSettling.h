#pragma once

#include "dictation/take/Take.h"
#include "dictation/take/TakeDecoding.h"

// What becomes of a take between the release and its landing.
namespace TakeSettling {

struct Settled {
    TakeDecoding::Plan plan;
    TakeDecoding::TakeText decoded;
    std::optional<QString> failure = {};     // a sentence for the user
    LiveSession::Outcome outcome = LiveSession::Outcome::NothingTyped;
    std::optional<RetainedTake::Landed> paste = {};     // none without text, or when any of it was typed
    std::optional<RetainedTake::Landed> typed = {};     // when all of it was
    bool isIncomplete = false;     // live typing has stopped, and not at this text
    int correctionKeys = 0;
    TakeClock::time_point whisperStart = {};
    double whisperTime = 0;
};

// Decodes the take and makes the field ready for its text, or corrects its live text. Blocks: not for the main
// thread.
Settled settle(const Take& take);

// Writes what came of the take's context, if it had one, to the context log. Returns at once.
void recordContext(const Take& take, const Settled& settled);

// A take of which anything stands in the field is not pasted beside that.
struct Landing {
    bool paste = false;
};
Landing landing(LiveSession::Outcome outcome);

// Where the time went, for the log.
QString settledLine(TakeClock::time_point released, TakeClock::time_point whisperStart, double whisperTime,
    TakeClock::time_point now, std::optional<TakeClock::time_point> keyUp, int correctionKeys);

}
