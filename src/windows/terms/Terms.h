#pragma once

#include <optional>

#include <QString>

#include "foundation/settings/Prefs.h"

// The terms that come with the program.
namespace Terms {

// As Markdown; the English document where the language has none. None when the program has none.
std::optional<QString> document(AppLanguage language);

// What stands after "Version " in the English document.
std::optional<QString> version();

// Also when there is no version to accept.
bool needsAcceptance(const Prefs& prefs);

}
