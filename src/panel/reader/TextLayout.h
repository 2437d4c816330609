#pragma once

#include <optional>
#include <vector>

#include "panel/reader/TextPiece.h"

// A text of any length, laid out where it is looked at. What was never looked at has a guessed height, until
// `settle` has measured it.
class TextLayout {
public:
    TextLayout(AttributedText text, Appearance appearance);

    const AttributedText& text() const { return m_text; }

    void setAppearance(Appearance appearance);
    void setWidth(double width);
    double width() const { return m_width; }
    double height() const;

    // Lays out what meets the stretch. Gives how much that moved the text below `from`.
    double prepare(double from, double to);

    // Measures more of the rest, for a few milliseconds. `above` is a height in the text, and is corrected when the
    // text before it turns out higher or lower than guessed. False when all is measured.
    bool settle(double& above);

    // One rectangle for each line that the range covers.
    std::vector<QRectF> rects(const TextRange& range);
    qsizetype indexAt(const QPointF& point);

    // What meets the stretch; it must have been prepared.
    void drawGround(QPainter& painter, double from, double to);
    void drawText(QPainter& painter, double from, double to, const std::vector<InkedRange>& inked);

private:
    struct Item {
        TextRange range;
        double height = 0;
        bool measured = false;
        std::unique_ptr<TextStack> stack;     // while it is in use
    };

    size_t itemAt(double y) const;
    size_t itemOf(qsizetype index) const;
    double top(size_t item) const;
    double guessedHeight(const Item& item) const;
    TextStack& laidOut(size_t item);
    void setHeight(size_t item, double height);
    void dropAll();
    void dropUnused(double from, double to);

    AttributedText m_text;
    Appearance m_appearance;
    double m_width = 0;
    std::vector<Item> m_items;
    mutable std::vector<double> m_tops;     // of the items and of the end; right up to `m_knownTops`
    mutable size_t m_knownTops = 0;
    std::vector<size_t> m_inUse;
    size_t m_settled = 0;     // all items before it are measured
};
