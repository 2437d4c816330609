#pragma once

// Headers that most files use, compiled once. Files include what they use all the same. Keep the list short: the compiler
// reads all of it for each file.

#include <algorithm>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <variant>
#include <vector>

#include <QPainter>
#include <QStringList>
#include <QWidget>
