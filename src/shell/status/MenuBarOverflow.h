#pragma once

#include <array>
#include <functional>

#include <QString>

#include "foundation/Log.h"

// Decides from a few looks after launch whether the status item is really hidden.
struct MenuBarOverflow {
    enum class Verdict { KeepLooking, Visible, Hidden };

    static constexpr std::array kSampleTimes { 1.0, 3.0, 6.0 };     // seconds after launch

    int looks = 0;

    static bool looksHidden(bool hasWindow, bool occlusionVisible, bool onAnyScreen);

    Verdict record(bool hidden);
    Verdict look(bool hidden, const std::function<void(const QString&)>& log = Log::write);
    static QString logLine(Verdict verdict, int look);
};
