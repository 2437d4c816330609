#include "panel/controls/Label.h"

#include <cmath>

#include <QPainter>
#include <QTextLayout>

#include "panel/look/Appearances.h"
#include "panel/look/Fonts.h"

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
    setWordWrap(lines != 1);     // the height then depends on the width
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
    const QMargins margins = contentsMargins();
    const int text = m_maxLines == 0 ? std::min(naturalWidth(), kComfortableWidth) : naturalWidth();
    const int width = text + margins.left() + margins.right();
    return { width, heightForWidth(width) };
}

QSize Label::minimumSizeHint() const
{
    const bool shrinks = m_yields || m_maxLines != 1;
    return QSize(shrinks ? 0 : naturalWidth(), fontMetrics().height()).grownBy(contentsMargins());
}

int Label::heightForWidth(int width) const
{
    const QMargins margins = contentsMargins();
    return linesAt(width - margins.left() - margins.right()) * fontMetrics().height() + margins.top()
        + margins.bottom();
}

void Label::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setPen(resolved(m_ink, this));
    const QRect room = contentsRect();
    const int lines = linesAt(room.width());
    const int lineHeight = fontMetrics().height();
    const int top =
        room.top() + (alignment() & Qt::AlignTop ? 0 : std::max(0, (room.height() - lines * lineHeight) / 2));
    const auto drawLine = [&](int line, const QString& text, bool cut) {
        const QRect place(room.left(), top + line * lineHeight, room.width(), lineHeight);
        painter.drawText(place, int(alignment() & Qt::AlignHorizontal_Mask) | Qt::AlignVCenter | Qt::TextDontClip,
            cut ? fontMetrics().elidedText(text, Qt::ElideRight, room.width()) : text);
    };
    if (lines == 1) {
        drawLine(0, text(), naturalWidth() > room.width() + 0.5);
        return;
    }
    QTextLayout layout(layoutText(text()), font());
    breakLines(layout, room.width());
    for (int i = 0; i < lines; i++) {
        const QTextLine line = layout.lineAt(i);
        const bool cut = i == lines - 1 && layout.lineCount() > lines;
        drawLine(
            i, layout.text().mid(line.textStart(), cut ? -1 : line.textLength()).remove(QChar::LineSeparator), cut);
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
