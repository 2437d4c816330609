#include "platform/desktop/AccessibilityTree.h"

#include <QDBusArgument>

#include "platform/desktop/AccessibilityBus.h"

namespace platform::accessibility {

namespace {

constexpr uint kOnScreen = 0;

// Its four numbers come one by one, or as one structure.
std::optional<QRect> rectangle(const QVariant& answer)
{
    if (const QVariantList numbers = answer.toList(); numbers.size() == 4)
        return QRect(numbers[0].toInt(), numbers[1].toInt(), numbers[2].toInt(), numbers[3].toInt());
    const auto structure = answer.value<QDBusArgument>();
    return structure.currentSignature() == "(iiii)" ? std::optional(qdbus_cast<QRect>(structure)) : std::nullopt;
}

}

Description describe(const Element& element)
{
    Description found { .role = bus::ask(element, "Accessible", "GetRoleName").toString(),
        .interfaces = bus::ask(element, "Accessible", "GetInterfaces").toStringList(),
        .name = bus::property(element, "Accessible", "Name").toString(),
        .description = bus::property(element, "Accessible", "Description").toString(),
        .text = {},
        .frame = {} };
    found.interfaces.replaceInStrings("org.a11y.atspi.", "");
    if (found.interfaces.contains("Text") && bus::role(element).value_or(bus::kPassword) != bus::kPassword)
        found.text = bus::ask(element, "Text", "GetText", { 0, -1 }).toString();
    if (found.interfaces.contains("Component"))
        found.frame = rectangle(bus::ask(element, "Component", "GetExtents", { kOnScreen }));
    return found;
}

std::optional<QRect> bounds(const Element& element, int characters)
{
    return rectangle(bus::ask(element, "Text", "GetRangeExtents", { 0, characters, kOnScreen }));
}

bool focus(const Element& element)
{
    return bus::ask(element, "Component", "GrabFocus").toBool();
}

bool setText(const Element& element, const QString& text)
{
    return bus::ask(element, "EditableText", "SetTextContents", { text }).toBool();
}

bool moveCaretToEnd(const Element& element)
{
    const QVariant length = bus::property(element, "Text", "CharacterCount");
    return length.isValid() && bus::ask(element, "Text", "SetCaretOffset", { length }).toBool();
}

}
