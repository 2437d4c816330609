#pragma once

#include <memory>

#include "platform/keys/KeyTap.h"

namespace platform {

// Stands for the program in front while it lives: gets the keys that nobody took. The handler does not run on the
// main thread. For checks.
class KeyReceiver {
public:
    // None when the keyboard cannot be had.
    static std::unique_ptr<KeyReceiver> open(KeyTap::Handler handler);
    virtual ~KeyReceiver() = default;
};

}
