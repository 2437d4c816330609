/*
 * Treats a combination as taken when the platform cannot grab it.
 */
#include "foundation/KeyCombo.h"
#include "platform/ShortcutGrab.h"

namespace SystemShortcuts {

bool claims(const KeyCombo& combo)
{
    return !platform::canGrabShortcut(combo.keyCode, combo.flags());
}

}
