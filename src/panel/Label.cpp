/*
 * Measures and paints plain text in place of QLabel's own drawing, so that a label can wrap, stop
 * at a number of lines and cut the rest. sizeHint, heightForWidth and paintEvent all count lines
 * through linesAt; if one of them counted differently, the height a layout grants would not match
 * what is drawn. A line limit of 0 means no limit.
 */
#include "panel/Label.h"

#include <cmath>

#include <QPainter>
#include <QTextLayout>

#include "panel/Appearances.h"
#include "panel/Fonts.h"

namespace {

constexpr int kComfortableWidth = 320;

// A layout needs its own sign for the end of a line.
QString layoutText(QString text)
{
    return text.replace('\n', QChar::LineSeparator);
}

void breakLines(QTextLayout& layout, double width)
{
    QTextOption option;
    // A word wider than the line is broken inside it. The lines get a width but no position, as
    // paintEvent places them itself.
    option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    layout.setTextOption(option);
    layout.beginLayout();
    for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine())
        line.setLineWidth(width);
    layout.endLayout();
}

}

Label::Label(const QString& text, const TextFont& font, const Color& ink, QWidget* parent)
    : QLabel(text, parent)
    , m_ink(ink)
{
    setTextFormat(Qt::PlainText);
    setFont(Fonts::font(font));
}

void Label::setInk(const Color& ink)
{
    m_ink = ink;
    update();
}

void Label::setMaxLines(int lines)
{
    m_maxLines = lines;
    QSizePolicy policy = sizePolicy();
    // Layouts ask for heightForWidth when the policy says so; a single line is equally high at any
    // width.
    policy.setHeightForWidth(lines != 1);
    setSizePolicy(policy);
    updateGeometry();
}

void Label::setYields(bool yields)
{
    m_yields = yields;
    updateGeometry();
}

int Label::naturalWidth() const
{
    double widest = 0;
    for (const QString& line : text().split('\n'))
        widest = std::max(widest, QFontMetricsF(font()).horizontalAdvance(line));
    return int(std::ceil(widest));
}

int Label::linesAt(int width) const
{
    // Half a point too much is no reason for another line.
    if (m_maxLines == 1 || (naturalWidth() <= width + 0.5 && !text().contains('\n')))
        return 1;
    QTextLayout layout(layoutText(text()), font());
    breakLines(layout, width);
    return m_maxLines > 0 ? std::min(m_maxLines, layout.lineCount()) : layout.lineCount();
}

QSize Label::sizeHint() const
{
    // A text 900 wide asks for 320 and the height it takes there if its lines are unlimited;
    // otherwise it asks for the full 900.
    const int width = m_maxLines == 0 ? std::min(naturalWidth(), kComfortableWidth) : naturalWidth();
    return { width, heightForWidth(width) };
}

QSize Label::minimumSizeHint() const
{
    // m_yields matters to one-line labels alone, as the others can shrink anyway.
    const bool shrinks = m_yields || m_maxLines != 1;
    return { shrinks ? 0 : naturalWidth(), fontMetrics().height() };
}

int Label::heightForWidth(int width) const
{
    return linesAt(width) * fontMetrics().height();
}

void Label::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setPen(resolved(m_ink, this));
    const int lines = linesAt(width());
    const int lineHeight = fontMetrics().height();
    // Two lines of 14 in a height of 40 start at (40 - 28) / 2 = 6. If the lines need more than
    // the height, they start at 0, so the first stays in view.
    const double top = alignment() & Qt::AlignTop ? 0 : std::max(0, (height() - lines * lineHeight) / 2);
    const int across = int(alignment() & Qt::AlignHorizontal_Mask);
    if (lines == 1) {
        const QString shown = naturalWidth() > width() + 0.5 ? fontMetrics().elidedText(text(), Qt::ElideRight, width()) : text();
        painter.drawText(QRectF(0, top, width(), lineHeight), across | Qt::AlignVCenter | Qt::TextDontClip, shown);
        return;
    }
    QTextLayout layout(layoutText(text()), font());
    breakLines(layout, width());
    for (int i = 0; i < lines; i++) {
        const QTextLine line = layout.lineAt(i);
        // With a limit of 2 and a layout of 4 lines, the line at index 1 is cut: it takes the text
        // from its start to the very end, and elidedText fits that to the width.
        const bool cut = i == lines - 1 && layout.lineCount() > lines;
        const QString rest = layout.text().mid(line.textStart(), cut ? -1 : line.textLength()).remove(QChar::LineSeparator);
        painter.drawText(QRectF(0, top + i * lineHeight, width(), lineHeight), across | Qt::AlignVCenter | Qt::TextDontClip,
            cut ? fontMetrics().elidedText(rest, Qt::ElideRight, width()) : rest);
    }
}

WrappingLabel::WrappingLabel(const QString& text, const TextFont& font, const Color& ink, QWidget* parent)
    : Label(text, font, ink, parent)
{
    setMaxLines(0);
}

YieldingLabel::YieldingLabel(const QString& text, const TextFont& font, const Color& ink, QWidget* parent)
    : Label(text, font, ink, parent)
{
    setMaxLines(2);
}
