#include "connect_ui/pill/ConnectPillPlacement.h"

#include <cmath>

#include <QGuiApplication>
#include <QJsonArray>
#include <QScreen>

#include "connect/programs/ProcessAncestry.h"
#include "panel/window/AppWindow.h"
#include "platform/desktop/FrontWindow.h"
#include "platform/desktop/OtherWindows.h"

namespace ConnectPillPlacement {

// The rectangles count upwards, so `top` is the lower edge.
QPointF defaultOrigin(const QSizeF& size, const QRectF& visible)
{
    return { std::round(visible.center().x() - size.width() / 2), visible.top() + bottomMargin };
}

QPointF clamp(const QRectF& frame, const QRectF& visible)
{
    return { std::min(std::max(frame.x(), visible.left()), visible.right() - frame.width()),
        std::min(std::max(frame.y(), visible.top()), visible.bottom() - frame.height()) };
}

QPointF clampToScreens(const QRectF& frame, const std::vector<QRectF>& screens)
{
    if (screens.empty())
        return frame.topLeft();
    const auto touched = std::ranges::find_if(screens, [&](const QRectF& screen) { return screen.intersects(frame); });
    return clamp(frame, touched == screens.end() ? screens.front() : *touched);
}

std::optional<QPointF> origin(const QJsonValue& remembered)
{
    const QJsonArray numbers = remembered.toArray();
    if (numbers.size() != 2 || !numbers[0].isDouble() || !numbers[1].isDouble())
        return std::nullopt;
    return QPointF(numbers[0].toDouble(), numbers[1].toDouble());
}

std::vector<QRectF> screens()
{
    std::vector<QRectF> visible;
    for (const QScreen* screen : QGuiApplication::screens())
        visible.push_back(AppWindow::flipped(screen->availableGeometry()));
    return visible;
}

std::optional<QRectF> clientScreen(std::optional<pid_t> client)
{
    // The client may be a helper of the process that has the window.
    std::vector<pid_t> candidates = client ? ProcessAncestry::chain(*client) : std::vector<pid_t>();
    if (const std::optional<platform::FrontWindow> front = platform::frontWindow())
        candidates.push_back(front->process);
    const QScreen* screen = platform::screenShowing(candidates);
    if (!screen)
        screen = QGuiApplication::primaryScreen();
    return screen ? std::optional(AppWindow::flipped(screen->availableGeometry())) : std::nullopt;
}

}
