#pragma once

#include <optional>
#include <span>
#include <vector>

#include <QString>

#include "foundation/text/TextRange.h"

// What Markdown writes inside a line. All searches take one pass, however many marks stay open: selected text may be
// anything, a program of a million characters on one line included.
namespace Markup {

// The same mark before and after a text.
struct Mark {
    // Whether the mark counts between the unit outside and the one inside; the null character at the text's ends.
    using Edge = bool (*)(QChar outside, QChar inside);

    QStringView text;
    Edge edge;
    qsizetype fewest = 1;     // units between the two
};

inline bool anywhere(QChar, QChar)
{
    return true;
}

// Finds the marked texts of a line from left to right. Of two that begin at one place, the earlier mark's counts.
class Search {
public:
    Search(const QString& text, std::span<const Mark> marks);

    struct Match {
        size_t mark = 0;     // its place in the list
        TextRange whole;
        TextRange inner;
    };

    // The first one that begins there or later. Ask in ascending order.
    std::optional<Match> next(qsizetype from);

private:
    struct State {
        std::optional<Match> next;
        qsizetype closing = 0;
    };

    std::optional<Match> find(size_t mark, qsizetype from);
    qsizetype findClosing(const Mark& mark, qsizetype from) const;
    QChar at(qsizetype index) const { return index >= 0 && index < m_text.size() ? m_text[index] : QChar(); }

    const QString& m_text;
    const std::span<const Mark> m_marks;
    std::vector<State> m_states;
};

// Each marked text without its marks.
QString without(std::span<const Mark> marks, const QString& text);

// A block of code as it is read: its language alone.
QString codeAnnouncement(const QString& language);

// Images and links as their texts.
QString withoutTargets(const QString& text);

// Each bare web address as the stand-in. It ends before the marks that close its sentence, bracket or quotation.
QString withoutAddresses(const QString& text, const QString& standIn);

}
