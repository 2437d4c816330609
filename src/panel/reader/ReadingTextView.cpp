/*
 * Paints a laid-out text in a scroll area, lights the spoken word and its sentence, and turns
 * mouse, wheel and keys into seeking, selecting and scrolling. TextLayout holds the text and its
 * lines; ScrollMotion moves the scroll bar. setText() makes a new layout, layOut() gives it a
 * width, prepare() readies the part in view, and settle() works on from a timer. When either of
 * the last two moves the visible lines, the scroll position is shifted by the same amount, so the
 * text seems to stand still.
 */
#include "panel/reader/ReadingTextView.h"

#include <cmath>

#include <QClipboard>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QPainter>
#include <QPainterPath>
#include <QScrollBar>

#include "foundation/Tell.h"
#include "panel/look/Appearances.h"
#include "panel/reader/ReadingTextAccess.h"
#include "panel/reader/TextLayout.h"

namespace {

constexpr int kInset = 8;
constexpr double kWheelNotch = 80;     // points for one notch of a mouse wheel
constexpr double kLitMargin = 2;     // how far the light reaches beyond the word
constexpr double kLitRadius = 4;
constexpr double kReadingHeight = 0.3;     // where a word is put that was out of sight

constexpr Color kSelection = SystemColor::kAccent.withAlpha(0.28);

// Joins the rectangles, widened sideways, into one outline, so that a range over several lines is
// filled as a single shape without inner edges.
QPainterPath around(const std::vector<QRectF>& rects, double margin, double radius)
{
    QPainterPath path;
    path.setFillRule(Qt::WindingFill);
    for (const QRectF& rect : rects)
        path.addRoundedRect(rect.adjusted(-margin, 0, margin, 0), radius, radius);
    return path.simplified();
}

}

ReadingTextView::ReadingTextView(QWidget* parent)
    : QAbstractScrollArea(parent)
    , m_layout(std::make_unique<TextLayout>(AttributedText(), Appearance::Light))
    , m_motion(*this)
{
    setFrameShape(QFrame::NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);     // text must not wrap anew when the scroller comes
    setFocusPolicy(Qt::StrongFocus);
    viewport()->setAutoFillBackground(false);
    viewport()->setCursor(Qt::PointingHandCursor);
    ReadingTextAccess::install();

    m_settling.callOnTimeout([this] { settle(); });
    // The value also changes when ScrollMotion sets it; a slider held down tells that the user is
    // dragging. The motion is stopped then, or its next tick would pull the slider away.
    connect(verticalScrollBar(), &QScrollBar::valueChanged, this, [this] {
        if (verticalScrollBar()->isSliderDown()) {
            m_motion.stop();
            tell(onUserScrolled);
        }
    });
}

// Defined here because the header only declares TextLayout, and unique_ptr needs the complete type
// to delete it.
ReadingTextView::~ReadingTextView() = default;

const AttributedText& ReadingTextView::text() const
{
    return m_layout->text();
}

// While the view is hidden the text waits to be laid out: the view may yet get another width.
void ReadingTextView::setText(const AttributedText& text)
{
    // The ranges and the motion's target belong to the old text, so they go before the layout is
    // replaced.
    m_word = m_sentence = m_selection = {};
    m_motion.stop();
    m_layout = std::make_unique<TextLayout>(text, Appearances::of(this));
    if (isVisible())
        layOut();
    verticalScrollBar()->setValue(0);
    viewport()->update();
}

void ReadingTextView::layOutIfNeeded()
{
    // Width 0 marks a layout that has not been laid out yet. layOut() keeps to this by setting a
    // width of at least 1, even in a very narrow view.
    if (m_layout->width() == 0)
        layOut();
}

bool ReadingTextView::event(QEvent* event)
{
    if (event->type() == QEvent::PaletteChange) {
        m_layout->setAppearance(Appearances::of(this));
        viewport()->update();
    }
    return QAbstractScrollArea::event(event);
}

double ReadingTextView::textWidth() const
{
    return m_layout->width() + 2 * kInset;
}

// The first visible line stays where it is when the lines break anew.
void ReadingTextView::layOut()
{
    const int top = verticalScrollBar()->value();
    const bool hasPlace = m_layout->width() > 0 && top > 0;
    // The place is remembered as a character, since its line and height may differ after the new
    // wrapping. At the very top there is nothing to remember.
    const qsizetype first = hasPlace ? m_layout->indexAt({ 0, double(top) }) : 0;
    m_layout->setWidth(std::max(1, viewport()->width() - 2 * kInset));
    // Must come before the value is set below: a scroll bar clamps its value to the range it has
    // at that time.
    updateRange();
    if (const auto rects = hasPlace ? m_layout->rects({ first, 1 }) : std::vector<QRectF>(); !rects.empty())
        verticalScrollBar()->setValue(int(rects.front().top()));
    prepare();
    // With an interval of 0 the timer fires on each pass of the event loop until settle() stops
    // it, so input and painting get their turn in between.
    m_settling.start(0);
}

void ReadingTextView::updateRange()
{
    const int height = viewport()->height();
    verticalScrollBar()->setPageStep(height);
    verticalScrollBar()->setSingleStep(int(kWheelNotch / 3));
    // A layout 1000 high in a viewport of 400 scrolls from 0 to 1000 + 16 - 400 = 616. Text that
    // fits gives 0 instead of a negative end.
    verticalScrollBar()->setRange(0, std::max(0, int(m_layout->height()) + 2 * kInset - height));
}

void ReadingTextView::prepare()
{
    // Changing the range or shifting the motion can move the scroll bar, which leads through
    // scrollContentsBy() back here. The flag makes that inner call return at once.
    if (std::exchange(m_preparing, true))
        return;
    const double top = verticalScrollBar()->value() - kInset;
    const double moved = m_layout->prepare(top, top + viewport()->height());
    updateRange();
    if (moved != 0)
        m_motion.shift(moved);
    m_preparing = false;
}

void ReadingTextView::settle()
{
    const double top = verticalScrollBar()->value();
    double above = top;
    // `above` goes in as the scroll position and comes back moved by what changed above it. The
    // range is updated before the shift, so that a grown text has room for the new value.
    if (!m_layout->settle(above))
        m_settling.stop();
    updateRange();
    if (above != top)
        m_motion.shift(above - top);
}

void ReadingTextView::resizeEvent(QResizeEvent*)
{
    layOut();
}

void ReadingTextView::scrollContentsBy(int, int)
{
    prepare();
    viewport()->update();
}

void ReadingTextView::setWord(const std::optional<TextRange>& word)
{
    if (word == m_word)
        return;
    // Called before and after the change: first to clear the light from the old word, then to
    // paint it on the new one.
    repaint(m_word);
    m_word = word;
    repaint(m_word);
}

void ReadingTextView::setSentence(const std::optional<TextRange>& sentence)
{
    if (sentence == m_sentence)
        return;
    repaint(m_sentence);
    m_sentence = sentence;
    repaint(m_sentence);
}

void ReadingTextView::setHighlight(const ReadingHighlight& highlight)
{
    if (highlight == m_highlight)
        return;
    m_highlight = highlight;
    repaint(m_sentence);
    repaint(m_word);
}

bool ReadingTextView::isPainted(const std::optional<TextRange>& range) const
{
    return range && !range->isEmpty() && range->end() <= text().length();
}

void ReadingTextView::repaint(const std::optional<TextRange>& range)
{
    if (!isVisible() || !isPainted(range))
        return;
    // On a display with a fractional scale the edge of what is repainted is a part of a pixel.
    constexpr double kEdge = 1;
    // The light reaches 2 beyond the word on each side and the edge takes 1 more, so a word 40
    // wide has 46 repainted, before rounding outwards to whole pixels.
    for (const QRectF& rect : m_layout->rects(*range))
        viewport()->update(rect.translated(textOrigin())
                               .adjusted(-kLitMargin - kEdge, -kEdge, kLitMargin + kEdge, kEdge)
                               .toAlignedRect());
}

std::optional<Color> ReadingTextView::ground(qsizetype index) const
{
    if (index < 0 || index >= text().length())
        return {};
    // The word is asked before its sentence, in keeping with paintEvent(), where the word's light
    // covers the wash.
    if (isPainted(m_word) && m_word->contains(index))
        return m_highlight.color;
    if (isPainted(m_sentence) && m_sentence->contains(index))
        return m_highlight.sentenceWash();
    return text().at(index).background;
}

std::optional<Color> ReadingTextView::ink(qsizetype index) const
{
    if (index < 0 || index >= text().length())
        return {};
    return isPainted(m_word) && m_word->contains(index) ? m_highlight.ink() : text().at(index).foreground;
}

void ReadingTextView::paintEvent(QPaintEvent* event)
{
    if (text().length() == 0)
        return;
    layOutIfNeeded();
    QPainter painter(viewport());
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(textOrigin());
    // The layout counts from its own top, so the dirty area is moved into its coordinates once the
    // painter has been.
    const QRectF dirty = QRectF(event->rect()).translated(-textOrigin());
    painter.setClipRect(dirty);

    // The order is that of the layers: grounds, sentence wash, selection, word light, and the
    // letters on top so that none of these covers them.
    m_layout->drawGround(painter, dirty.top(), dirty.bottom());
    paintWash(painter);
    paintSelection(painter);
    paintWord(painter);
    std::vector<InkedRange> inked;
    // isPainted() has made sure that the word is not empty and lies within the text, so ink() has
    // a value to dereference.
    if (isPainted(m_word))
        inked.push_back({ *m_word, resolved(*ink(m_word->at), this) });
    m_layout->drawText(painter, dirty.top(), dirty.bottom(), inked);
}

void ReadingTextView::paintWash(QPainter& painter) const
{
    if (isPainted(m_sentence))
        painter.fillPath(
            around(m_layout->rects(*m_sentence), kLitMargin, kLitRadius), resolved(m_highlight.sentenceWash(), this));
}

void ReadingTextView::paintWord(QPainter& painter) const
{
    if (isPainted(m_word))
        painter.fillPath(around(m_layout->rects(*m_word), kLitMargin, kLitRadius), resolved(*ground(m_word->at), this));
}

void ReadingTextView::paintSelection(QPainter& painter) const
{
    if (isPainted(m_selection))
        painter.fillPath(around(m_layout->rects(*m_selection), 0, 0), resolved(kSelection, this));
}

bool ReadingTextView::isOnScreen(const TextRange& range)
{
    // A range beyond the text counts as on screen, so reveal() leaves it alone and the layout is
    // not asked about it.
    if (range.end() > text().length())
        return true;
    layOutIfNeeded();
    // Measured where the motion will end, so a word that a running scroll is about to bring into
    // view does not start another.
    const double top = m_motion.destination() - kInset;
    for (const QRectF& rect : m_layout->rects(range)) {
        if (rect.top() < top || rect.bottom() > top + viewport()->height())
            return false;
    }
    return true;
}

void ReadingTextView::reveal(const TextRange& range)
{
    // isOnScreen() goes first because it also lays out the text. It answers false only after
    // finding a rectangle outside the view, so front() below has one to return.
    if (isOnScreen(range) || range.isEmpty())
        return;
    const double top = m_layout->rects(range).front().top() + kInset;
    // In a viewport 600 high, a word at 1000 gives 1008 - 180 = 828, which puts it 180 below the
    // top edge. A hidden view jumps there without animation.
    m_motion.moveTo(std::round(top - kReadingHeight * viewport()->height()), isVisible());
}

void ReadingTextView::scroll(double distance)
{
    m_motion.moveBy(distance);
    // Only scrolling by the user is told; reveal() moves the view silently, so following the voice
    // does not look like the user's doing.
    tell(onUserScrolled);
}

void ReadingTextView::wheelEvent(QWheelEvent* event)
{
    event->accept();
    // Qt reports 120 for one notch, positive when the wheel turns away from the user. So -120
    // scrolls 80 down, and finer devices give a matching part of it.
    if (event->angleDelta().y() != 0)
        scroll(-event->angleDelta().y() / 120.0 * kWheelNotch);
}

void ReadingTextView::keyPressEvent(QKeyEvent* event)
{
    switch (event->key()) {
    case Qt::Key_Space:
    case Qt::Key_Escape:
    case Qt::Key_Left:
    case Qt::Key_Right:
        return event->ignore();     // the panel answers these keys
    case Qt::Key_Down:
        return scroll(kWheelNotch / 2);
    case Qt::Key_Up:
        return scroll(-kWheelNotch / 2);
    case Qt::Key_PageDown:
        return scroll(0.9 * viewport()->height());
    case Qt::Key_PageUp:
        return scroll(-0.9 * viewport()->height());
    case Qt::Key_End:
        // The full range is at least as far as the end can be, and the motion clamps the target.
        return scroll(verticalScrollBar()->maximum());
    case Qt::Key_Home:
        return scroll(-verticalScrollBar()->maximum());
    default:
        break;
    }
    if (event->matches(QKeySequence::SelectAll)) {
        m_selection = TextRange { 0, text().length() };
        viewport()->update();
    } else if (event->matches(QKeySequence::Copy) && m_selection) {
        QGuiApplication::clipboard()->setText(text().text().mid(m_selection->at, m_selection->length));
    } else {
        event->ignore();
    }
}

QPointF ReadingTextView::textOrigin() const
{
    // Unscrolled, the text starts at (8, 8); scrolled by 100, at (8, -92). Adding this leads from
    // layout to viewport coordinates, subtracting it leads back.
    return { kInset, double(kInset - verticalScrollBar()->value()) };
}

qsizetype ReadingTextView::indexAt(const QPointF& point)
{
    layOutIfNeeded();
    return m_layout->indexAt(point - textOrigin());
}

QRect ReadingTextView::place(const TextRange& range)
{
    layOutIfNeeded();
    QRectF place;
    for (const QRectF& rect : m_layout->rects(range))
        place |= rect;
    return place.translated(textOrigin()).toAlignedRect();
}

// A click on the text seeks; one below it begins a selection.
void ReadingTextView::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    const qsizetype index = indexAt(event->position());
    // Any press drops the old selection. The new one starts empty, which isPainted() rejects, so a
    // click without a drag shows nothing.
    if (std::exchange(m_selection, std::nullopt))
        viewport()->update();
    if (index < text().length() && onClickChar)
        onClickChar(index);
    else
        m_selection = TextRange { index, 0 };
}

void ReadingTextView::mouseMoveEvent(QMouseEvent* event)
{
    if (!m_selection)
        return;
    const qsizetype index = indexAt(event->position());
    // The selection runs from the pointer to the end of the text: at character 60 of 100 it is 40
    // long.
    m_selection = TextRange { index, text().length() - index };
    viewport()->update();
}
