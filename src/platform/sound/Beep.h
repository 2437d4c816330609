#pragma once

namespace platform {

// A short quiet tone that says "no". Returns at once.
void beep();

}
