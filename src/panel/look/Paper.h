/*
 * Holds the palette and a widget that paints a rounded background in such colours. Most colours
 * are pairs for light and dark, built at compile time and resolved only when something is painted.
 * The widget keeps its fill and edge as optional values, and its setters schedule the repaint that
 * shows them.
 */
#pragma once

#include <cstdint>
#include <optional>

#include <QWidget>

#include "foundation/BrandColors.h"
#include "foundation/Color.h"

// The colours of the program's own look.
namespace Paper {

// Takes 0xRRGGBB, with the opacity apart: 0xF7F8F2 gives the bytes F7, F8 and F2.
constexpr Color rgb(uint32_t value, double alpha = 1)
{
    return Color::bytes(value >> 16 & 0xFF, value >> 8 & 0xFF, value & 0xFF).withAlpha(alpha);
}
constexpr Color pick(const Color& light, const Color& dark)
{
    return Color::pair(light, dark);
}

inline constexpr Color acid = kHighlightBG;     // the accent
inline constexpr Color ink = kHighlightInk;     // what is written on the accent
inline constexpr Color red = rgb(0xFF5348);
inline constexpr Color background = pick(rgb(0xF7F8F2), rgb(0x101210));
inline constexpr Color tile = pick(SystemColor::kWhite, rgb(0x191C18));
inline constexpr Color tileEdge = pick(ink, acid.withAlpha(0.35));
inline constexpr Color line = pick(rgb(0xE3E6D6), acid.withAlpha(0.16));
inline constexpr Color head = pick(ink, rgb(0xF0F3E6));
inline constexpr Color body = pick(rgb(0x4A5222), rgb(0xC9CEBE));
inline constexpr Color dim = rgb(0x8A9080);
// This and the next are each other's reverse, so what is written on the fill contrasts with it in
// both appearances.
inline constexpr Color keyFill = pick(ink, acid);
inline constexpr Color keyInk = pick(acid, ink);
// Clear in the dark, yet still a colour: a view with this edge keeps the inset for its width.
inline constexpr Color acidEdge = pick(ink, SystemColor::kClear);

}

// Paints a fill, an edge and rounded corners.
class PaperView : public QWidget {
public:
    explicit PaperView(QWidget* parent = nullptr)
        : QWidget(parent)
    {
    }

    const std::optional<Color>& fill() const { return m_fill; }
    const std::optional<Color>& edge() const { return m_edge; }
    double edgeWidth() const { return m_edgeWidth; }
    double radius() const { return m_radius; }

    void setFill(const std::optional<Color>& fill);
    void setEdge(const std::optional<Color>& edge);
    void setEdgeWidth(double width);     // counts only while there is an edge
    void setRadius(double radius);

protected:
    void paintEvent(QPaintEvent*) override;

private:
    // Without a value nothing is filled; the same goes for the edge, which then takes no room
    // either.
    std::optional<Color> m_fill;
    std::optional<Color> m_edge;
    double m_edgeWidth = 1;
    double m_radius = 0;
};
