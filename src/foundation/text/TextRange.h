#pragma once

#include <algorithm>

#include <QtGlobal>

// A stretch of text in UTF-16 units.
struct TextRange {
    qsizetype at = 0;
    qsizetype length = 0;

    qsizetype end() const { return at + length; }
    bool isEmpty() const { return length == 0; }
    bool contains(qsizetype index) const { return index >= at && index < end(); }
    bool contains(const TextRange& other) const { return other.at >= at && other.end() <= end(); }

    // The common stretch; empty when the two only touch or lie apart.
    TextRange intersection(const TextRange& other) const
    {
        const qsizetype from = std::max(at, other.at);
        return { from, std::max<qsizetype>(0, std::min(end(), other.end()) - from) };
    }

    bool operator==(const TextRange&) const = default;
};
