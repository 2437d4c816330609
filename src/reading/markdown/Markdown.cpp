/*
 * Turns a text into a spoken and a displayed version, with a map of the stretches that they share.
 * With Markdown rendering, a block pass takes the lines in order as code block, table or single
 * line, and the text of a single line goes through an inline pass that calls itself for nested
 * emphasis. Both passes write through one builder that only appends, which keeps the map ascending
 * on both sides. Code blocks and tables are shown but spoken only as an announcement. Without
 * rendering, the map is one stretch over the whole text.
 */
#include "reading/markdown/Markdown.h"

#include <algorithm>
#include <array>
#include <span>

#include "foundation/BrandColors.h"
#include "platform/text/Unicode.h"
#include "reading/markdown/MDStyle.h"
#include "reading/markdown/Markup.h"

using platform::unicode::isAsciiLetterOrDigit;
using platform::unicode::Regex;

namespace {

constexpr QStringView kFence = u"```";

// A box or table is laid out as a whole when any of it comes into view: far longer ones are shown as several.
constexpr qsizetype kMostCodeLines = 500;
constexpr qsizetype kMostCells = 1000;
constexpr qsizetype kMostColumns = 30;     // the last one shows the rest of its row

QString group(const QString& text, const Regex::Match& match, size_t number)
{
    return text.mid(match[number].at, match[number].length);
}

// Without the spaces and tabs around it; line breaks are no part of a line.
QString trimmedLine(QStringView text)
{
    // A carriage return is not blank here; `parse` has already turned "\r\n" into "\n".
    const auto isBlank = [](QChar unit) { return unit == u'\t' || unit.category() == QChar::Separator_Space; };
    while (!text.isEmpty() && isBlank(text.front()))
        text = text.sliced(1);
    while (!text.isEmpty() && isBlank(text.back()))
        text.chop(1);
    return text.toString();
}

// Grows the spoken and the displayed text together.
class ContentBuilder {
public:
    void both(const QString& text, const TextAttributes& attributes)
    {
        if (text.isEmpty())
            return;
        // Recorded before either text grows, because the present lengths are where the stretch
        // starts on each side. Empty text returned above, so no segment has length zero.
        m_content.map.push_back({ m_content.spoken.size(), m_content.display.length(), text.size() });
        speak(text);
        show(text, attributes);
    }
    // Used alone, this or `show` leaves a gap in the map: such text has no counterpart on the
    // other side.
    void speak(const QString& text) { m_content.spoken += text; }
    void show(const QString& text, const TextAttributes& attributes) { m_content.display.append(text, attributes); }

    CleanedText take() { return std::move(m_content); }

private:
    CleanedText m_content;
};

bool aroundWords(QChar outside, QChar inside)
{
    // Keeps single stars and underscores within words and sums as they are: in "snake_case" a
    // letter stands outside the mark, in "2 * 3" a space inside. Only ASCII letters and digits
    // count as outside letters, so a mark may directly follow a Chinese character.
    return !isAsciiLetterOrDigit(outside) && !inside.isNull() && !inside.isSpace();
}

bool besidesOtherBackticks(QChar, QChar inside)
{
    return inside != u'`';
}

void asCode(TextAttributes& attributes)
{
    attributes.font = MDStyle::code();
}

void asBold(TextAttributes& attributes)
{
    attributes.font = MDStyle::bold();
}

void asItalic(TextAttributes& attributes)
{
    attributes.font = MDStyle::italic();
}

void asStruck(TextAttributes& attributes)
{
    attributes.strikethrough = true;
}

// In the order of precedence at one place, and how each is shown.
constexpr std::array<Markup::Mark, 7> kMarks { { { kFence, besidesOtherBackticks }, { u"`", besidesOtherBackticks },
    { u"**", Markup::anywhere }, { u"__", Markup::anywhere }, { u"*", aroundWords }, { u"_", aroundWords },
    { u"~~", Markup::anywhere } } };
// The index of a found mark picks its style here, so both lists need the same order. An entry left
// out at the end would compile as a null pointer and crash when called.
constexpr std::array<void (*)(TextAttributes&), kMarks.size()> kStyles { asCode, asCode, asBold, asBold, asItalic,
    asItalic, asStruck };

void addInline(const QString& text, ContentBuilder& builder, const TextAttributes& base)
{
    // From here on all positions refer to this rewritten line, no longer to `text`.
    const QString line = Markup::withoutAddresses(Markup::withoutTargets(text), "link");
    Markup::Search search(line, kMarks);
    qsizetype added = 0;
    while (const auto match = search.next(added)) {
        builder.both(line.mid(added, match->whole.at - added), base);
        added = match->whole.end();

        const QString inner = line.mid(match->inner.at, match->inner.length);
        TextAttributes attributes = base;
        kStyles[match->mark](attributes);
        if (kStyles[match->mark] != asCode) {
            // The attributes so far become the base of the inner text, so in "~~a **b**~~" the b
            // is both bold and struck. Code is not searched for further marks.
            addInline(inner, builder, attributes);
        } else if (const QString said = Markdown::spokenCode(inner); said == inner) {
            builder.both(inner, attributes);
        } else {
            // Shown and said differ, as with "src/main.cpp" and "main.cpp", so positions in one do
            // not fit the other and no segment is made.
            builder.show(inner, attributes);
            builder.speak(said);
        }
    }
    builder.both(line.mid(added), base);
}

class BlockParser {
public:
    // The lines are views into the given string, which has to outlive the parser.
    explicit BlockParser(const QString& text)
    {
        for (const QStringView line : QStringView(text).split(u'\n'))
            m_lines.push_back(line);
    }

    CleanedText parse()
    {
        // Each branch has to move `m_at` forward, or the loop would not end.
        while (m_at < m_lines.size()) {
            const QString line = trimmedLine(m_lines[m_at]);
            if (opensCode(line))
                addCodeBlock(line);
            else if (startsTable(line))
                addTable();
            else
                addLine(line);
        }
        return m_builder.take();
    }

private:
    // "```code```" is part of a text.
    static bool opensCode(const QString& line)
    {
        static const Regex fence("^`{3,}[^`]*$");
        return line.startsWith(kFence) && fence.contains(line);
    }

    void addCodeBlock(const QString& fence)
    {
        TextAttributes attributes = m_base;
        attributes.font = MDStyle::codeBlock();
        ++m_at;
        // Without a closing fence, the block runs to the end of the text.
        for (qsizetype shown = 0; m_at < m_lines.size() && !trimmedLine(m_lines[m_at]).startsWith(kFence); ++m_at) {
            if (shown++ % kMostCodeLines == 0)
                attributes.paragraph = MDStyle::codeBlockParagraph();
            // The untrimmed line, so that code keeps its indentation.
            m_builder.show(m_lines[m_at].toString() + u'\n', attributes);
        }
        // Past the closing fence. In an unclosed block this leaves `m_at` one beyond the end,
        // which the comparisons with `<` allow.
        ++m_at;
        m_builder.speak(Markup::codeAnnouncement(trimmedLine(QStringView(fence).sliced(kFence.size()))));
    }

    // The row of dashes under a table's header.
    static bool isSeparator(const QString& line)
    {
        // The dash is asked for separately, since an empty line or one of bars alone would pass
        // the second test.
        return line.contains(u'-') && std::ranges::all_of(line, [](QChar unit) {
            return unit.isSpace() || QStringView(u":|-").contains(unit);
        });
    }

    bool startsTable(const QString& line) const
    {
        return line.contains(u'|') && m_at + 1 < m_lines.size() && isSeparator(trimmedLine(m_lines[m_at + 1]));
    }

    static QStringList cells(const QString& line)
    {
        // The outer bars leave an empty cell at each end, of which one is dropped: "| a | b |"
        // gives a and b, while "a || b" keeps its empty middle cell. A lone "|" leaves no cell,
        // hence the check before the last is looked at.
        QStringList cells;
        for (const QStringView cell : QStringView(line).tokenize(u'|'))
            cells += trimmedLine(cell);
        if (cells.front().isEmpty())
            cells.removeFirst();
        if (!cells.empty() && cells.back().isEmpty())
            cells.removeLast();
        return cells;
    }

    void addTable()
    {
        std::vector<QStringList> rows;
        qsizetype columns = 1;
        for (; m_at < m_lines.size(); ++m_at) {
            const QString line = trimmedLine(m_lines[m_at]);
            if (!line.contains(u'|'))
                break;
            if (isSeparator(line))
                continue;
            rows.push_back(cells(line));
            columns = std::max(columns, rows.back().size());
        }
        // 4 columns allow 250 rows in one table, 30 or more allow 33. Since the divisor stays
        // between 1 and 30, the step is never zero and the loop below ends.
        const size_t rowsAtOnce = size_t(kMostCells / std::min(columns, kMostColumns));
        for (size_t first = 0; first < rows.size(); first += rowsAtOnce)
            showTable(std::span(rows).subspan(first, std::min(rowsAtOnce, rows.size() - first)), first == 0);
        // The header is not counted among the spoken rows, but all columns are, even those beyond
        // the most that are shown.
        const size_t body = rows.empty() ? 0 : rows.size() - 1;
        m_builder.speak(QString(" Table, %1 columns, %2 rows. ").arg(columns).arg(body));
    }

    // Short rows are filled up with empty cells, unless those would be most of the table.
    void showTable(std::span<const QStringList> rows, bool hasHeader)
    {
        constexpr qsizetype kMostCellsForOne = 4;
        qsizetype columns = 1;
        qsizetype written = 0;
        for (const QStringList& row : rows) {
            // A running maximum: the widest row so far is the lower bound, and it cannot pass the
            // upper one.
            columns = std::clamp(row.size(), columns, kMostColumns);
            written += std::clamp<qsizetype>(row.size(), 1, kMostColumns);
        }
        // One row of 30 cells and nine of 1 would fill up to 300 cells for 39 written ones, more
        // than 4 times 39, so the short rows stay short. A row without cells counts as one and
        // still gets one.
        const bool fillsUp = columns * qsizetype(rows.size()) <= kMostCellsForOne * written;
        const auto table = std::make_shared<TextTable>(TextTable { .columns = int(columns), .collapsesBorders = true });
        for (size_t number = 0; number < rows.size(); ++number) {
            const QStringList& row = rows[number];
            const qsizetype shown = fillsUp ? columns : std::clamp<qsizetype>(row.size(), 1, columns);
            for (qsizetype column = 0; column < shown; ++column) {
                // The last column joins what is left: of 32 cells, the 30th shows the last three
                // with spaces between. Columns that a short row lacks come out empty.
                const QString text = column + 1 < columns ? row.value(column) : row.mid(column).join(u' ').trimmed();
                showCell({ .table = table, .row = int(number), .column = int(column) }, hasHeader && number == 0, text);
            }
        }
    }

    void showCell(TextBlock cell, bool isHeader, const QString& text)
    {
        cell.border = MDStyle::kTableBorder;
        cell.borderWidth = { 1, 1, 1, 1 };
        cell.padding = { 7, 7, 7, 7 };
        if (isHeader)
            cell.background = MDStyle::kBoxTint;
        TextAttributes attributes = m_base;
        attributes.paragraph =
            std::make_shared<ParagraphStyle>(ParagraphStyle { .blocks = { std::make_shared<TextBlock>(cell) } });
        if (isHeader)
            attributes.font = MDStyle::bold();
        m_builder.show(text + u'\n', attributes);
    }

    void addLine(const QString& line)
    {
        // Tested before the bullet, which would also match "* * *".
        static const Regex rule(R"(^([-*_])\s*\1\s*\1[-*_\s]*$)");
        static const Regex heading(R"(^#{1,6}\s+)");
        static const Regex bullet(R"(^[-*+•]\s+)");
        static const Regex number(R"(^\d+[.)]\s+)");
        static const Regex quote(R"(^>\s?)");

        ++m_at;
        if (line.isEmpty()) {
            // Shown and spoken separately, so a blank line stands in both texts but not in the
            // map.
            m_builder.show("\n", m_base);
            m_builder.speak("\n");
        } else if (rule.contains(line)) {
            m_builder.show("\n", m_base);
        } else if (const auto marker = heading.first(line)) {
            const QString hashes = group(line, *marker, 0);
            TextAttributes attributes = m_base;
            attributes.font = MDStyle::heading(int(hashes.size()) - (hashes.endsWith(u' ') ? 1 : 0));
            addText(line.mid(hashes.size()), attributes);
        } else if (const auto mark = bullet.first(line)) {
            // The bullet is only shown; the number of a numbered item, below, is spoken too.
            m_builder.show("•\t", m_item);
            addText(line.mid((*mark)[0].length), m_item);
        } else if (const auto counted = number.first(line)) {
            m_builder.both(trimmedLine(group(line, *counted, 0)) + u' ', m_item);
            addText(line.mid((*counted)[0].length), m_item);
        } else if (const auto quoted = quote.first(line)) {
            addText(line.mid((*quoted)[0].length), m_quote);
        } else {
            addText(line, m_base);
        }
    }

    void addText(const QString& text, const TextAttributes& attributes)
    {
        addInline(text, m_builder, attributes);
        // The line break goes to both texts, so each source line stays a paragraph of its own and
        // its end is in the map.
        m_builder.both("\n", attributes);
    }

    static TextAttributes attributes(const TextFont& font, const Color& colour, const MDStyle::Paragraph& paragraph)
    {
        return { .font = font, .foreground = colour, .paragraph = paragraph };
    }

    std::vector<QStringView> m_lines;
    size_t m_at = 0;
    ContentBuilder m_builder;
    // Has to stand before `m_item` and `m_quote`: members are initialised in the order of their
    // declaration, and these two copy it.
    const MDStyle::Paragraph m_listParagraph = MDStyle::listParagraph(16);
    const TextAttributes m_base = attributes(MDStyle::body(), kBodyColor, MDStyle::paragraph());
    const TextAttributes m_item = attributes(MDStyle::body(), kBodyColor, m_listParagraph);
    const TextAttributes m_quote = attributes(MDStyle::italic(), SystemColor::kSecondaryLabel, m_listParagraph);
};

}

CleanedText Markdown::parse(const QString& given, bool renderMarkdown)
{
    const QString text = QString(given).replace("\r\n", "\n");
    if (renderMarkdown)
        return BlockParser(text).parse();
    CleanedText content;
    content.spoken = plain(text);
    content.display = { content.spoken,
        { .font = MDStyle::body(), .foreground = kBodyColor, .paragraph = MDStyle::paragraph() } };
    // For an empty text this segment has length zero, and the lookups pass over it.
    content.map = { { 0, 0, content.spoken.size() } };
    return content;
}

// A path is said by its file name, a call by its name.
QString Markdown::spokenCode(const QString& code)
{
    QString said = trimmedLine(code);
    // A slash at the very end names no file, so the path is kept whole: "src/app/" is said as
    // "src/app" once the ends are trimmed below.
    if (const qsizetype slash = said.lastIndexOf(u'/'); slash >= 0 && slash + 1 < said.size())
        said = said.mid(slash + 1);
    if (const qsizetype call = said.indexOf(u'('); call >= 0)
        said.truncate(call);
    const auto isSaid = [](QChar unit) { return unit.isLetterOrNumber() || unit.isMark(); };
    const auto first = std::find_if(said.begin(), said.end(), isSaid);
    const auto last = std::find_if(said.rbegin(), said.rend(), isSaid).base();
    // Marks at both ends are dropped, so "--flag" is said as "flag". Where no letter or digit is
    // left, as in "=>", `first` is the end and `last` the beginning, and the word "code" stands
    // in.
    return first < last ? QString(first, last - first) : "code";
}
