#pragma once

#include <cstdint>
#include <optional>

#include <QString>

// The user's clipboard. Main thread only.
namespace platform::clipboard {

std::optional<QString> text();
void setText(const QString& text);

// Rises whenever anybody writes to the clipboard.
int64_t changeCount();

}
