#include "foundation/KeyCombo.h"

namespace SystemShortcuts {

bool claims(const KeyCombo&)
{
    return false;       // there is nobody to ask yet
}

}
