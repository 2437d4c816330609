#pragma once

#include "foundation/Color.h"

// The colours that text, highlight and glow share.
inline constexpr Color kGlowViolet = Color::bytes(122, 92, 255);
inline constexpr Color kBodyColor = SystemColor::kLabel;
inline constexpr Color kHighlightBG = Color::bytes(214, 243, 68);
inline constexpr Color kHighlightInk = Color::bytes(20, 22, 10);
inline constexpr Color kHighlightSentenceBG = kHighlightBG.withAlpha(0.14);
