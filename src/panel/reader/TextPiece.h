#pragma once

#include <memory>
#include <optional>
#include <vector>

#include <QColor>
#include <QRectF>

#include "foundation/text/AttributedText.h"

class QPainter;

// Text drawn in another colour than its own.
struct InkedRange {
    TextRange range;
    QColor ink;
};

// A laid-out part of a text: a paragraph, or a table with pieces in its cells. Positions are relative to its top left.
class TextPiece {
public:
    explicit TextPiece(const TextRange& range)
        : range(range)
    {
    }
    virtual ~TextPiece() = default;

    const TextRange range;

    // Gives the height, in whole pixels.
    virtual double layOut(double width) = 0;

    // The widths below which words break, and above which no line is full.
    struct Widths {
        double least = 0, natural = 0;
    };
    virtual Widths widths() = 0;

    virtual void drawGround(QPainter& painter, const QPointF& at) const = 0;
    virtual void drawText(QPainter& painter, const QPointF& at, const std::vector<InkedRange>& inked) const = 0;

    // The gap between characters nearest to a point.
    virtual qsizetype indexAt(const QPointF& point) const = 0;

    // One rectangle for each line and direction of writing, in reading order.
    virtual void addRects(const TextRange& wanted, const QPointF& at, std::vector<QRectF>& rects) const = 0;
};

// Pieces one below the other.
class TextStack {
public:
    // The paragraphs of a range of the text; `depth` says how many of their blocks lie around the stack.
    TextStack(const AttributedText& text, const TextRange& range, Appearance appearance, size_t depth = 0);

    double layOut(double width);
    TextPiece::Widths widths() const;
    void drawGround(QPainter& painter, const QPointF& at) const;
    void drawText(QPainter& painter, const QPointF& at, const std::vector<InkedRange>& inked) const;
    qsizetype indexAt(const QPointF& point) const;
    void addRects(const TextRange& wanted, const QPointF& at, std::vector<QRectF>& rects) const;

private:
    struct Placed {
        std::unique_ptr<TextPiece> piece;
        double top = 0;
    };
    std::vector<Placed> m_pieces;
};

namespace TextPieces {

// Cuts a range into its outermost pieces without laying them out: paragraphs, and all paragraphs of one table.
std::vector<TextRange> cut(const AttributedText& text, const TextRange& range, size_t depth = 0);

}
