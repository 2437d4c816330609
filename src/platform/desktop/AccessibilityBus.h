#pragma once

#include <QVariant>

#include "platform/desktop/AccessibilityTree.h"

// How the files of this folder ask the accessibility bus. Any thread. A question that fails has an invalid answer.
namespace platform::accessibility::bus {

// `interface` is the last word of its name: "Text". Several results come as a list.
QVariant ask(
    const Element& element, const QString& interface, const QString& method, const QVariantList& arguments = {});
QVariant property(const Element& element, const QString& interface, const QString& name);

std::optional<Element> elementIn(const QVariant& answer);

// The element of the process that said last that it got the keyboard.
std::optional<Element> lastFocused(pid_t process);
void noteFocused(const Element& element);

enum Role : uint { kLabel = 29, kPassword = 40, kTerminal = 60, kText = 61, kEntry = 79 };
std::optional<uint> role(const Element& element);

enum State : uint {
    kActive = 1,
    kEditable = 7,
    kFocusable = 11,
    kFocused = 12,
    kShowing = 25,
    kManagesDescendants = 31
};
struct States {
    uint bits = 0;
    bool has(State state) const { return bits >> state & 1; }
};
std::optional<States> states(const Element& element);

}
