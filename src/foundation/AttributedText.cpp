/*
 * Keeps a text together with runs of attributes that cover it from start to end without gaps or
 * overlaps. Appending and changing both build their runs through extend, which joins equal
 * neighbours, so two adjoining runs always differ. Lookups rely on the runs being sorted by
 * position and search them by halves.
 */
#include "foundation/AttributedText.h"

#include <algorithm>

void AttributedText::append(const QString& text, const TextAttributes& attributes)
{
    // Taken before the text grows, since the range starts at the old end.
    const TextRange range { length(), text.size() };
    m_text += text;
    extend(range, attributes);
}

void AttributedText::append(const AttributedText& other)
{
    const qsizetype start = length();
    m_text += other.m_text;
    // The runs are copied first because `other` may be this very object, whose list grows inside
    // the loop.
    for (const Run& run : std::vector(other.m_runs))
        extend({ start + run.range.at, run.range.length }, run.attributes);
}

// The range must begin where the last run ends: when the attributes match, only the length is
// added and the start is not looked at.
void AttributedText::extend(const TextRange& range, const TextAttributes& attributes)
{
    if (range.isEmpty())
        return;
    if (!m_runs.empty() && m_runs.back().attributes == attributes)
        m_runs.back().range.length += range.length;
    else
        m_runs.push_back({ range, attributes });
}

const TextAttributes& AttributedText::at(qsizetype index) const
{
    return m_runs[indexOfRun(index)].attributes;
}

// Finds the last run that starts at or before the index. With runs at 0, 5 and 9, index 5 finds
// the run at 9 as the first one after it, and one less is run 1. There must be at least one run,
// and the index must not be negative.
size_t AttributedText::indexOfRun(qsizetype index) const
{
    const auto after = std::upper_bound(m_runs.begin(), m_runs.end(), index,
        [](qsizetype at, const Run& run) { return at < run.range.at; });
    return size_t(after - m_runs.begin()) - 1;
}

std::vector<AttributedText::Run> AttributedText::runs(const TextRange& wanted) const
{
    const TextRange range = wanted.intersection({ 0, length() });
    std::vector<Run> found;
    if (range.isEmpty())
        return found;
    for (size_t i = indexOfRun(range.at); i < m_runs.size() && m_runs[i].range.at < range.end(); ++i)
        found.push_back({ m_runs[i].range.intersection(range), m_runs[i].attributes });
    return found;
}

void AttributedText::change(const TextRange& wanted, const std::function<void(TextAttributes&)>& change)
{
    const TextRange range = wanted.intersection({ 0, length() });
    if (range.isEmpty())
        return;

    // Rebuild only the runs that meet the range and their two neighbours, which may become equal to them.
    const size_t first = indexOfRun(std::max<qsizetype>(0, range.at - 1));
    // The end is the first index after the range, thus in the right neighbour; at the end of the
    // text there is none, and the last character stands in.
    const size_t last = indexOfRun(std::min(length() - 1, range.end()));
    const TextRange touched { m_runs[first].range.at, m_runs[last].range.end() - m_runs[first].range.at };

    AttributedText rebuilt;
    for (const Run& run : runs({ touched.at, range.at - touched.at }))
        rebuilt.extend(run.range, run.attributes);
    // These runs are copies, so the callback changes nothing in m_runs until the rebuilt ones
    // replace the old. With A at 0–4, B at 4–8 and A at 8–12, turning B into A leaves one run of
    // 12.
    for (Run& run : runs(range)) {
        change(run.attributes);
        rebuilt.extend(run.range, run.attributes);
    }
    for (const Run& run : runs({ range.end(), touched.end() - range.end() }))
        rebuilt.extend(run.range, run.attributes);

    const auto at = m_runs.erase(m_runs.begin() + ptrdiff_t(first), m_runs.begin() + ptrdiff_t(last) + 1);
    m_runs.insert(at, rebuilt.m_runs.begin(), rebuilt.m_runs.end());
}
