/*
 * Finds paired marks, link targets and web addresses in a text and copies out what remains. Search
 * keeps one pending match for each mark; `without` asks it for the first, copies the text before
 * it and its inside, and goes on behind it. Places found once are kept and only move forward,
 * which holds the work to one pass.
 */
#include "reading/markdown/Markup.h"

#include <array>

#include "platform/text/Unicode.h"

namespace Markup {

namespace {

// "[text](target)" as its text; the opening is "[", or "![" for an image.
QString withoutTargets(const QString& text, const QString& opening)
{
    QString plain;
    qsizetype copied = 0;
    qsizetype close = 0;
    qsizetype end = 0;
    // A bracket that is no link is passed by one unit, a link as a whole: "see [a](b) now" gives
    // "see a now".
    for (qsizetype at = text.indexOf(opening); at >= 0; at = text.indexOf(opening, std::max(at + 1, copied))) {
        const qsizetype inner = at + opening.size();
        // A "]" found for an earlier opening is still the first one behind this opening unless it
        // lies before `inner`, so it is not looked for again.
        if (close < inner)
            close = text.indexOf(u']', inner);
        // With no "]" left, no later opening can be a link either.
        if (close < 0)
            break;
        if (close + 1 == text.size() || text[close + 1] != u'(')
            continue;
        if (end < close + 2)
            end = text.indexOf(u')', close + 2);
        if (end < 0)
            break;
        plain += QStringView(text).sliced(copied, at - copied);
        plain += QStringView(text).sliced(inner, close - inner);
        copied = end + 1;
    }
    return plain += QStringView(text).sliced(copied);
}

qsizetype lengthOfAddress(QStringView written)
{
    constexpr QStringView kNeverLast = u".,;:!?\"'`*~\u201D\u2019\u00BB\u2026";
    constexpr QStringView kOpening = u"([{<";
    constexpr QStringView kClosing = u")]}>";
    std::array<qsizetype, kClosing.size()> unmatched {};
    for (qsizetype kind = 0; kind < kClosing.size(); ++kind)
        unmatched[size_t(kind)] = written.count(kClosing[kind]) - written.count(kOpening[kind]);
    // Cuts from the back. A closing bracket goes only while its kind has more closing than opening
    // ones: of "/a(b))." the dot and one bracket go, "/a(b)" stays. The slashes of the scheme end
    // the loop at the latest.
    for (;; written.chop(1)) {
        const qsizetype bracket = kClosing.indexOf(written.back());
        if (bracket >= 0 ? unmatched[size_t(bracket)]-- <= 0 : !kNeverLast.contains(written.back()))
            return written.size();
    }
}

}

// Text and marks are only referred to, so both must outlive the search.
Search::Search(const QString& text, std::span<const Mark> marks)
    : m_text(text)
    , m_marks(marks)
    , m_states(marks.size())
{
    for (size_t mark = 0; mark < marks.size(); ++mark)
        m_states[mark].next = find(mark, 0);
}

std::optional<Search::Match> Search::next(qsizetype from)
{
    std::optional<Match> first;
    for (size_t mark = 0; mark < m_marks.size(); ++mark) {
        std::optional<Match>& candidate = m_states[mark].next;
        // An empty candidate is not looked for again: its mark has no match further on.
        if (candidate && candidate->whole.at < from)
            candidate = find(mark, from);
        if (candidate && (!first || candidate->whole.at < first->whole.at))
            first = candidate;
    }
    return first;
}

std::optional<Search::Match> Search::find(size_t index, qsizetype from)
{
    const Mark& mark = m_marks[index];
    qsizetype& closing = m_states[index].closing;
    const qsizetype size = mark.text.size();
    for (qsizetype start = m_text.indexOf(mark.text, from); start >= 0; start = m_text.indexOf(mark.text, start + 1)) {
        const qsizetype inner = start + size;
        if (!mark.edge(at(start - 1), at(inner)))
            continue;
        // What closes an earlier opening also closes this one, unless it lies before it.
        if (closing < inner + mark.fewest)
            closing = findClosing(mark, inner + mark.fewest);
        if (closing < 0)
            return std::nullopt;
        // For "**ab**" at 0, `inner` is 2 and `closing` 4: the whole is 6 long, the inside 2.
        return Match { index, { start, closing + size - start }, { inner, closing - inner } };
    }
    return std::nullopt;
}

qsizetype Search::findClosing(const Mark& mark, qsizetype from) const
{
    // For a closing mark the sides are swapped: outside is the unit after it, inside the one
    // before.
    qsizetype found = m_text.indexOf(mark.text, from);
    while (found >= 0 && !mark.edge(at(found + mark.text.size()), at(found - 1)))
        found = m_text.indexOf(mark.text, found + 1);
    return found;
}

QString without(std::span<const Mark> marks, const QString& text)
{
    Search search(text, marks);
    QString plain;
    qsizetype copied = 0;
    while (const auto match = search.next(copied)) {
        plain += QStringView(text).sliced(copied, match->whole.at - copied);
        plain += QStringView(text).sliced(match->inner.at, match->inner.length);
        copied = match->whole.end();
    }
    return plain += QStringView(text).sliced(copied);
}

QString codeAnnouncement(const QString& language)
{
    return language.isEmpty() ? " Code block. " : " " + language.left(1).toUpper() + language.mid(1) + " code block. ";
}

QString withoutTargets(const QString& text)
{
    // Images go first, so that "[![a](b)](c)" becomes "[a](c)" and then "a". The other way round,
    // the link would end at the image's bracket.
    return withoutTargets(withoutTargets(text, "!["), "[");
}

QString withoutAddresses(const QString& text, const QString& standIn)
{
    using platform::unicode::Regex;
    static const Regex address(R"(https?://\S+)");
    if (!text.contains(u"://"))
        return text;
    return address.replaced(text, [&](const Regex::Match& match) {
        const QStringView written = QStringView(text).sliced(match[0].at, match[0].length);
        return standIn + written.sliced(lengthOfAddress(written)).toString();
    });
}

}
