/*
 * Splits a range of text into paragraphs and tables and stacks them from top to bottom. `cut`
 * finds the borders from the text and its blocks alone, without any layout, and `TextStack` makes
 * a piece for each range it gives. Tables build stacks of their own for their cells, one level
 * deeper, so nesting is handled by recursion over `depth`. `layOut` sets the top of each piece,
 * and drawing, `indexAt` and `addRects` shift their coordinates by it.
 */
#include "panel/reader/TextPiece.h"

#include <algorithm>

#include "panel/reader/TextParagraph.h"
#include "panel/reader/TextTablePiece.h"

namespace {

const TextBlock* blockAt(const AttributedText& text, qsizetype index, size_t depth)
{
    const auto& paragraph = text.at(index).paragraph;
    return paragraph && paragraph->blocks.size() > depth ? paragraph->blocks[depth].get() : nullptr;
}

// What the paragraphs of one piece have in common: their table, or a box of its own.
const void* groupAt(const AttributedText& text, qsizetype index, size_t depth)
{
    const TextBlock* block = blockAt(text, index, depth);
    // Groups are told apart by address, so two boxes that merely look alike remain two pieces.
    // Null means that nothing surrounds the paragraph at this depth.
    return block && block->table ? static_cast<const void*>(block->table.get()) : block;
}

// Laying out a paragraph takes as long as it is: a far longer one is shown as several.
constexpr qsizetype kLongestParagraph = 5000;

// Gives the position after the line break, or the end of the range if the rest is short enough. A
// line of 12000 characters is cut after the last space among its first 5000, so that words stay
// whole.
qsizetype endOfParagraph(const QString& text, const TextRange& range)
{
    const QStringView most = QStringView(text).sliced(range.at, std::min(range.length, kLongestParagraph));
    if (const qsizetype lineEnd = most.indexOf(u'\n'); lineEnd >= 0)
        return range.at + lineEnd + 1;
    if (most.size() == range.length)
        return range.end();
    if (const qsizetype space = most.lastIndexOf(u' '); space > 0)
        return range.at + space + 1;
    const qsizetype hard = range.at + kLongestParagraph;
    // Without a space the cut falls at 5000, or one later where it would split a surrogate pair.
    return text[hard].isLowSurrogate() ? hard + 1 : hard;
}

}

std::vector<TextRange> TextPieces::cut(const AttributedText& text, const TextRange& range, size_t depth)
{
    std::vector<TextRange> pieces;
    const void* group = nullptr;
    for (qsizetype at = range.at; at < range.end();) {
        const qsizetype end = endOfParagraph(text.text(), { at, range.end() - at });
        const void* next = groupAt(text, at, depth);
        // Only neighbours of the same group are joined. Plain paragraphs have no group and each
        // begin a piece, and one standing between two parts of a table makes them two pieces.
        if (next && next == group)
            pieces.back().length += end - at;
        else
            pieces.push_back({ at, end - at });
        group = next;
        at = end;
    }
    return pieces;
}

TextStack::TextStack(const AttributedText& text, const TextRange& range, Appearance appearance, size_t depth)
{
    for (const TextRange& piece : TextPieces::cut(text, range, depth)) {
        if (blockAt(text, piece.at, depth))
            m_pieces.push_back({ std::make_unique<TextTablePiece>(text, piece, appearance, depth) });
        else
            m_pieces.push_back({ std::make_unique<TextParagraph>(text, piece, appearance) });
    }
}

double TextStack::layOut(double width)
{
    double top = 0;
    for (Placed& placed : m_pieces) {
        placed.top = top;
        top += placed.piece->layOut(width);
    }
    return top;
}

TextPiece::Widths TextStack::widths() const
{
    TextPiece::Widths widest;
    for (const Placed& placed : m_pieces) {
        const TextPiece::Widths widths = placed.piece->widths();
        widest = { std::max(widest.least, widths.least), std::max(widest.natural, widths.natural) };
    }
    return widest;
}

void TextStack::drawGround(QPainter& painter, const QPointF& at) const
{
    for (const Placed& placed : m_pieces)
        placed.piece->drawGround(painter, at + QPointF(0, placed.top));
}

void TextStack::drawText(QPainter& painter, const QPointF& at, const std::vector<InkedRange>& inked) const
{
    for (const Placed& placed : m_pieces)
        placed.piece->drawText(painter, at + QPointF(0, placed.top), inked);
}

qsizetype TextStack::indexAt(const QPointF& point) const
{
    // The search starts at the second piece, so a point above the stack still falls to the first
    // one. A point below the stack falls to the last.
    const auto below = std::find_if(
        m_pieces.begin() + 1, m_pieces.end(), [&](const Placed& placed) { return placed.top > point.y(); });
    const Placed& placed = *(below - 1);
    return placed.piece->indexAt(point - QPointF(0, placed.top));
}

void TextStack::addRects(const TextRange& wanted, const QPointF& at, std::vector<QRectF>& rects) const
{
    for (const Placed& placed : m_pieces) {
        if (!placed.piece->range.intersection(wanted).isEmpty())
            placed.piece->addRects(wanted, at + QPointF(0, placed.top), rects);
    }
}
