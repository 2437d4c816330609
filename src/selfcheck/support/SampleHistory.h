#pragma once

#include <vector>

#include "foundation/History.h"
#include "foundation/text/L10n.h"

// Texts for pictures of histories.
namespace SampleHistory {

std::vector<HistoryItem> items(AppLanguage language);

}
