#pragma once

#include <vector>

#include <QRect>
#include <QStringList>

#include "platform/desktop/Accessibility.h"

// All that a program shows on the accessibility bus, for diagnostics. Any thread.
namespace platform::accessibility {

// The root of what the process shows.
std::optional<Element> application(pid_t process);
std::vector<Element> children(const Element& element);

// In the bus's own words; empty where the element does not tell.
struct Description {
    QString role;
    QStringList interfaces;
    QString name;
    QString description;
    std::optional<QString> text;     // never that of a password
    std::optional<QRect> frame;     // on the screen
};
Description describe(const Element& element);

// Where the first characters of its text are on the screen.
std::optional<QRect> bounds(const Element& element, int characters);

// False when the element refuses.
bool focus(const Element& element);
bool setText(const Element& element, const QString& text);
bool moveCaretToEnd(const Element& element);

}
