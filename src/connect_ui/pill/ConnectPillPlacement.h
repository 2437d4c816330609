#pragma once

#include <optional>
#include <vector>

#include <QJsonValue>
#include <QRectF>

#include <sys/types.h>

// Where the pill goes. All rectangles and points count from the bottom left of the main screen.
namespace ConnectPillPlacement {

inline constexpr double bottomMargin = 14;
inline const QString defaultsKey = QStringLiteral("ConnectPillOrigin");

QPointF defaultOrigin(const QSizeF& size, const QRectF& visible);
QPointF clamp(const QRectF& frame, const QRectF& visible);

// Into the first of the screens that it touches, else into the first of all. Without a screen it stays.
QPointF clampToScreens(const QRectF& frame, const std::vector<QRectF>& screens);

// None unless the value is two numbers.
std::optional<QPointF> origin(const QJsonValue& remembered);

// What bars leave free of each screen, the main one first.
std::vector<QRectF> screens();

// That of the screen which shows the client's program, else the program in front; else of the main screen.
std::optional<QRectF> clientScreen(std::optional<pid_t> client);

}
