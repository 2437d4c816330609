#pragma once

#include <optional>

#include "foundation/keys/KeyCombo.h"
#include "foundation/text/L10n.h"

// Why the read shortcut is not what the user set. Not a text, because it may outlast the interface language.
struct ShortcutNote {
    KeyCombo refused;
    std::optional<KeyCombo> instead = {};

    QString text() const
    {
        return instead ? L("%1$@ is used by the system. Reading aloud now uses %2$@.", refused.displayLabel(),
                   instead->displayLabel())
                       : L("%@ is used by the system. Choose another shortcut.", refused.displayLabel());
    }

    bool operator==(const ShortcutNote&) const = default;
};
