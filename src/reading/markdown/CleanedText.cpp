/*
 * Translates positions between the spoken and the displayed text through segments, stretches of
 * equal length that stand in both. Text that stands on one side only lies in the gaps between
 * them. The lookups are binary searches, so the segments have to ascend on both sides.
 */
#include "reading/markdown/Markdown.h"

#include <algorithm>

namespace {

using Segment = CleanedText::Segment;

// The first segment that ends after the position on one side.
auto firstEndingAfter(const std::vector<Segment>& map, qsizetype Segment::*side, qsizetype position)
{
    return std::partition_point(
        map.begin(), map.end(), [=](const Segment& segment) { return segment.*side + segment.length <= position; });
}

}

std::optional<TextRange> CleanedText::displayRange(const TextRange& range) const
{
    const auto segment = firstEndingAfter(map, &Segment::spoken, range.at);
    if (segment == map.end() || segment->spoken > range.at)
        return std::nullopt;
    // The result stops with its segment: where one of length 5 is spoken at 10 and displayed at
    // 14, a range of 8 from 12 becomes 3 characters from 16.
    const qsizetype within = range.at - segment->spoken;
    return TextRange { segment->display + within, std::min(segment->length - within, range.length) };
}

// Also covers what is only displayed between its first and last segment.
std::optional<TextRange> CleanedText::displaySpan(const TextRange& range) const
{
    const auto first = firstEndingAfter(map, &Segment::spoken, range.at);
    const auto end =
        std::partition_point(first, map.end(), [&](const Segment& segment) { return segment.spoken < range.end(); });
    if (first == end)
        return std::nullopt;
    const Segment& last = *std::prev(end);
    const qsizetype from = first->display + std::max<qsizetype>(0, range.at - first->spoken);
    qsizetype to = last.display + std::min(last.length, range.end() - last.spoken);
    while (to > from && display.text()[to - 1].isSpace())
        --to;
    return to > from ? std::optional(TextRange { from, to - from }) : std::nullopt;
}

std::optional<qsizetype> CleanedText::spokenIndex(qsizetype index) const
{
    const auto segment = firstEndingAfter(map, &Segment::display, index);
    if (segment == map.end())
        return std::nullopt;
    // An index in a gap moves on to the start of the next segment.
    return segment->spoken + std::max<qsizetype>(0, index - segment->display);
}
