#pragma once

#include <QTextLayout>

#include "panel/reader/TextPiece.h"

// One paragraph, in either direction of writing.
class TextParagraph final : public TextPiece {
public:
    TextParagraph(const AttributedText& text, const TextRange& range, Appearance appearance);

    double layOut(double width) override;
    Widths widths() override;
    void drawGround(QPainter&, const QPointF&) const override;
    void drawText(QPainter& painter, const QPointF& at, const std::vector<InkedRange>& inked) const override;
    qsizetype indexAt(const QPointF& point) const override;
    void addRects(const TextRange& wanted, const QPointF& at, std::vector<QRectF>& rects) const override;

private:
    double lineHeight(const QTextLine& line) const;

    QTextLayout m_layout;
    std::shared_ptr<const ParagraphStyle> m_style;
    QColor m_ink;     // of what has no format of its own
    std::vector<std::pair<TextRange, QColor>> m_grounds;
    std::vector<double> m_lineTops;     // and the bottom of the last line
    double m_hang;     // how much further in the lines after the first are
    double m_leastLineHeight;
    bool m_isGap;
    bool m_rightToLeft;
};
