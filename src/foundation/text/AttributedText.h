#pragma once

#include <memory>
#include <optional>
#include <vector>

#include <QString>

#include "foundation/Color.h"
#include "foundation/text/TextRange.h"

struct TextFont {
    enum class Face { System, Monospaced };
    enum class Weight { Regular, Medium, Semibold, Bold };

    Face face = Face::System;
    double size = 13;
    Weight weight = Weight::Regular;
    bool italic = false;

    bool operator==(const TextFont&) const = default;
};

// A table that text blocks are the cells of.
struct TextTable {
    int columns = 1;
    bool fullWidth = false;
    bool collapsesBorders = false;
};

// A box around paragraphs. Paragraphs that share the same object share the box.
struct TextBlock {
    struct Edges {
        double left = 0, top = 0, right = 0, bottom = 0;
    };

    std::shared_ptr<const TextTable> table {};     // none: a box of its own
    int row = 0;
    int column = 0;
    std::optional<Color> background {};
    std::optional<Color> border {};
    Edges borderWidth {};
    Edges padding {};
    Edges margin {};
};

struct ParagraphStyle {
    double spacingAfter = 0;
    double firstLineIndent = 0;
    double headIndent = 0;
    std::vector<std::shared_ptr<const TextBlock>> blocks {};     // outermost first; compared by identity

    bool operator==(const ParagraphStyle&) const = default;
};

struct TextAttributes {
    TextFont font {};
    std::optional<Color> foreground {};
    std::optional<Color> background {};
    bool strikethrough = false;
    std::shared_ptr<const ParagraphStyle> paragraph {};     // none: all zero

    bool operator==(const TextAttributes&) const = default;
};

// Text with attributes: the truth about what a text view shows. Neighbouring runs always differ.
class AttributedText {
public:
    struct Run {
        TextRange range;
        TextAttributes attributes;
        bool operator==(const Run&) const = default;
    };

    AttributedText() = default;
    AttributedText(const QString& text, const TextAttributes& attributes) { append(text, attributes); }

    const QString& text() const { return m_text; }
    qsizetype length() const { return m_text.size(); }
    const std::vector<Run>& runs() const { return m_runs; }

    void append(const QString& text, const TextAttributes& attributes);

    // The attributes at an index below `length()`.
    const TextAttributes& at(qsizetype index) const;

    // The runs that meet the range, cut to it.
    std::vector<Run> runs(const TextRange& range) const;

    bool operator==(const AttributedText&) const = default;

private:
    size_t indexOfRun(qsizetype index) const;
    void extend(const TextRange& range, const TextAttributes& attributes);

    QString m_text;
    std::vector<Run> m_runs;
};
