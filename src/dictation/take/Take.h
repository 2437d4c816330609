#pragma once

#include <chrono>
#include <memory>

#include "dictation/context/ContextCapture.h"
#include "dictation/field/InsertionMemory.h"
#include "dictation/field/SimulatedField.h"
#include "dictation/live/LiveSession.h"
#include "dictation/take/LongTake.h"
#include "dictation/text/TakeLanguage.h"
#include "foundation/settings/Prefs.h"
#include "platform/desktop/FrontWindow.h"

using TakeClock = std::chrono::steady_clock;

inline double secondsBetween(TakeClock::time_point from, TakeClock::time_point to)
{
    return std::chrono::duration<double>(to - from).count();
}

// The last take that was decoded, kept so that it can be redone in another language.
struct RetainedTake {
    struct Landed {
        QString text;     // with the space before it
        InsertionMemory::Spot spot;
        quint64 epoch = 0;     // the memory's, when it began to land
        std::optional<platform::FrontWindow> window = {};     // where it is still to be pasted
    };

    std::shared_ptr<const std::vector<float>> samples;
    QString language;
    QString text;
    std::optional<Landed> landed;     // none unless it went into a field
    TakeClock::time_point at;
};

// Where the text of a take goes: the field that has the keyboard, a simulated one, or in a dry run none.
struct TakeTarget {
    std::optional<platform::FrontWindow> window;     // that had the keyboard when the take ended: no other gets it
    std::shared_ptr<InsertionMemory> memory = {};
    std::shared_ptr<SimulatedField> simulated = {};
    bool isDryRun = false;
};

// All that one take carries from its start to its landing, so that the next one can begin meanwhile.
struct Take {
    // Set when this take is the last one, decoded again in another language.
    struct Redo {
        QString language;
        QString oldText;
        std::optional<RetainedTake::Landed> takesBack;     // the old text, which is to be erased from the field
        std::shared_ptr<LiveTyper> eraser = {};     // erases that text
    };

    Prefs prefs;
    std::shared_ptr<const std::vector<float>> samples = {};
    TakeLanguage::Evidence evidence = {};
    TakeClock::time_point released = {};
    std::optional<TakeClock::time_point> keyUp = {};     // when the keyboard said so
    std::optional<Redo> redo = {};
    std::shared_ptr<LiveSession> live = {};
    std::optional<ContextPrompt::Pending> context = {};
    std::shared_ptr<LongTake> heard = {};     // what of it was written down while it was spoken
    TakeTarget target = {};     // all but the window is filled in when the take's turn comes

    // These two are also filled in when the take's turn comes.
    std::optional<QString> sticky = {};     // the language of the take before
    double stall = 0;     // seconds; for checks
};
