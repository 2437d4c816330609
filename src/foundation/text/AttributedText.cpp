/*
 * Keeps a text beside runs that cover it in order and without gaps, so that a binary search finds
 * the attributes at an index.
 */
#include "foundation/text/AttributedText.h"

#include <algorithm>

void AttributedText::append(const QString& text, const TextAttributes& attributes)
{
    // Measured before the text grows: "cde" behind "ab" gets { 2, 3 }.
    const TextRange range { length(), text.size() };
    m_text += text;
    extend(range, attributes);
}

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

size_t AttributedText::indexOfRun(qsizetype index) const
{
    const auto after = std::upper_bound(
        m_runs.begin(), m_runs.end(), index, [](qsizetype at, const Run& run) { return at < run.range.at; });
    // The run before the first one that begins after the index holds it; this needs a run and an
    // index of at least 0.
    return size_t(after - m_runs.begin()) - 1;
}

std::vector<AttributedText::Run> AttributedText::runs(const TextRange& wanted) const
{
    const TextRange range = wanted.intersection({ 0, length() });
    std::vector<Run> found;
    if (range.isEmpty())
        return found;
    // With runs over 0-3 and 3-7, the range { 2, 3 } gives { 2, 1 } and { 3, 2 }.
    for (size_t i = indexOfRun(range.at); i < m_runs.size() && m_runs[i].range.at < range.end(); ++i)
        found.push_back({ m_runs[i].range.intersection(range), m_runs[i].attributes });
    return found;
}
