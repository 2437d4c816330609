#pragma once

#include <QImage>
#include <QSizeF>

#include "foundation/Color.h"

enum class MenuBarState { Idle, Listening, Processing };

// The status item's picture: two quotation marks, in a tile while the program listens or works. At rest it can carry the
// sign of a waiting update or of something that needs attention.
class MenuBarIcon {
public:
    explicit MenuBarIcon(
        double size = 18, MenuBarState state = MenuBarState::Idle, bool badge = false, bool alert = false);

    QSizeF size() const;

    // Drawn in one ink that the bar chooses; the alert alone has a colour of its own.
    bool isTemplate() const { return !m_alert; }

    QImage image(double scale, const QColor& ink = Qt::black, Appearance appearance = Appearance::Light) const;

    // The sign for something that needs attention, alone.
    static QImage alertDisc(double size, double scale, Appearance appearance);

    bool operator==(const MenuBarIcon&) const = default;

private:
    double m_size;
    MenuBarState m_state;
    bool m_badge;
    bool m_alert;
};
