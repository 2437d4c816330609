/*
 * Compares two texts by words, by copied letters and by sound. changes splits both into words and
 * walks a table of how many words they still share, gathering what lies between matches into
 * pairs. soundsLike reduces both to phonetic keys and sets their edit distance against the longer
 * key. copiedRun works on lists from letters(), which ignore case, spaces and punctuation.
 */
#include "dictation/context/WordDiff.h"

#include <algorithm>
#include <numeric>

#include "dictation/field/TakeSpacing.h"
#include "platform/text/Unicode.h"
#include "recognition/Scripts.h"

namespace unicode = platform::unicode;

namespace ContextPrompt {

namespace {

// The sounds of a Hangul syllable, in the order of Unicode.
constexpr const char* kInitials[] = { "g", "k", "n", "d", "t", "l", "m", "b", "p", "s", "s", "", "j", "j", "ch", "k",
    "t", "p", "h" };
constexpr const char* kMedials[] = { "a", "ae", "ya", "yae", "eo", "e", "yeo", "ye", "o", "wa", "wae", "oe", "yo", "u",
    "wo", "we", "wi", "yu", "", "ui", "i" };
constexpr const char* kFinals[] = { "", "k", "k", "k", "n", "n", "n", "t", "l", "k", "m", "l", "l", "l", "p", "l", "m",
    "p", "p", "t", "t", "ng", "t", "t", "k", "t", "p", "t" };

// Sounds that are told apart too little to count, replaced in this order.
constexpr std::pair<const char*, const char*> kAlike[] = { { "ch", "s" }, { "ng", "n" }, { "ae", "e" }, { "p", "b" },
    { "f", "b" }, { "v", "b" }, { "t", "d" }, { "k", "g" }, { "c", "g" }, { "q", "g" }, { "r", "l" }, { "z", "s" },
    { "j", "s" }, { "x", "s" }, { "h", "" }, { "w", "" }, { "y", "" } };

char32_t firstOf(const QString& character)
{
    // Takes a whole code point, even one stored as a surrogate pair. The character must not be
    // empty.
    return character.toStdU32String().front();
}

QStringList bare(QStringList words)
{
    static const unicode::Regex edges("^[\\p{P}\\p{S}]+|[\\p{P}\\p{S}]+$");
    // A word of punctuation alone becomes empty but keeps its place, as changes uses one index for
    // both words and keys.
    for (QString& word : words)
        word = edges.replaced(word, QString());
    return words;
}

// For each pair of places, how many words the two lists share in order from there on.
std::vector<std::vector<int>> sharedWords(const QStringList& one, const QStringList& other)
{
    // The extra row and column of zeros stand for the end of each list. Filling runs backwards
    // because each cell reads those after it.
    std::vector shared(size_t(one.size() + 1), std::vector<int>(size_t(other.size() + 1)));
    for (qsizetype i = one.size() - 1; i >= 0; --i)
        for (qsizetype j = other.size() - 1; j >= 0; --j)
            shared[i][j] = one[i] == other[j] ? shared[i + 1][j + 1] + 1 : std::max(shared[i + 1][j], shared[i][j + 1]);
    return shared;
}

}

QStringList letters(const QString& text)
{
    QStringList characters = unicode::characters(unicode::composed(text).toLower());
    characters.removeIf([](const QString& character) { return !QChar::isLetterOrNumber(firstOf(character)); });
    return characters;
}

QStringList words(const QString& text)
{
    QString spaced;
    for (const QString& character : unicode::characters(unicode::composed(text))) {
        // A letter for which unspaced holds gets a space on either side, so it is compared as a
        // word of its own.
        const bool isWord = TakeSpacing::unspaced(character) && QChar::isLetter(firstOf(character));
        spaced += isWord ? ' ' + character + ' ' : character;
    }
    return spaced.simplified().split(' ', Qt::SkipEmptyParts);
}

Changes changes(const QString& before, const QString& after)
{
    // Keys decide what matches, but the full words are reported. "hello," equals "hello", while
    // "Hello" does not, since case is kept.
    const QStringList olds = words(before), news = words(after), oldKeys = bare(olds), newKeys = bare(news);
    const auto shared = sharedWords(oldKeys, newKeys);
    Changes changes;
    QStringList removed, added;
    const auto endChange = [&] {
        if (!removed.isEmpty() || !added.isEmpty())
            changes.push_back({ std::exchange(removed, {}).join(' '), std::exchange(added, {}).join(' ') });
    };
    // From "call Jon now" to "call John now": "call" matches; adding "John" and removing "Jon"
    // both leave one shared word, and on a tie adding goes first; "now" then matches and closes
    // the pair Jon, John. Adding or removing by the larger count keeps the most words matched.
    for (qsizetype i = 0, j = 0; i < olds.size() || j < news.size();) {
        if (i < olds.size() && j < news.size() && oldKeys[i] == newKeys[j]) {
            endChange();
            ++i;
            ++j;
        } else if (i == olds.size() || (j < news.size() && shared[i][j + 1] >= shared[i + 1][j])) {
            added += news[j++];
        } else {
            removed += olds[i++];
        }
    }
    endChange();
    return changes;
}

int copiedRun(const QStringList& letters, const QStringList& from, const QStringList& notIn)
{
    int longest = 0;
    for (qsizetype start = 0; start < letters.size(); ++start) {
        // Only runs longer than the best so far are tried. One missing from `from` ends the search
        // at this start, as longer ones are missing too. One found in `notIn` does not, since a
        // longer run may be absent there: with "ab" in `notIn`, "abc" can still count.
        for (int length = longest + 1; start + length <= letters.size(); ++length) {
            const QStringList run = letters.mid(start, length);
            if (std::search(from.begin(), from.end(), run.begin(), run.end()) == from.end())
                break;
            if (std::search(notIn.begin(), notIn.end(), run.begin(), run.end()) == notIn.end())
                longest = length;
        }
    }
    return longest;
}

int editDistance(const QStringList& one, const QStringList& other)
{
    std::vector<int> row(size_t(other.size() + 1));
    std::iota(row.begin(), row.end(), 0);
    for (const QString& character : one) {
        // One row serves for the whole table; `diagonal` keeps the value up and to the left, which
        // the row has already overwritten.
        int diagonal = row[0]++;
        for (size_t at = 1; at < row.size(); ++at) {
            const int replaced = diagonal + (character != other[qsizetype(at - 1)]);
            diagonal = std::exchange(row[at], std::min({ replaced, row[at] + 1, row[at - 1] + 1 }));
        }
    }
    return row.back();
}

QString phonetic(const QString& text)
{
    QString key;
    for (const QString& letter : letters(text)) {
        // Unicode numbers the syllables as initial × 588 + medial × 28 + final. U+D55C gives
        // 10588, hence 18, 0 and 4: "h", "a", "n". The number is used only for Hangul.
        const int syllable = letter.front().unicode() - 0xAC00;
        key += isHangul(letter.front())
            ? QString(kInitials[syllable / 588]) + kMedials[syllable % 588 / 28] + kFinals[syllable % 28]
            : letter;
    }
    // The order matters: "ch" must become "s" before "c" and "h" are replaced singly. "phone" and
    // "fone" both end as "bone".
    for (const auto& [sound, alike] : kAlike)
        key.replace(sound, alike);
    return key;
}

double soundsLike(const QString& one, const QString& other)
{
    const QStringList ones = unicode::characters(phonetic(one)), others = unicode::characters(phonetic(other));
    const qsizetype longer = std::max(ones.size(), others.size());
    // Two empty keys count as alike, which also avoids dividing by zero. "phone" and "tone" become
    // "bone" and "done": one edit in four, so 0.75.
    return longer == 0 ? 1 : 1 - editDistance(ones, others) / double(longer);
}

}
