#pragma once

#include <optional>
#include <vector>

#include <QString>

#include "foundation/text/AttributedText.h"
#include "foundation/text/TextRange.h"

// A text as it is read and as it is shown, with the map between the two.
struct CleanedText {
    // The same characters on both sides; ascending on both, never overlapping.
    struct Segment {
        qsizetype spoken = 0;
        qsizetype display = 0;
        qsizetype length = 0;

        bool operator==(const Segment&) const = default;
    };

    QString spoken;
    AttributedText display;
    std::vector<Segment> map;

    // Where a spoken word is shown, cut at its segment's end.
    std::optional<TextRange> displayRange(const TextRange& spoken) const;

    // Where a spoken sentence is shown: from its first to its last visible character.
    std::optional<TextRange> displaySpan(const TextRange& spoken) const;

    // What is read at or after a shown character.
    std::optional<qsizetype> spokenIndex(qsizetype display) const;
};

namespace Markdown {

// With `renderMarkdown` the display is laid out (headings, lists, code boxes, tables); without, both sides are the
// plain text.
CleanedText parse(const QString& text, bool renderMarkdown);

// How an inline code span is said.
QString spokenCode(const QString& code);

// The text without its markup.
QString plain(const QString& text);

}
