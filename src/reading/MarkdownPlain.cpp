/*
 * Turns Markdown into text fit to be read aloud. Code is replaced by something sayable first, so
 * that the later steps do not take its characters for markup. Then link targets, line marks,
 * emphasis and tags go, and a last pass clears stray marks and surplus space. Each step works on
 * the string the one before it returned, so their order matters.
 */
#include "platform/text/Unicode.h"
#include "reading/Markdown.h"
#include "reading/Markup.h"

using platform::unicode::Regex;

namespace {

QString withoutCode(const QString& text)
{
    static const Regex fenced(R"(```[ \t]*([A-Za-z0-9_+-]*)[ \t]*\n?([\s\S]*?)```)", Regex::AnchorsMatchLines);
    static const Regex indented(R"((?:^(?:[ ]{4}|\t)[^\n]*\n?){2,})", Regex::AnchorsMatchLines);
    static const Regex span(R"(`([^`\n]+)`)");

    // Fences go before single backticks, which would otherwise match inside a one-line fence. The
    // match positions count in the string being replaced, hence `text` here and `said` below.
    QString said = fenced.replaced(text,
        [&](const Regex::Match& match) { return Markup::codeAnnouncement(text.mid(match[1].at, match[1].length)); });
    said = indented.replaced(said, Markup::codeAnnouncement({}));
    return span.replaced(
        said, [&](const Regex::Match& match) { return Markdown::spokenCode(said.mid(match[1].at, match[1].length)); });
}

bool besidesText(QChar, QChar inside)
{
    // A single mark with a space or nothing on its inner side stays, as the star in "2 * 3" does.
    return !inside.isNull() && !inside.isSpace();
}

QString withoutMarks(const QString& text)
{
    static constexpr Markup::Mark struck[] { { u"~~", Markup::anywhere, 0 } };
    static constexpr Markup::Mark bold[] { { u"**", Markup::anywhere, 0 }, { u"__", Markup::anywhere, 0 } };
    static constexpr Markup::Mark italic[] { { u"*", besidesText, 0 }, { u"_", besidesText, 0 } };
    // Works from the inside out: double marks go before single ones, which would otherwise take
    // "**" apart.
    return Markup::without(italic, Markup::without(bold, Markup::without(struck, text)));
}

// Behind the last ">" nothing can be a tag; looking there for one would take a pass for each "<".
QString withoutTags(const QString& text)
{
    static const Regex tag("<[^>]+>");
    // Without any ">" the index is -1 and `end` is 0, so the whole text passes through unsearched.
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

}

QString Markdown::plain(const QString& text)
{
    // Quote marks go before list marks, so "> - item" becomes "- item" and then "item".
    static const std::vector<Replacement> lineMarks {
        { Regex(R"(\n{3,})"), "\n\n" },
        { Regex(R"(^\s{0,3}#{1,6}\s+)", Regex::AnchorsMatchLines), "" },
        { Regex(R"(^\s{0,3}>\s?)", Regex::AnchorsMatchLines), "" },
        { Regex(R"(^\s*([-*+•]|\d+[.)])\s+)", Regex::AnchorsMatchLines), "" },
        { Regex(R"(^\s*([-*_])\s*\1\s*\1[-*_\s]*$)", Regex::AnchorsMatchLines), " " },
    };
    // Spaces are squeezed after the two steps that put new ones in.
    static const std::vector<Replacement> leftovers {
        { Regex(R"(https?://\S+)"), " link " },
        { Regex(R"([|*`#]+)"), " " },
        { Regex(R"([ \t]{2,})"), " " },
        { Regex(R"(\n{3,})"), "\n\n" },
    };
    const QString plain = withoutTags(withoutMarks(replaced(Markup::withoutTargets(withoutCode(text)), lineMarks)));
    return replaced(plain, leftovers).replace(QChar::Nbsp, u' ').trimmed();
}
