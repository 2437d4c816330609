#pragma once

#include <array>
#include <functional>

#include "platform/desktop/Clipboard.h"
#include "platform/keys/Keys.h"

// Puts text into the program in front as the user would: over the clipboard.
namespace Paster {

using Keys = std::array<platform::KeyEvent, 2>;

// The paste shortcut, pressed and released.
Keys commandV();

// Presses it in the program in front; in a terminal it takes one key more.
void press(const Keys& keys);

// False without trust: then the text stays in the clipboard for the user to paste. Otherwise the clipboard gets back what
// it held half a second later, unless `keepOnClipboard` or somebody else wrote to it meanwhile.
bool paste(const QString& text, bool trusted, platform::Clipboard& clipboard = platform::Clipboard::general(),
    bool keepOnClipboard = false, const std::function<void(const Keys&)>& postEvents = press);

}
