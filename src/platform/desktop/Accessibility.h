#pragma once

#include <optional>

#include <QString>

#include <sys/types.h>

// What other programs tell about themselves on the accessibility bus. Many tell nothing, which is normal. Any thread may
// ask, unless a function says otherwise; a program that hangs costs the caller 0.05 s a question. The program's own
// windows answer on the main thread, so they tell that thread nothing.
namespace platform::accessibility {

// Begins to follow which element has the keyboard. Call it on the main thread when the program starts.
void follow();

// Asks the programs that start from now on to tell about themselves. Returns at once.
void switchOn();

// A control of some program; equal for as long as it lives.
struct Element {
    QString program;     // its name on the bus
    QString path;

    bool operator==(const Element&) const = default;
};

// The element of a process that has or last had the keyboard.
std::optional<Element> focused(pid_t process);

enum class Kind { Editable, Terminal, Password, Other };
std::optional<Kind> kind(const Element& element);

// Positions are UTF-16 units.
struct Text {
    QString value;
    std::optional<int> caret;     // where the selection begins, if there is one
    int selected = 0;
};

// In a document of many paragraphs, the one that holds the caret. A password is never read.
std::optional<Text> text(const Element& element);

// Takes the last such text before the caret away. False when there is none, or the element refuses.
bool takeOut(const Element& element, const QString& text);

struct FocusedElement {
    bool isTerminal = false;
    std::optional<QString> selectedText;     // empty when nothing is selected; none when the element cannot tell
};

// What `focused` has selected. Main thread only; turns the main loop while it waits, 0.1 s at most.
std::optional<FocusedElement> focusedElement(pid_t process);

}
