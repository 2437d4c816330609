#pragma once

// Headers that most files use, compiled once. Files include what they use all the same.

#include <algorithm>
#include <array>
#include <atomic>
#include <chrono>
#include <cmath>
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <thread>
#include <unordered_map>
#include <utility>
#include <variant>
#include <vector>

#include <QtCore/QtCore>
#include <QtDBus/QtDBus>
#include <QtGui/QtGui>
#include <QtNetwork/QtNetwork>
#include <QtSvg/QtSvg>
#include <QtWidgets/QtWidgets>
