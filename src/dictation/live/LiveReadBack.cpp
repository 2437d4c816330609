/*
 * Decides from what a field reads back whether the typed text has arrived and where it ends. With
 * an anchor, the text between it and the caret must match in full; without one, it is enough that
 * the value ends in the typed text at the caret or at its very end. Both ways compare plain
 * characters, so that changed quotes, spaces and capitals do not count as differences.
 */
#include "dictation/live/LiveTyper.h"
#include "platform/text/Unicode.h"

namespace unicode = platform::unicode;

namespace {

// Without what editors change by themselves while the user types.
QStringList plainCharacters(const QString& text)
{
    constexpr std::pair<char16_t, char16_t> kPlain[] = { { u'‘', '\'' }, { u'’', '\'' }, { u'“', '"' }, { u'”', '"' },
        { QChar::Nbsp, ' ' } };
    QString plain = unicode::composed(text).toCaseFolded();
    for (const auto& [dressed, bare] : kPlain)
        plain.replace(QChar(dressed), QChar(bare));
    return unicode::characters(plain);
}

// Looks only at the end, so that a long document costs no more than a line.
bool showsEndingAt(const QString& value, qsizetype end, const QString& typed)
{
    // For 10 typed units this is the last 36 before `end`, or fewer near the start of the value.
    // The surplus leaves room for a value that spells the same characters with more units.
    const qsizetype window = std::min(end, typed.size() * 2 + 16);
    return LiveTyper::sameText(value.mid(end - window, window), typed);
}

bool isPlainCaret(const QString& value, std::optional<int> caret, int selected)
{
    return caret && selected == 0 && *caret >= 0 && *caret <= value.size();
}

}

std::optional<LiveTyper::Anchor> LiveTyper::anchor(const std::optional<AXField::Read>& read)
{
    constexpr int kEnough = 512;     // units, for the characters of a tail
    if (!read || !isPlainCaret(read->value, read->caret, read->selected))
        return std::nullopt;
    const QString before = unicode::wholeCharacters(read->value, *read->caret - kEnough, *read->caret);
    return Anchor { *read->caret, unicode::lastCharacters(before, InsertionMemory::kTail) };
}

std::optional<QString> LiveTyper::owned(const AXField::Read& read, const Anchor& anchor)
{
    // The text before the anchor must still be there, or the offset no longer means the same
    // place. With "Hello " before an anchor at 6 and the caret at 11, "Hello world" yields
    // "world".
    if (!isPlainCaret(read.value, read.caret, read.selected) || *read.caret < anchor.start
        || !QStringView(read.value).left(anchor.start).endsWith(anchor.beforeTail))
        return std::nullopt;
    return read.value.mid(anchor.start, *read.caret - anchor.start);
}

bool LiveTyper::holds(const AXField::Read& read, const QString& typed, const std::optional<Anchor>& anchor)
{
    if (!anchor)
        return fieldHoldsTyped(read.value, read.caret, read.selected, typed);
    const std::optional<QString> text = owned(read, *anchor);
    return text && plainCharacters(*text) == plainCharacters(typed);
}

std::optional<int> LiveTyper::typedEnd(
    const QString& value, std::optional<int> caret, int selected, const QString& typed)
{
    if (isPlainCaret(value, caret, selected) && showsEndingAt(value, *caret, typed))
        return caret;
    return showsEndingAt(value, value.size(), typed) ? std::optional(int(value.size())) : std::nullopt;
}

bool LiveTyper::fieldHoldsTyped(const QString& value, std::optional<int> caret, int selected, const QString& typed)
{
    return typedEnd(value, caret, selected, typed).has_value();
}

// Backspace works at the caret, or takes what is selected. Terminals say 0 wherever their caret is.
std::optional<int> LiveTyper::erasableEnd(const AXField::Read& read, const QString& typed)
{
    const std::optional<int> end = typedEnd(read.value, read.caret, read.selected, typed);
    // In "$ ls" with the caret given as 0, "ls" ends at 4 and may be erased; with the caret at 2
    // it may not, as Backspace would take other text.
    return read.selected == 0 && (read.caret.value_or(0) == 0 || read.caret == end) ? end : std::nullopt;
}

bool LiveTyper::sameText(const QString& text, const QString& endsWith)
{
    const QStringList all = plainCharacters(text), end = plainCharacters(endsWith);
    // The length is checked first because `last` may not be asked for more than there is. An empty
    // ending fits any text.
    return all.size() >= end.size() && all.last(end.size()) == end;
}
