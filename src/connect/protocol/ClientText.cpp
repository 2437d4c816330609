/*
 * Tests text against a small ASCII alphabet and shortens text without splitting a visible
 * character.
 */
#include "connect/protocol/ClientText.h"

#include <algorithm>

#include "platform/text/Unicode.h"

QString safeToken(const QString& text)
{
    if (isPlainToken(text, 64, u"._:-"))
        return text;
    // Text that fails shows only its length: "a b" becomes "<3 chars>".
    return QString("<%1 chars>").arg(platform::unicode::characterCount(text));
}

bool isPlainToken(QStringView text, qsizetype longest, QStringView marks)
{
    return !text.isEmpty() && text.size() <= longest && std::all_of(text.begin(), text.end(), [&](QChar unit) {
        return platform::unicode::isAsciiLetterOrDigit(unit) || marks.contains(unit);
    });
}

QString firstCharacters(const QString& text, qsizetype count)
{
    constexpr qsizetype kLongestCharacter = 16;     // units; the longest emoji has 15
    // Limits how much is searched for boundaries: two characters need at most 32 units.
    const QString start = text.left(count * kLongestCharacter);
    const std::vector<qsizetype> boundaries = platform::unicode::characterBoundaries(start);
    // Text with fewer characters ends at its last boundary.
    return start.left(boundaries[std::min(size_t(count), boundaries.size() - 1)]);
}
