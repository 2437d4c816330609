/*
 * Cuts a text into pieces, one under the other, and builds the costly layout of a piece only when
 * it is looked at, pointed at or measured. Until then a height guessed from the character count
 * stands in for it. Every changed height goes through `setHeight`, which shortens the run of valid
 * tops, and `top` extends that run again on demand. `prepare` comes before drawing, because it
 * lays out the visible pieces and reports how far their corrected heights pushed the text;
 * `settle` replaces the remaining guesses bit by bit.
 */
#include "panel/reader/TextLayout.h"

#include <algorithm>
#include <cmath>

#include <QElapsedTimer>
#include <QPainter>

TextLayout::TextLayout(AttributedText text, Appearance appearance)
    : m_text(std::move(text))
    , m_appearance(appearance)
{
    // The ranges follow each other without gaps, in the order of the text; `itemOf` relies on that
    // for its binary search.
    for (const TextRange& range : TextPieces::cut(m_text, { 0, m_text.length() }))
        m_items.push_back({ .range = range, .stack = {} });
    m_tops.resize(m_items.size() + 1);
}

// The colours are part of what is laid out; the heights stay.
void TextLayout::setAppearance(Appearance appearance)
{
    if (std::exchange(m_appearance, appearance) != appearance)
        dropAll();
}

void TextLayout::setWidth(double width)
{
    if (width == m_width)
        return;
    m_width = width;
    dropAll();
    m_settled = 0;
    m_knownTops = 0;
    for (Item& item : m_items) {
        item.measured = false;
        item.height = guessedHeight(item);
    }
}

double TextLayout::guessedHeight(const Item& item) const
{
    const double size = m_text.at(item.range.at).font.size;
    // A character is taken to be half as wide as the font size. 1000 characters of size 14 in a
    // width of 700 give 10 lines, and 10 * 1.42 * 14 rounds to a height of 199.
    const double lines = std::ceil(double(item.range.length) * 0.5 * size / std::max(1.0, m_width));
    return std::round(lines * 1.42 * size);
}

double TextLayout::top(size_t item) const
{
    for (; m_knownTops < item; ++m_knownTops)
        m_tops[m_knownTops + 1] = m_tops[m_knownTops] + m_items[m_knownTops].height;
    return m_tops[item];
}

double TextLayout::height() const
{
    return top(m_items.size());
}

size_t TextLayout::itemAt(double y) const
{
    top(m_items.size());
    // Leaving out the first and the last top clamps the answer: a `y` above the text gives the
    // first item, one below it the last. With tops 0, 20 and 50, a `y` of 20 already belongs to
    // item 1.
    const auto below = std::upper_bound(m_tops.begin() + 1, m_tops.end() - 1, y);
    return size_t(below - m_tops.begin()) - 1;
}

size_t TextLayout::itemOf(qsizetype index) const
{
    const auto after = std::upper_bound(
        m_items.begin() + 1, m_items.end(), index, [](qsizetype at, const Item& item) { return at < item.range.at; });
    return size_t(after - m_items.begin()) - 1;
}

void TextLayout::setHeight(size_t item, double height)
{
    m_items[item].measured = true;
    if (m_items[item].height == height)
        return;
    m_items[item].height = height;
    // The item's own top does not depend on its height, so it stays valid; only the tops after it
    // must be summed again.
    m_knownTops = std::min(m_knownTops, item);
}

TextStack& TextLayout::laidOut(size_t number)
{
    Item& item = m_items[number];
    if (!item.stack) {
        item.stack = std::make_unique<TextStack>(m_text, item.range, m_appearance);
        setHeight(number, item.stack->layOut(m_width));
        m_inUse.push_back(number);
    }
    return *item.stack;
}

double TextLayout::prepare(double from, double to)
{
    if (m_items.empty())
        return 0;
    double moved = 0;
    // New heights shift the stretch by `moved`, which can bring other items into it, so this
    // repeats until a pass changes no height. It ends because an item that has its stack keeps its
    // height.
    for (bool grew = true; grew;) {
        grew = false;
        for (size_t number = itemAt(from + moved); number < m_items.size() && top(number) < to + moved; ++number) {
            const double before = m_items[number].height;
            laidOut(number);
            const double growth = m_items[number].height - before;
            grew = grew || growth != 0;
            // Only an item that begins above the stretch pushes the text at `from`. If it was
            // guessed at 50 and turns out 80, the stretch follows it down by 30.
            if (top(number) < from + moved)
                moved += growth;
        }
    }
    dropUnused(from + moved, to + moved);
    return moved;
}

void TextLayout::dropAll()
{
    for (const size_t number : m_inUse)
        m_items[number].stack.reset();
    m_inUse.clear();
}

void TextLayout::dropUnused(double from, double to)
{
    // One more stretch is kept on either side, so that short scrolls find their pieces laid out.
    // For 800 to 1400, what meets 200 to 2000 stays.
    const double margin = to - from;
    std::erase_if(m_inUse, [&](size_t number) {
        const bool near = top(number + 1) > from - margin && top(number) < to + margin;
        if (!near)
            m_items[number].stack.reset();
        return !near;
    });
}

bool TextLayout::settle(double& above)
{
    constexpr int kMilliseconds = 4;
    QElapsedTimer time;
    time.start();
    for (; m_settled < m_items.size(); ++m_settled) {
        Item& item = m_items[m_settled];
        if (item.measured)
            continue;
        // The clock is read between pieces, so a single piece may overrun the limit. `m_settled`
        // keeps the place for the next call.
        if (time.elapsed() >= kMilliseconds)
            return true;
        const double before = item.height;
        const bool isAbove = top(m_settled) < above;
        // This stack is thrown away at once and only its height stays, so measuring a long text
        // does not fill the memory with layouts.
        setHeight(m_settled, TextStack(m_text, item.range, m_appearance).layOut(m_width));
        if (isAbove)
            above += item.height - before;
    }
    return false;
}

std::vector<QRectF> TextLayout::rects(const TextRange& range)
{
    std::vector<QRectF> rects;
    if (m_items.empty())
        return rects;
    for (size_t number = itemOf(range.at); number < m_items.size() && m_items[number].range.at < range.end();
         ++number) {
        const TextStack& stack = laidOut(number);
        stack.addRects(range, { 0, top(number) }, rects);
    }
    return rects;
}

qsizetype TextLayout::indexAt(const QPointF& point)
{
    if (m_items.empty() || point.y() >= height())
        return m_text.length();
    const size_t number = itemAt(point.y());
    const TextStack& stack = laidOut(number);
    return stack.indexAt(point - QPointF(0, top(number)));
}

void TextLayout::drawGround(QPainter& painter, double from, double to)
{
    for (size_t number = itemAt(from); number < m_items.size() && top(number) < to; ++number)
        laidOut(number).drawGround(painter, { 0, top(number) });
}

void TextLayout::drawText(QPainter& painter, double from, double to, const std::vector<InkedRange>& inked)
{
    for (size_t number = itemAt(from); number < m_items.size() && top(number) < to; ++number)
        laidOut(number).drawText(painter, { 0, top(number) }, inked);
}
