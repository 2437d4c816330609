/*
 * Arranges the paragraphs of a table, or of a single box, in cells and draws their grounds,
 * borders and text. The constructor gathers the cells, each with a `TextStack` one level deeper.
 * `layOut` then settles the column widths, lays out the contents to learn the row heights, and
 * only after that can place the frames. Drawing, `indexAt` and `addRects` work from those frames,
 * so they need a finished `layOut`. Frames are relative to the table's top left, and contents are
 * relative to `contentAt`.
 */
#include "panel/reader/TextTablePiece.h"

#include <cmath>
#include <numeric>

#include <QPainter>
#include <QPainterPath>

namespace {

constexpr double kCornerRadius = 6;

double sum(const std::vector<double>& values)
{
    return std::accumulate(values.begin(), values.end(), 0.0);
}

// What a cell adds around its content. Neighbours share one border.
QSizeF surroundings(const TextBlock& block)
{
    // Only the left and top borders count here: the line on a cell's right is its neighbour's left
    // one or the table's outline.
    return { block.padding.left + block.padding.right + block.borderWidth.left,
        block.padding.top + block.padding.bottom + block.borderWidth.top };
}

}

QPointF TextTablePiece::Cell::contentAt() const
{
    return frame.topLeft()
        + QPointF(block->borderWidth.left + block->padding.left, block->borderWidth.top + block->padding.top);
}

TextTablePiece::TextTablePiece(const AttributedText& text, const TextRange& range, Appearance appearance, size_t depth)
    : TextPiece(range)
    , m_appearance(appearance)
{
    // Every paragraph in the range must have a block at this depth. `TextPieces::cut` sees to
    // that, since it joins only paragraphs that share a group there.
    const auto blockAt = [&](qsizetype index) { return text.at(index).paragraph->blocks[depth]; };

    for (qsizetype at = range.at; at < range.end();) {
        const std::shared_ptr<const TextBlock> block = blockAt(at);
        qsizetype end = at;
        // Paragraphs belong to one cell as long as they share the very same block object, so a
        // cell can hold several of them.
        while (end < range.end() && blockAt(end) == block) {
            const qsizetype lineEnd = text.text().indexOf('\n', end);
            end = lineEnd < 0 ? range.end() : std::min(lineEnd + 1, range.end());
        }
        const TextRange cell { at, end - at };
        m_cells.push_back({ block, cell, TextStack(text, cell, appearance, depth + 1), {}, {} });
        // The block indices count from 0, so the largest index plus one gives the number of
        // columns, and likewise of rows.
        m_columns = std::max(m_columns, size_t(block->column) + 1);
        m_rows = std::max(m_rows, size_t(block->row) + 1);
        at = end;
    }
    m_margin = m_cells.front().block->margin;
    if (const auto& table = m_cells.front().block->table)
        m_fullWidth = table->fullWidth;
    if (m_columns > 1) {
        for (Cell& cell : m_cells)
            cell.widths = cell.content.widths();
    }
}

TextPiece::Widths TextTablePiece::widths()
{
    Widths widths { m_margin.left + m_margin.right, m_margin.left + m_margin.right };
    for (const Cell& cell : m_cells) {
        if (cell.block->row != 0)
            continue;
        const Widths content = cell.content.widths();
        widths.least += content.least + surroundings(*cell.block).width();
        widths.natural += content.natural + surroundings(*cell.block).width();
    }
    return widths;
}

// Each column as wide as its text when there is room; else at least as wide as its longest word, and the rest shared
// by how much text is left.
std::vector<double> TextTablePiece::columnWidths(double available) const
{
    if (m_columns == 1 && m_fullWidth)
        return { available };

    std::vector<double> least(m_columns), natural(m_columns);
    for (const Cell& cell : m_cells) {
        const size_t column = size_t(cell.block->column);
        const double around = surroundings(*cell.block).width();
        least[column] = std::max(least[column], cell.widths.least + around);
        natural[column] = std::max(natural[column], cell.widths.natural + around);
    }
    const double wanted = sum(natural);
    const double needed = sum(least);
    if (wanted <= available && !m_fullWidth)
        return natural;

    std::vector<double> widths(m_columns);
    for (size_t column = 0; column < m_columns; ++column) {
        // If even the longest words do not fit, the columns shrink in proportion: least widths 50
        // and 150 in 100 become 25 and 75. If all text fits, a full-width table stretches the
        // natural widths. Between the two, the spare room goes to the columns with more text left:
        // least 50 and 100, natural 100 and 250 in 250 give 75 and 175. The divisor there is above
        // 0, because `needed` is below and `wanted` above `available`.
        const double width = needed >= available ? least[column] / needed * available
            : wanted <= available
            ? natural[column] / wanted * available
            : least[column] + (natural[column] - least[column]) / (wanted - needed) * (available - needed);
        // Rounding down keeps the sum within `available` and puts the column borders on whole
        // pixels relative to each other; the table may end up a little narrower.
        widths[column] = std::floor(width);
    }
    return widths;
}

double TextTablePiece::layOut(double width)
{
    // The last pixel is left for the right line of the outline, which is drawn just beyond the
    // frame. The height gets one more pixel at the end for the bottom line.
    const std::vector<double> columns = columnWidths(std::max(1.0, width - m_margin.left - m_margin.right - 1));
    std::vector<double> rows(m_rows);
    for (Cell& cell : m_cells) {
        const QSizeF around = surroundings(*cell.block);
        const double inside = std::max(1.0, columns[size_t(cell.block->column)] - around.width());
        double& row = rows[size_t(cell.block->row)];
        // A row is as high as its highest cell, so no frame can be placed before this loop has
        // seen every cell.
        row = std::max(row, std::ceil(cell.content.layOut(inside) + around.height()));
    }

    std::vector<double> lefts(m_columns + 1, m_margin.left), tops(m_rows + 1, m_margin.top);
    // Running sums: with a left margin of 10, columns of 75 and 175 give the edges 10, 85 and 260.
    for (size_t column = 0; column < m_columns; ++column)
        lefts[column + 1] = lefts[column] + columns[column];
    for (size_t row = 0; row < m_rows; ++row)
        tops[row + 1] = tops[row] + rows[row];
    for (Cell& cell : m_cells) {
        const size_t column = size_t(cell.block->column), row = size_t(cell.block->row);
        cell.frame = { QPointF(lefts[column], tops[row]), QPointF(lefts[column + 1], tops[row + 1]) };
    }
    m_frame = { QPointF(lefts.front(), tops.front()), QPointF(lefts.back(), tops.back()) };
    return std::ceil(m_frame.bottom() + m_margin.bottom + 1);
}

// The cells that the painter's clip leaves to see.
std::vector<const TextTablePiece::Cell*> TextTablePiece::visibleCells(const QPainter& painter, const QPointF& at) const
{
    // The clip is moved into the table's coordinates, in which the frames are kept. Without a clip
    // the table's own frame lets every cell through.
    const QRectF clip = painter.hasClipping() ? painter.clipBoundingRect().translated(-at) : m_frame;
    std::vector<const Cell*> visible;
    for (const Cell& cell : m_cells)
        if (cell.frame.top() <= clip.bottom() && cell.frame.bottom() >= clip.top())
            visible.push_back(&cell);
    return visible;
}

void TextTablePiece::drawGround(QPainter& painter, const QPointF& at) const
{
    const std::vector<const Cell*> cells = visibleCells(painter, at);
    const QRectF frame = m_frame.translated(at);
    QPainterPath outline;
    outline.addRoundedRect(frame, kCornerRadius, kCornerRadius);

    for (const Cell* cell : cells) {
        if (!cell->block->background)
            continue;
        QPainterPath ground;
        ground.addRect(cell->frame.translated(at));
        // Cutting with the outline keeps the ground of a corner cell inside the table's rounded
        // corner.
        painter.fillPath(outline.intersected(ground), cell->block->background->resolved(m_appearance));
    }
    for (const Cell* cell : cells)
        cell->content.drawGround(painter, at + cell->contentAt());

    // The first cell's border decides for the whole table, in colour and in width. The lines come
    // after the grounds, which would otherwise cover them.
    const TextBlock& first = *m_cells.front().block;
    if (!first.border || first.borderWidth.top <= 0)
        return;
    painter.setPen(QPen(first.border->resolved(m_appearance), first.borderWidth.top));
    painter.setBrush(Qt::NoBrush);
    // Half a pixel puts the middle of a line one pixel wide on the middle of a pixel, so it is not
    // smeared over two.
    const QPointF half(0.5, 0.5);
    painter.drawRoundedRect(frame.translated(half), kCornerRadius, kCornerRadius);
    for (const Cell* cell : cells) {
        const QRectF box = cell->frame.translated(at + half);
        // Each cell draws only its left and top lines, so shared borders are drawn once. The first
        // column and row leave theirs to the outline.
        if (cell->block->column > 0)
            painter.drawLine(box.topLeft(), box.bottomLeft());
        if (cell->block->row > 0)
            painter.drawLine(box.topLeft(), box.topRight());
    }
}

void TextTablePiece::drawText(QPainter& painter, const QPointF& at, const std::vector<InkedRange>& inked) const
{
    for (const Cell* cell : visibleCells(painter, at))
        cell->content.drawText(painter, at + cell->contentAt(), inked);
}

qsizetype TextTablePiece::indexAt(const QPointF& point) const
{
    const Cell* nearest = &m_cells.front();
    for (const Cell& cell : m_cells) {
        // The last match wins, which counts on cells coming row by row in the text. Column 0 takes
        // any `x`, so a point left of the table still finds its row; a point above the table keeps
        // the first cell.
        if (cell.frame.top() <= point.y() && (cell.block->column == 0 || cell.frame.left() <= point.x()))
            nearest = &cell;
    }
    return nearest->content.indexAt(point - nearest->contentAt());
}

void TextTablePiece::addRects(const TextRange& wanted, const QPointF& at, std::vector<QRectF>& rects) const
{
    for (const Cell& cell : m_cells) {
        if (!cell.range.intersection(wanted).isEmpty())
            cell.content.addRects(wanted, at + cell.contentAt(), rects);
    }
}
