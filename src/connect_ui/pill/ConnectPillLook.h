#pragma once

#include "panel/look/Paper.h"

// The colours and sizes of the pill by their roles.
namespace ConnectPillLook {

inline constexpr const Color& fill = Paper::tile;
inline constexpr const Color& edge = Paper::tileEdge;
inline constexpr double edgeWidth = 1.5;
inline constexpr double cornerRadius = 10;

inline constexpr const Color& glyph = Paper::head;
inline constexpr const Color& text = Paper::head;
inline constexpr const Color& stop = Paper::dim;
inline constexpr const Color& separator = Paper::line;

inline constexpr const Color& playFill = Paper::acid;
inline constexpr const Color& playEdge = Paper::acidEdge;
inline constexpr const Color& playGlyph = Paper::ink;
inline constexpr double playRadius = 6;

inline constexpr const Color& progress = Paper::head;
inline constexpr double progressHeight = 2;

inline constexpr const Color& hover = Paper::line;
inline constexpr Color pressed = Paper::head.withAlpha(0.12);

}
