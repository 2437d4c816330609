/*
 * Lays out one paragraph with a `QTextLayout` and draws it, finds positions in it and gives the
 * rectangles of its ranges. The constructor turns the attributes into formats and fixes the
 * measures that do not depend on a width; `layOut` then breaks the lines and records their tops.
 * Drawing, `indexAt` and `addRects` read those tops, so `layOut` has to come first. Ranges from
 * outside count from the start of the whole text, while the layout counts from the start of the
 * paragraph, hence the many subtractions of `range.at`.
 */
#include "panel/reader/TextParagraph.h"

#include <cmath>

#include <QPainter>

#include "panel/look/Fonts.h"

namespace {

// Lines stand this far apart, in heights of the font, unless a font needs more.
constexpr double kLeading = 1.42;
constexpr double kMarker = 0.95;     // of a font's size: the room that a list's marker needs
constexpr double kGap = 0.5;     // of a line: what a blank line between paragraphs takes

const auto kPlain = std::make_shared<const ParagraphStyle>();

QFont fontOf(const TextAttributes& attributes)
{
    QFont font = Fonts::font(attributes.font);
    font.setStrikeOut(attributes.strikethrough);
    return font;
}

QColor inkOf(const TextAttributes& attributes, Appearance appearance)
{
    return attributes.foreground.value_or(SystemColor::kLabel).resolved(appearance);
}

}

TextParagraph::TextParagraph(const AttributedText& text, const TextRange& range, Appearance appearance)
    : TextPiece(range)
    , m_style(text.at(range.at).paragraph ? text.at(range.at).paragraph : kPlain)
    , m_ink(inkOf(text.at(range.at), appearance))
{
    const TextAttributes& first = text.at(range.at);
    const TextFont& font = first.font;
    // The range must not be empty, as its last character is read here. A closing line break stays
    // in `range` but is kept out of the layout, so the laid-out text can be one shorter than the
    // range.
    const bool endsLine = text.text()[range.end() - 1] == '\n';
    const TextRange shown { range.at, range.length - (endsLine ? 1 : 0) };
    const QString line = text.text().mid(shown.at, shown.length);

    QList<QTextLayout::FormatRange> formats;
    for (const AttributedText::Run& run : text.runs(shown)) {
        // The first run's attributes serve as font and ink of the whole layout, so only runs that
        // differ from them need a format.
        if (run.attributes != first) {
            QTextCharFormat format;
            format.setFont(fontOf(run.attributes));
            format.setForeground(inkOf(run.attributes, appearance));
            formats.append({ int(run.range.at - range.at), int(run.range.length), format });
        }
        if (run.attributes.background)
            m_grounds.emplace_back(run.range, run.attributes.background->resolved(appearance));
    }

    QTextOption option;
    option.setTextDirection(Qt::LayoutDirectionAuto);
    option.setAlignment(line.isRightToLeft() ? Qt::AlignRight : Qt::AlignLeft);
    option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    option.setTabStopDistance(4 * font.size);
    m_hang = m_style->headIndent - m_style->firstLineIndent;
    if (m_hang > 0) {
        // The hang is widened until a list's marker fits: at size 14 it is at least 13, even if
        // the style asks for 10. The tab stop at the same distance makes the text after the marker
        // begin where the following lines begin.
        m_hang = std::max(m_hang, std::round(kMarker * font.size));
        option.setTabArray({ m_hang });
    }
    m_layout.setTextOption(option);
    m_layout.setFont(fontOf(first));
    m_layout.setText(line);
    m_layout.setFormats(formats);
    // Keeps the shaped text after the layout has ended, so that drawing and asking for glyphs need
    // not shape it again.
    m_layout.setCacheEnabled(true);
    m_rightToLeft = line.isRightToLeft();
    // An empty line counts as a gap only when the style already sets space after it and no block
    // surrounds it. At size 14 it takes 10 instead of 20.
    m_isGap = line.isEmpty() && m_style->spacingAfter > 0 && m_style->blocks.empty();
    m_leastLineHeight = std::round(kLeading * font.size * (m_isGap ? kGap : 1));
}

double TextParagraph::lineHeight(const QTextLine& line) const
{
    // A gap ignores the height of its font, which would otherwise stretch it back to a full line.
    return m_isGap ? m_leastLineHeight : std::max(m_leastLineHeight, std::ceil(line.height()));
}

double TextParagraph::layOut(double width)
{
    // A single line that has room stays as it is. Most cells of a table are: asking for their widths has laid them out.
    const bool isLine = m_lineTops.size() == 2 && !m_rightToLeft;
    // Two tops mean one line: its top and its bottom. Text from right to left is excluded, since
    // its place depends on the width it was laid out for.
    if (isLine && m_style->firstLineIndent + m_layout.lineAt(0).naturalTextWidth() <= width)
        return m_lineTops.back() + std::round(m_style->spacingAfter);

    m_lineTops.clear();
    double top = 0;
    m_layout.beginLayout();
    for (QTextLine line = m_layout.createLine(); line.isValid(); line = m_layout.createLine()) {
        const double indent = m_style->firstLineIndent + (m_lineTops.empty() ? 0 : m_hang);
        // Indents can exceed a narrow column, so the width is held at 1 or more.
        line.setLineWidth(std::max(1.0, width - indent));
        const double height = lineHeight(line);
        // The line is centred in its height: 17 within 20 is moved down by 2. Text from right to
        // left starts at 0 with the indent already taken from its width, so the indent shows on
        // the right.
        line.setPosition({ m_rightToLeft ? 0 : indent, top + std::round((height - line.height()) / 2) });
        m_lineTops.push_back(top);
        top += height;
    }
    m_layout.endLayout();
    // With the bottom as an extra entry, the height of any line is the next top minus its own.
    m_lineTops.push_back(top);
    return top + std::round(m_style->spacingAfter);
}

TextPiece::Widths TextParagraph::widths()
{
    // So wide that no line has to wrap. It leaves the paragraph laid out for this width, so
    // `layOut` must follow with the real one before anything is drawn.
    layOut(1e6);
    const double indent = m_style->firstLineIndent + std::max(0.0, m_hang);
    return { std::ceil(m_layout.minimumWidth()) + indent, std::ceil(m_layout.maximumWidth()) + indent };
}

void TextParagraph::drawGround(QPainter& painter, const QPointF& at) const
{
    painter.setPen(Qt::NoPen);
    for (const auto& [range, color] : m_grounds) {
        std::vector<QRectF> rects;
        addRects(range, at, rects);
        painter.setBrush(color);
        for (const QRectF& rect : rects)
            painter.drawRoundedRect(rect, 4, 4);
    }
}

void TextParagraph::drawText(QPainter& painter, const QPointF& at, const std::vector<InkedRange>& inked) const
{
    QList<QTextLayout::FormatRange> selections;
    for (const auto& [wanted, ink] : inked) {
        // Cut to the laid-out text, not to `range`, which may include the line break that the
        // layout does not have.
        const TextRange common = wanted.intersection({ range.at, m_layout.text().size() });
        if (common.isEmpty())
            continue;
        QTextCharFormat format;
        format.setForeground(ink);
        selections.append({ int(common.at - range.at), int(common.length), format });
    }
    painter.setPen(m_ink);
    const QRectF clip = painter.hasClipping() ? painter.clipBoundingRect() : QRectF();
    m_layout.draw(&painter, at, selections, clip);
}

qsizetype TextParagraph::indexAt(const QPointF& point) const
{
    int number = 0;
    // A point above the paragraph gives the first line, one below it the last, because the loop
    // stops before running past the lines.
    while (number + 1 < m_layout.lineCount() && m_lineTops[size_t(number) + 1] <= point.y())
        ++number;
    return range.at + m_layout.lineAt(number).xToCursor(point.x());
}

void TextParagraph::addRects(const TextRange& wanted, const QPointF& at, std::vector<QRectF>& rects) const
{
    const TextRange own = wanted.intersection({ range.at, m_layout.text().size() });
    if (own.isEmpty())
        return;
    const TextRange inside { own.at - range.at, own.length };
    for (int number = m_layout.lineForTextPosition(int(inside.at)).lineNumber(); number < m_layout.lineCount();
         ++number) {
        const QTextLine line = m_layout.lineAt(number);
        const TextRange part = inside.intersection({ line.textStart(), line.textLength() });
        // Lines follow the order of the text and the first one holds the start of the range, so
        // the first line without a share ends the search.
        if (part.isEmpty())
            break;
        const double top = m_lineTops[size_t(number)];
        const double height = m_lineTops[size_t(number) + 1] - top;
        QRectF joined;
        // In mixed directions, a continuous range can lie in separate places on one line, so the
        // boxes come from the glyphs. Boxes at most 1 apart are joined: 0 to 40 and 40.5 to 80
        // become one, 0 to 40 and 60 to 80 stay two.
        for (const QGlyphRun& run : line.glyphRuns(int(part.at), int(part.length))) {
            const QRectF box(run.boundingRect().left(), top, run.boundingRect().width(), height);
            const bool touches =
                !joined.isNull() && box.left() <= joined.right() + 1 && box.right() >= joined.left() - 1;
            if (!touches && !joined.isNull())
                rects.push_back(joined.translated(at));
            joined = touches ? joined.united(box) : box;
        }
        if (!joined.isNull())
            rects.push_back(joined.translated(at));
    }
}
