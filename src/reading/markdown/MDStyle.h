#pragma once

#include <memory>

#include "foundation/text/AttributedText.h"

// How read text looks. Sizes follow `scale`, which the main thread sets before it parses a text.
namespace MDStyle {

extern double scale;

TextFont body();
TextFont bold();
TextFont italic();
TextFont code();
TextFont codeBlock();
TextFont heading(int level);

using Paragraph = std::shared_ptr<const ParagraphStyle>;

Paragraph paragraph();
Paragraph listParagraph(double indent);

// A new box at each call: all lines of one code block share one.
Paragraph codeBlockParagraph();

inline constexpr Color kBoxTint = Color::pair(Color::white(0, 0.06), Color::white(1, 0.08));
inline constexpr Color kTableBorder = SystemColor::kSeparator;

}
