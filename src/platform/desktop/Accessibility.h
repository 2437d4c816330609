#pragma once

#include <optional>

#include <QString>

#include <sys/types.h>

// What other programs tell about themselves on the accessibility bus. Many tell nothing, which is normal. Main thread only.
namespace platform::accessibility {

// Begins to follow which element has the keyboard. Call it once when the program starts.
void follow();

struct FocusedElement {
    bool isTerminal = false;
    std::optional<QString> selectedText;     // empty when nothing is selected; none when the element cannot tell
};

// The element of a process that has or last had the keyboard. Turns the main loop while it waits, 0.1 s at most.
std::optional<FocusedElement> focusedElement(pid_t process);

}
