/*
 * Turns Markdown into plain text in a chain of passes, each taking a whole string and returning a
 * new one. Code goes first, replaced by what is said for it, then link targets, line marks, paired
 * marks and tags. Bare addresses and leftover marks come last. Many passes count on what an
 * earlier one has removed, so their order matters.
 */
#include "platform/text/Unicode.h"
#include "reading/markdown/Markdown.h"
#include "reading/markdown/Markup.h"

using platform::unicode::Regex;

namespace {

// Each block between two fences as its announcement.
QString withoutFencedCode(const QString& text)
{
    constexpr QStringView kFence = u"```";
    static const Regex language(R"(^[ \t]*+([A-Za-z0-9_+-]*))");
    QString said;
    qsizetype copied = 0;
    for (qsizetype opening = text.indexOf(kFence); opening >= 0; opening = text.indexOf(kFence, copied)) {
        const qsizetype inner = opening + kFence.size();
        const qsizetype closing = text.indexOf(kFence, inner);
        if (closing < 0)
            break;
        // Both parts of the pattern may be empty, so it matches any block, with or without a
        // language. The group's place counts from `inner`.
        const Regex::Group name = (*language.first(text.sliced(inner, closing - inner)))[1];
        said += QStringView(text).sliced(copied, opening - copied);
        said += Markup::codeAnnouncement(text.sliced(inner + name.at, name.length));
        copied = closing + kFence.size();
    }
    return said += QStringView(text).sliced(copied);
}

QString withoutCode(const QString& text)
{
    static const Regex indented(R"((?:^(?:[ ]{4}|\t)[^\n]*+\n?){2,})", Regex::AnchorsMatchLines);
    static const Regex span(R"(`([^`\n]++)`)");

    // Two or more indented lines in a row make one announcement; a single one stays text.
    const QString said = indented.replaced(withoutFencedCode(text), Markup::codeAnnouncement({}));
    return span.replaced(
        said, [&](const Regex::Match& match) { return Markdown::spokenCode(said.mid(match[1].at, match[1].length)); });
}

// Only the inner side decides: in "2 * 3" a space follows the star, so it opens nothing.
bool besidesText(QChar, QChar inside)
{
    return !inside.isNull() && !inside.isSpace();
}

QString withoutMarks(const QString& text)
{
    static constexpr Markup::Mark struck[] { { u"~~", Markup::anywhere, 0 } };
    static constexpr Markup::Mark bold[] { { u"**", Markup::anywhere, 0 }, { u"__", Markup::anywhere, 0 } };
    static constexpr Markup::Mark italic[] { { u"*", besidesText, 0 }, { u"_", besidesText, 0 } };
    // Double marks go before single ones: run first, the italic pass would make "*a*" of "**a**".
    return Markup::without(italic, Markup::without(bold, Markup::without(struck, text)));
}

// Behind the last ">" nothing can be a tag; looking there for one would take a pass for each "<".
QString withoutTags(const QString& text)
{
    static const Regex tag("<[^>]+>");
    // Without any ">" this is 0, and the whole text passes through `mid` unsearched.
    const qsizetype end = text.lastIndexOf(u'>') + 1;
    return tag.replaced(text.left(end), QString(" ")) + text.mid(end);
}

struct Replacement {
    Regex pattern;
    QString by;
};

QString replaced(QString text, const std::vector<Replacement>& replacements)
{
    for (const auto& [pattern, by] : replacements)
        text = pattern.replaced(text, by);
    return text;
}

// A mark at the start of a line, with the white space before it. White space before no such mark is passed over as a
// whole: begun anew at each of its lines, the search would take a pass for each.
class LineMark {
public:
    explicit LineMark(const QString& mark)
        : m_pattern(R"(^\s*+()" + mark + R"()|^\s++)", Regex::AnchorsMatchLines)
    {
    }

    QString replaced(const QString& text, const QString& by) const
    {
        // Group 1 is unset when only white space matched, which then goes back unchanged.
        return m_pattern.replaced(text, [&](const Regex::Match& match) {
            return match[1].at >= 0 ? by : text.sliced(match[0].at, match[0].length);
        });
    }

private:
    Regex m_pattern;
};

QString withoutLineMarks(const QString& text)
{
    static const std::vector<Replacement> nearTheEdge {
        { Regex(R"(\n{3,})"), "\n\n" },
        { Regex(R"(^\s{0,3}#{1,6}\s+)", Regex::AnchorsMatchLines), "" },
        { Regex(R"(^\s{0,3}>\s?)", Regex::AnchorsMatchLines), "" },
    };
    static const LineMark item(R"((?:[-*+•]|\d++[.)])\s+)");
    // Group 1 is the bracket that LineMark puts around the mark, so `\2` is the rule's first
    // character: "---" becomes a space, "-*-" stays.
    static const LineMark rule(R"(([-*_])\s*+\2\s*+\2[-*_\s]*$)");
    return rule.replaced(item.replaced(replaced(text, nearTheEdge), ""), " ");
}

}

QString Markdown::plain(const QString& text)
{
    static const std::vector<Replacement> leftovers {
        { Regex(R"([|*`#]+)"), " " },
        { Regex(R"([ \t]{2,})"), " " },
        { Regex(R"(\n{3,})"), "\n\n" },
    };
    // Line marks go before paired ones, since withoutMarks would reduce the rule "***" to a lone
    // "*".
    const QString plain = withoutTags(withoutMarks(withoutLineMarks(Markup::withoutTargets(withoutCode(text)))));
    return replaced(Markup::withoutAddresses(plain, " link"), leftovers).replace(QChar::Nbsp, u' ').trimmed();
}
