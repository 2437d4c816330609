#pragma once

#include "dictation/Take.h"
#include "dictation/TakeDecoding.h"

// What becomes of a take between the release and its landing.
namespace TakeSettling {

struct Settled {
    TakeDecoding::Plan plan;
    TakeDecoding::TakeText decoded;
    std::optional<RetainedTake::Landed> paste = {};     // none without text
    TakeClock::time_point whisperStart = {};
    double whisperTime = 0;
};

// Decodes the take and makes the field ready for its text; a failure is a sentence for the user. Blocks: not for the
// main thread.
std::variant<Settled, QString> settle(const Take& take);

// Whether a take is still shown as being worked on: only while its model loads is it waited for longer.
inline constexpr double kWatchdog = 5;     // seconds between looks
bool settlingWatchdogRearms(double elapsed, bool modelWarm);

// Where the time went, for the log.
QString settledLine(TakeClock::time_point released, TakeClock::time_point whisperStart, double whisperTime,
    TakeClock::time_point now, std::optional<TakeClock::time_point> keyUp, int correctionKeys);

}
