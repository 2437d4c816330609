#pragma once

#include <array>
#include <functional>

#include "platform/desktop/Clipboard.h"
#include "platform/keys/KeyPosting.h"
#include "platform/keys/Keys.h"

// Puts text into the program in front as the user would: over the clipboard. Main thread only; never turns the loop.
namespace Paster {

using Keys = std::array<platform::KeyEvent, 2>;

// The paste shortcut, pressed and released.
Keys commandV();

// Presses it in the program in front, or what pastes there if that is a terminal. False when no key went out.
bool press(const Keys& keys);

// Types the text into the program in front. False when no key went out.
bool type(const QString& text);

// False when the text could not be delivered: then it stays in the clipboard for the user to paste. Otherwise the
// clipboard gets back what it held half a second after the text was fetched, unless `keepOnClipboard` or somebody else
// wrote to it meanwhile. A clipboard that could not be given back whole is left alone, and the text is typed.
bool paste(const QString& text, bool trusted, platform::Clipboard& clipboard = platform::Clipboard::general(),
    bool keepOnClipboard = false, const std::function<bool(const Keys&)>& postEvents = press,
    const std::function<bool(const QString&)>& typeText = type);

}
