#pragma once

#include "platform/desktop/Accessibility.h"

using AXElement = platform::accessibility::Element;

// The field that has the keyboard in some program. Any failure gives none, which is normal; a program that hangs costs
// about 0.05 s. Any thread but the main one, which has to answer when the field is one of the program's own.
namespace AXField {

using Read = platform::accessibility::Text;
using platform::accessibility::focused;

inline const QString kSecureSubrole = QStringLiteral("AXSecureTextField");

// Only a password field has one.
inline std::optional<QString> subrole(const AXElement& element)
{
    const bool isSecure = platform::accessibility::kind(element) == platform::accessibility::Kind::Password;
    return isSecure ? std::optional(kSecureSubrole) : std::nullopt;
}

// Never that of a password field.
inline std::optional<Read> read(const AXElement& element, bool includingEmpty = false)
{
    const std::optional<Read> text = platform::accessibility::text(element);
    return text && (includingEmpty || !text->value.isEmpty()) ? text : std::nullopt;
}

}
