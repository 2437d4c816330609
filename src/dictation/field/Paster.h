#pragma once

#include <array>
#include <functional>
#include <optional>

#include "platform/desktop/Clipboard.h"
#include "platform/desktop/FrontWindow.h"
#include "platform/keys/KeyPosting.h"
#include "platform/keys/Keys.h"
#include "platform/tasks/MainLoop.h"

// Puts text into the program in front as the user would: over the clipboard. Main thread only; never turns the loop.
namespace Paster {

using Keys = std::array<platform::KeyEvent, 2>;
using Window = std::optional<platform::FrontWindow>;

// Where a text is to go.
struct Place {
    QString lead {};     // the space that the text wants there
    Window window {};     // no other gets it
    std::function<void()> onUnfetched {};     // its program has not asked for the text, which stays on the clipboard

    // For checks.
    std::function<bool(const Keys&)> postEvents {};
    std::function<bool(const QString&)> typeText {};
};

// The paste shortcut, pressed and released.
Keys commandV();

// False when the text could not be delivered: then it stays on the clipboard for the user to paste. Otherwise the
// clipboard gets back what it held half a second after the window's program has fetched the text, unless
// `keepOnClipboard` or somebody else wrote to it meanwhile. A clipboard that could not be given back whole is left
// alone, and the text is typed.
bool paste(const QString& text, bool trusted, platform::Clipboard& clipboard = platform::Clipboard::general(),
    bool keepOnClipboard = false, const Place& place = {});

// Runs the one task that is to paste next: at once, or when the program has fetched the last text or is given up.
void afterDelivery(const platform::Task& next);

}
