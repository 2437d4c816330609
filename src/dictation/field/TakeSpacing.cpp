/*
 * Finds out what stands before the caret and decides from it whether a take begins with a space.
 * read() asks the field, resolve() falls back on the InsertionMemory for the same spot, and lead()
 * turns the answer into a space or nothing. The decision looks at both sides: the left one must
 * want a space, the right one must begin with a word, and the two must not meet in a script
 * written without spaces.
 */
#include "dictation/field/TakeSpacing.h"

#include <algorithm>

#include "platform/text/Unicode.h"

using platform::unicode::isKanaOrIdeograph;

namespace TakeSpacing {

namespace {

// What follows one of these belongs to it: addresses, paths, names in code, amounts.
constexpr std::u32string_view kJoining = U"@/\\_$-—";

// Characters that only format are as good as not there.
std::u32string visible(const QString& text)
{
    std::u32string characters = text.toStdU32String();
    std::erase_if(characters, [](char32_t character) { return QChar::category(character) == QChar::Other_Format; });
    return characters;
}

bool isOpeningMark(char32_t character)
{
    const QChar::Category category = QChar::category(character);
    // Unicode files ¿ and ¡ under other punctuation, so the categories alone would miss them.
    return category == QChar::Punctuation_Open || category == QChar::Punctuation_InitialQuote || character == U'¿'
        || character == U'¡';
}

bool isStraightQuote(char32_t character)
{
    return character == '"' || character == '\'';
}

bool wantsSpaceAfter(const std::u32string& before)
{
    if (before.empty())
        return false;
    const char32_t last = before.back();
    const char32_t previous = before.size() > 1 ? before[before.size() - 2] : U' ';
    // A straight quote looks the same at both ends, so what precedes it decides: in `say "` it
    // opens and gets no space, in `"yes"` the last one closes and gets one. A quote with nothing
    // before it opens.
    const bool opens =
        isOpeningMark(last) || (isStraightQuote(last) && (QChar::isSpace(previous) || isOpeningMark(previous)));
    return !opens && !QChar::isSpace(last) && kJoining.find(last) == kJoining.npos;
}

bool beginsWithWord(const std::u32string& take)
{
    // One opening mark is skipped: `(see` begins with a word, while `, and` does not.
    const size_t first = !take.empty() && (isOpeningMark(take[0]) || isStraightQuote(take[0])) ? 1 : 0;
    return first < take.size() && QChar::isLetterOrNumber(take[first]);
}

bool meetWithoutSpaces(const std::u32string& before, const std::u32string& take)
{
    // Digits take the side of the script before them: 第3 followed by 章 gets no space, since 第 and
    // 章 are both ideographs.
    const size_t last = before.find_last_not_of(U"0123456789");
    const auto first = std::ranges::find_if(take, [](char32_t character) { return QChar::isLetter(character); });
    return last != before.npos && first != take.end() && isKanaOrIdeograph(before[last]) && isKanaOrIdeograph(*first);
}

}

FieldRead read(pid_t pid)
{
    return read(pid, AXField::focused(pid));
}

// A busy program does not answer in time and is asked again; one that cannot tell says so at once.
FieldRead read(pid_t pid, const std::optional<AXElement>& element)
{
    constexpr int kTries = 10;
    std::optional<AXField::Read> text;
    // An empty field counts as an answer and ends the loop; only a missing one is asked for again.
    // Without an element nothing is asked.
    for (int tries = 0; element && !text && tries < kTries; ++tries)
        text = AXField::read(*element, true);
    return { { pid, element }, text ? beforeCaret(*text) : std::nullopt };
}

FieldRead read(const SimulatedField& field)
{
    return { {}, field.unreadable ? std::nullopt : std::optional(field.value()) };
}

std::optional<QString> beforeCaret(const AXField::Read& read)
{
    if (!read.caret || *read.caret < 1 || *read.caret > read.value.size())
        return std::nullopt;
    // Near the beginning the start is negative: a caret at 5 gives -11.
    return platform::unicode::wholeCharacters(read.value, *read.caret - InsertionMemory::kTail, *read.caret);
}

std::pair<std::optional<QString>, Source> resolve(const FieldRead& read, const InsertionMemory* memory)
{
    if (read.before)
        return { read.before, Source::Field };
    // The memory answers only for the spot where its text landed, so a tail from another field is
    // not used.
    const std::optional<QString> tail = memory ? memory->tail(read.spot) : std::nullopt;
    return { tail, tail ? Source::LastTake : Source::Unknown };
}

bool needsSpace(const std::optional<QString>& before, const QString& take)
{
    // An unknown left side counts as empty, and an empty one wants no space.
    const std::u32string left = visible(before.value_or(QString())), right = visible(take);
    return wantsSpaceAfter(left) && beginsWithWord(right) && !meetWithoutSpaces(left, right);
}

QString lead(const std::optional<QString>& before, const QString& take)
{
    return needsSpace(before, take) ? " " : "";
}

bool unspaced(const QString& character)
{
    return !character.isEmpty() && isKanaOrIdeograph(character.toStdU32String().front());
}

QString logLine(const QString& lead, Source source, std::optional<double> readTime, bool atPress)
{
    // The order has to follow enum Source, whose value is the index.
    constexpr const char* kSources[] = { "the field", "the last take", "nothing known" };
    // The time comes in seconds: 0.0123 is written as 12.3 ms.
    const QString time =
        readTime ? QString::asprintf(", read %sin %.1f ms", atPress ? "at the press " : "", *readTime * 1000) : "";
    return QString("spacing: %1 before the take (%2%3)")
        .arg(lead.isEmpty() ? "none" : "a space", kSources[size_t(source)], time);
}

}
