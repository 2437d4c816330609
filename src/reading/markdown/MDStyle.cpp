/*
 * Builds the fonts and paragraph styles in which read text is shown. A font takes `scale` at the
 * moment of the call, so a change reaches only the fonts made after it; indents, spacing and
 * padding do not follow it.
 */
#include "reading/markdown/MDStyle.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace MDStyle {

namespace {

constexpr double kBodySize = 19;
constexpr std::array<double, 6> kHeadingSizes { 26, 23, 21, 20, 19, 19 };

TextFont font(double size, TextFont::Weight weight = TextFont::Weight::Regular)
{
    return { TextFont::Face::System, std::round(size * scale), weight, false };
}

TextFont monospaced(double size)
{
    // Rounded to a whole size: the 16.5 of inline code becomes 17 at scale 1.
    return { TextFont::Face::Monospaced, std::round(size * scale), TextFont::Weight::Regular, false };
}

}

double scale = 1;

TextFont body()
{
    return font(kBodySize);
}

TextFont bold()
{
    return font(kBodySize, TextFont::Weight::Bold);
}

TextFont italic()
{
    TextFont italic = body();
    italic.italic = true;
    return italic;
}

TextFont code()
{
    return monospaced(16.5);
}

TextFont codeBlock()
{
    return monospaced(15);
}

TextFont heading(int level)
{
    // Levels outside 1 to 6 take the nearest one: 0 looks like 1, and 9 like 6.
    return font(kHeadingSizes[size_t(std::clamp(level, 1, int(kHeadingSizes.size())) - 1)], TextFont::Weight::Bold);
}

Paragraph paragraph()
{
    return std::make_shared<ParagraphStyle>(ParagraphStyle { .spacingAfter = 8 });
}

Paragraph listParagraph(double indent)
{
    // Wrapped lines start 18 further in than the first, behind the bullet or number.
    return std::make_shared<ParagraphStyle>(
        ParagraphStyle { .spacingAfter = 2, .firstLineIndent = indent, .headIndent = indent + 18 });
}

Paragraph codeBlockParagraph()
{
    TextBlock box;
    box.table = std::make_shared<TextTable>(TextTable { .columns = 1, .fullWidth = true });
    box.background = kBoxTint;
    box.padding = { 10, 10, 10, 10 };
    box.margin = { .left = 16, .bottom = 4 };
    return std::make_shared<ParagraphStyle>(ParagraphStyle { .blocks = { std::make_shared<TextBlock>(box) } });
}

}
