#pragma once

#include <optional>

#include <QString>

namespace platform {

// Whether the program may see the keyboard and type into other programs now. Any thread; asks the user nothing.
bool isTrusted();

// Why not, in one sentence for the user; none when it is trusted.
std::optional<QString> trustProblem();

}
