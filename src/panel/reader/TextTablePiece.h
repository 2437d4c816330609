/*
 * Declares the piece that shows a table or a box, with its cells and the measures that `layOut`
 * leaves behind for drawing and for finding positions.
 */
#pragma once

#include "panel/reader/TextPiece.h"

// A table, or a box around paragraphs: a table of one cell.
class TextTablePiece final : public TextPiece {
public:
    TextTablePiece(const AttributedText& text, const TextRange& range, Appearance appearance, size_t depth);

    double layOut(double width) override;
    Widths widths() override;
    void drawGround(QPainter& painter, const QPointF& at) const override;
    void drawText(QPainter& painter, const QPointF& at, const std::vector<InkedRange>& inked) const override;
    qsizetype indexAt(const QPointF& point) const override;
    void addRects(const TextRange& wanted, const QPointF& at, std::vector<QRectF>& rects) const override;

private:
    struct Cell {
        std::shared_ptr<const TextBlock> block;
        TextRange range;
        TextStack content;
        // With several columns, measured once in the constructor, so that a new table width does
        // not measure the text again.
        Widths widths;
        // With border and padding, relative to the table; empty until `layOut`.
        QRectF frame;
        QPointF contentAt() const;
    };

    std::vector<double> columnWidths(double available) const;
    std::vector<const Cell*> visibleCells(const QPainter& painter, const QPointF& at) const;

    Appearance m_appearance;
    std::vector<Cell> m_cells;
    size_t m_columns = 1;
    size_t m_rows = 1;
    bool m_fullWidth = true;
    TextBlock::Edges m_margin;
    // Around the cells, without the margin.
    QRectF m_frame;
};
