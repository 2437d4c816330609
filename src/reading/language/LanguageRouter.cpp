/*
 * Cuts a text into runs and gives each to a declared language. The text is first cut where the
 * script changes, then neighbouring pieces that share a possible language are joined, then one
 * language is picked for each piece, and last the short runs are handed to a neighbour that can
 * read them. Up to that point positions count the characters a user sees; only the finished runs
 * are turned back into places in the string. The weights of runs, which also decide what is short,
 * are summed over many texts to tell how much of a reading each language has.
 */
#include "reading/language/LanguageRouter.h"

#include <algorithm>

#include "foundation/voices/VoiceModel.h"
#include "platform/text/Languages.h"
#include "platform/text/Unicode.h"

using LanguageRouter::CharScript;
using platform::unicode::Regex;

namespace {

// These keep a number in one piece only when a digit follows directly, as in "1,250" or "10:30".
constexpr QStringView kNumberSeparators = u",.-:/~";
constexpr QStringView kBreaks = u"\"\u201C\u201D\u00AB\u00BB\u300C\u300D\u300E\u300F()[]\uFF08\uFF09\u3010\u3011";

// A long text is weighed by its beginning and by as many sentences spread over the rest.
constexpr size_t kWeighedTexts = 200;

// Only the ASCII digits count; a digit with a combining mark is longer than one unit and does not.
bool isDigit(QStringView character)
{
    return character.size() == 1 && character[0] >= u'0' && character[0] <= u'9';
}

bool isOneOf(QStringView character, QStringView set)
{
    return character.size() == 1 && set.contains(character[0]);
}

// A text as the characters that a user sees, each with the script of its first scalar.
class Characters {
public:
    // Keeps running sums, so that the weight of any stretch is one subtraction. For a Latin letter
    // and a kana the sums are 0, 1 and 3.5, and the kana alone weighs 3.5 - 1 = 2.5.
    explicit Characters(const QString& text)
        : m_text(text)
        , m_starts(platform::unicode::characterBoundaries(text))
        , m_weightBefore { 0 }
    {
        for (size_t index = 0; index < size(); ++index) {
            m_scripts.push_back(LanguageRouter::script(firstScalar((*this)[index])));
            m_weightBefore.push_back(m_weightBefore.back() + LanguageRouter::weight(m_scripts.back()));
        }
    }

    // The boundaries include the end of the text, so there is one more of them than there are
    // characters.
    size_t size() const { return m_starts.size() - 1; }
    QStringView operator[](size_t index) const { return slice(index, index + 1); }
    QStringView slice(size_t from, size_t to) const
    {
        return QStringView(m_text).sliced(m_starts[from], m_starts[to] - m_starts[from]);
    }
    CharScript script(size_t index) const { return m_scripts[index]; }
    double weight(size_t from, size_t to) const { return m_weightBefore[to] - m_weightBefore[from]; }
    TextRange range(size_t from, size_t to) const { return { m_starts[from], m_starts[to] - m_starts[from] }; }

private:
    // Characters beyond U+FFFF take two units in a QString and must be put together before their
    // script can be looked up.
    static char32_t firstScalar(QStringView character)
    {
        return character.size() > 1 && character[0].isHighSurrogate()
            ? QChar::surrogateToUcs4(character[0], character[1])
            : character[0].unicode();
    }

    // Not a copy: the text must live as long as anyone takes slices. Sizes, scripts, weights and
    // ranges come from the tables below alone.
    const QString& m_text;
    std::vector<qsizetype> m_starts;
    std::vector<CharScript> m_scripts;
    std::vector<double> m_weightBefore;
};

using Codes = std::vector<QString>;

// Characters from one index up to another; first with the languages that could read them, then with the one that does.
struct Stretch {
    size_t from = 0;
    size_t to = 0;
    Codes candidates;
};

// A stretch after its language is settled; no code means that no declared language writes its
// script.
struct Run {
    size_t from = 0;
    size_t to = 0;
    std::optional<QString> code;
};

// Turns the declared languages round, from script to tags. A language of two scripts is listed
// under both, and the tags keep the declared order, which later decides when nothing better does.
std::map<CharScript, Codes> writers(const std::vector<LanguagePref>& declared)
{
    std::map<CharScript, Codes> codes;
    for (const LanguagePref& language : declared)
        for (const CharScript script : LanguageRouter::scripts(language.code))
            codes[script].push_back(language.code);
    return codes;
}

// Follows a number through a text: digits, and single separators between digits.
class NumberTracker {
public:
    // To be called once for each character in order, after the caller has used start(), so that
    // start() still speaks of the digits before the current character.
    void pass(const Characters& text, size_t index, bool afterLetter)
    {
        const bool inDigits = m_start || m_glued;
        if (isDigit(text[index])) {
            // In "A4" the digit belongs to the letter before it, so it must not be offered as the
            // start of a number that could move to the next word.
            if (!inDigits && afterLetter)
                m_glued = true;
            else if (!inDigits)
                m_start = index;
        } else if (!inDigits || !isOneOf(text[index], kNumberSeparators) || index + 1 == text.size()
            || !isDigit(text[index + 1])) {
            m_start.reset();
            m_glued = false;
        }
    }

    // Where the number in progress began; none for digits glued to a letter before them.
    std::optional<size_t> start() const { return m_start; }

private:
    std::optional<size_t> m_start;
    bool m_glued = false;
};

// Cuts where the script changes. A number and a Latin beginning glued to a word of another script go with that word.
std::vector<Stretch> segments(const Characters& text, const std::map<CharScript, Codes>& writers)
{
    // No tags for a script that no declared language writes.
    const auto candidates = [&](CharScript script) {
        const auto found = writers.find(script);
        return found == writers.end() ? Codes() : found->second;
    };
    std::vector<Stretch> found;
    CharScript current = CharScript::Neutral;
    CharScript previous = CharScript::Neutral;
    size_t start = 0;
    size_t wordStart = 0;
    NumberTracker number;
    for (size_t index = 0; index < text.size(); ++index) {
        const CharScript script = text.script(index);
        if (script != CharScript::Neutral) {
            // A word begins at a letter after something neutral. A change of script inside a word
            // does not move its beginning.
            if (previous == CharScript::Neutral)
                wordStart = index;
            if (current != CharScript::Neutral && script != current) {
                size_t cut = index;
                // In "In 2024년" the script changes at index 7, but the number began at 3, so the
                // cut falls there and "2024년" stays whole. A missing start compares as less than
                // any index. Before Latin letters, or a script nobody reads, the number stays with
                // the run before it.
                if (number.start() > start && script != CharScript::Latin && writers.contains(script))
                    cut = *number.start();
                else if (previous == CharScript::Latin && current == CharScript::Latin && writers.contains(script))
                    cut = std::max(start, wordStart);
                // When the cut falls on the start, as in "PC방" at the beginning of a text, the
                // Latin piece is empty and its letters simply become part of the next piece.
                if (cut > start)
                    found.push_back({ start, cut, candidates(current) });
                start = cut;
            }
            current = script;
        }
        // Comes after the cut, which needs the number as it stood before this character.
        number.pass(text, index, previous != CharScript::Neutral);
        previous = script;
    }
    // The last piece takes all that is left, so the pieces cover the text. A text without letters
    // gives no piece at all, and route() answers for it.
    if (current != CharScript::Neutral)
        found.push_back({ start, text.size(), candidates(current) });
    return found;
}

// Joins neighbours that one language could read together, such as the kana and the ideographs of Japanese.
std::vector<Stretch> joined(const std::vector<Stretch>& segments)
{
    // Each join narrows the candidates to those shared by all the pieces so far: ideographs for
    // Japanese and Chinese, followed by kana for Japanese only, leave Japanese for both.
    // Neighbours that nobody can read are joined as well.
    std::vector<Stretch> stretches;
    for (const Stretch& segment : segments) {
        if (!stretches.empty()) {
            Stretch& last = stretches.back();
            Codes common;
            std::copy_if(
                last.candidates.begin(), last.candidates.end(), std::back_inserter(common), [&](const QString& code) {
                    return std::find(segment.candidates.begin(), segment.candidates.end(), code)
                        != segment.candidates.end();
                });
            if (!common.empty() || (last.candidates.empty() && segment.candidates.empty())) {
                last.to = segment.to;
                last.candidates = common;
                continue;
            }
        }
        stretches.push_back(segment);
    }
    return stretches;
}

// A single candidate needs no look at the words. With several, the platform judges the text among
// just these languages, and the first declared tag of the language it names is taken; without a
// verdict the first candidate reads.
std::optional<QString> recognised(const Characters& text, const Stretch& stretch)
{
    const Codes& candidates = stretch.candidates;
    if (candidates.empty())
        return std::nullopt;
    if (candidates.size() > 1) {
        Codes languages;
        for (const QString& code : candidates)
            languages.push_back(ProviderRegistry::languagePart(code));
        const QString written = text.slice(stretch.from, stretch.to).toString();
        if (const auto language = platform::dominantLanguage(written, languages))
            return *std::ranges::find(candidates, *language, ProviderRegistry::languagePart);
    }
    return candidates.front();
}

// Neighbours of one code become one run.
template <typename AnyRun, typename Join>
std::vector<AnyRun> coalesced(const std::vector<AnyRun>& runs, const Join& join)
{
    // Two missing codes count as equal, so neighbours that nobody reads are joined too. How a run
    // grows is left to the caller, as one kind keeps its end and the other its length.
    std::vector<AnyRun> kept;
    for (const AnyRun& run : runs) {
        if (!kept.empty() && kept.back().code == run.code)
            join(kept.back(), run);
        else
            kept.push_back(run);
    }
    return kept;
}

// Runs without a language do not count; none is returned if that leaves nothing. Equal weights go
// to the tag that sorts first, not to the one declared first.
std::optional<QString> dominant(const Characters& text, const std::vector<Run>& runs)
{
    LanguageRouter::Weights weights;
    for (const Run& run : runs)
        if (run.code)
            weights[*run.code] += text.weight(run.from, run.to);
    const auto heaviest = std::max_element(
        weights.begin(), weights.end(), [](const auto& one, const auto& other) { return one.second < other.second; });
    return heaviest == weights.end() ? std::nullopt : std::optional(heaviest->first);
}

// Lets the language of a neighbour read runs that are too short for a voice of their own.
class ShortRuns {
public:
    ShortRuns(const Characters& text, std::vector<Run> runs)
        : m_text(text)
        , m_runs(std::move(runs))
        , m_dominant(dominant(text, m_runs))
    {
    }

    // The order matters: two runs of 8 around one of 5 first grow into one of 21, which is then
    // long enough to stand by itself. Taken one by one, each of them would be short and could be
    // given away.
    std::vector<Run> absorbed()
    {
        absorbIntoSurroundings();
        absorbIntoNeighbours();
        return m_runs;
    }

private:
    // A short run between two of one language.
    void absorbIntoSurroundings()
    {
        // Only a run with a neighbour on both sides is looked at, so the first and the last are
        // left to the second pass.
        for (size_t index = 1; index + 1 < m_runs.size();) {
            const Run& before = m_runs[index - 1];
            const Run& after = m_runs[index + 1];
            if (isMinor(index) && before.code == after.code && reads(before, index) && !endsAtBreak(before)
                && !endsAtBreak(m_runs[index])) {
                // The end is copied before the removal, which makes the references to the
                // neighbours invalid.
                m_runs[index - 1].to = after.to;
                remove(index, 2);
                // Steps back to the grown run, as it now has a new neighbour after it and may
                // itself be a short run between two of one language.
                index = std::max<size_t>(1, index - 1);
            } else {
                ++index;
            }
        }
    }

    // What is still short joins the run before it, else the one after it.
    void absorbIntoNeighbours()
    {
        for (size_t index = 0; m_runs.size() > 1 && index < m_runs.size();) {
            // Neutral characters lie at the end of the run before them, so an opening quotation
            // mark is found there. This keeps a quoted "hello" in a Korean sentence apart from the
            // Korean before it.
            if (isMinor(index) && index > 0 && reads(m_runs[index - 1], index) && !endsAtBreak(m_runs[index - 1])) {
                m_runs[index - 1].to = m_runs[index].to;
            } else if (isMinor(index) && index + 1 < m_runs.size() && reads(m_runs[index + 1], index)
                && !endsAtBreak(m_runs[index])) {
                m_runs[index + 1].from = m_runs[index].from;
            } else {
                ++index;
                continue;
            }
            remove(index, 1);
            // Taking out a run can bring two of one language together; they are joined at once, so
            // that neighbours keep differing in their language.
            if (index > 0 && index < m_runs.size() && m_runs[index - 1].code == m_runs[index].code) {
                m_runs[index - 1].to = m_runs[index].to;
                remove(index, 1);
            }
            // Only the two runs before can have become absorbable.
            index -= std::min<size_t>(index, 2);
        }
    }

    // The dominant language is never short, however little there is of it in one place. Spaces and
    // digits in the run add to its weight.
    bool isMinor(size_t index) const
    {
        const Run& run = m_runs[index];
        return run.code != m_dominant && m_text.weight(run.from, run.to) < LanguageRouter::kMinimumRunLength;
    }

    // Not the same in both directions: a Korean run may take in Latin letters, but an English one
    // no Hangul. A short Latin run without any declared language can find a reader this way.
    bool reads(const Run& reader, size_t index) const
    {
        const Run& run = m_runs[index];
        return LanguageRouter::canRead(reader.code, m_text.slice(run.from, run.to).toString());
    }

    // A quotation mark or bracket after the last letter keeps a run apart from what follows.
    bool endsAtBreak(const Run& run) const
    {
        for (size_t index = run.to; index > run.from && m_text.script(index - 1) == CharScript::Neutral; --index)
            if (isOneOf(m_text[index - 1], kBreaks))
                return true;
        return false;
    }

    // References to runs from the removed place on are invalid afterwards.
    void remove(size_t index, size_t count)
    {
        m_runs.erase(m_runs.begin() + qsizetype(index), m_runs.begin() + qsizetype(index + count));
    }

    const Characters& m_text;
    std::vector<Run> m_runs;
    // Must be declared after the runs, from which it is initialised. It is settled before any run
    // is absorbed and stays the same throughout.
    std::optional<QString> m_dominant;
};

}

namespace LanguageRouter {

// A letter is here whatever has a script in the table, so "12." has none.
bool hasLetters(const QString& text)
{
    const QList<uint> scalars = text.toUcs4();
    return std::any_of(
        scalars.begin(), scalars.end(), [](uint scalar) { return script(scalar) != CharScript::Neutral; });
}

// Looks at each scalar, not just the first of a character. An empty text can be read by any
// language, but nothing can be read without one.
bool canRead(const std::optional<QString>& code, const QString& text)
{
    if (!code)
        return false;
    std::set<CharScript> readable = scripts(*code);
    readable.insert({ CharScript::Latin, CharScript::Neutral });
    const QList<uint> scalars = text.toUcs4();
    return std::all_of(scalars.begin(), scalars.end(), [&](uint scalar) { return readable.contains(script(scalar)); });
}

std::vector<LanguageRun> route(
    const QString& text, const std::vector<LanguagePref>& declared, const std::optional<QString>& neutral)
{
    // Past this point there is a first declared language to fall back on.
    if (declared.empty() || text.isEmpty())
        return {};
    const Characters characters(text);
    const std::vector<Stretch> stretches = joined(segments(characters, writers(declared)));
    if (stretches.empty())
        return { { { 0, text.size() }, neutral.value_or(declared.front().code) } };

    std::vector<Run> runs;
    for (const Stretch& stretch : stretches)
        runs.push_back({ stretch.from, stretch.to, recognised(characters, stretch) });
    // The absorbing below counts on neighbours that differ in their language.
    runs = coalesced(runs, [](Run& last, const Run& next) { last.to = next.to; });

    std::vector<LanguageRun> routed;
    for (const Run& run : ShortRuns(characters, std::move(runs)).absorbed())
        routed.push_back({ characters.range(run.from, run.to), run.code });
    return routed;
}

// A run in another language changes hands only if all its characters can be read. Adding up the
// lengths is right only for runs that follow each other without gaps, as route() returns them.
std::vector<LanguageRun> fold(const std::vector<LanguageRun>& runs, const QString& into, const QString& text)
{
    std::vector<LanguageRun> folded = runs;
    for (LanguageRun& run : folded)
        if (canRead(into, run.text(text)))
            run.code = into;
    return coalesced(
        folded, [](LanguageRun& last, const LanguageRun& next) { last.range.length += next.range.length; });
}

// What no declared language reads is left out, so the total can be less than the weight of the
// text.
Weights weights(const std::vector<LanguageRun>& runs, const QString& text)
{
    Weights total;
    for (const LanguageRun& run : runs) {
        if (run.code) {
            const Characters characters(run.text(text));
            total[*run.code] += characters.weight(0, characters.size());
        }
    }
    return total;
}

Weights readWeights(const std::vector<QString>& texts, const std::vector<LanguagePref>& declared)
{
    // The Latin letters of a web or mail address would otherwise speak for a language written in
    // Latin. A space takes its place so that the words around it do not grow together.
    static const Regex link(R"((?i)(?:\b(?:https?|ftp)://|\bwww\.)\S+|(?<![\w.+-])[\w.+-]++@[\w-]+(?:\.[\w-]+)+)");
    const size_t opening = std::min(texts.size(), kWeighedTexts);
    const size_t later = std::min(texts.size() - opening, kWeighedTexts);
    Weights total;
    for (size_t sample = 0; sample < opening + later; ++sample) {
        // Of 1000 texts the first 200 are all taken, then 200 of the other 800: 200, 204, 208 and
        // so on up to 996. With 200 or fewer there are no later samples, and the division by zero
        // is never reached.
        const size_t index =
            sample < opening ? sample : opening + (sample - opening) * (texts.size() - opening) / later;
        const QString text = link.replaced(texts[index], QString(" "));
        // Without this, route() would give a bare number to the first declared language, and it
        // would gain weight from it.
        if (!hasLetters(text))
            continue;
        for (const auto& [code, weight] : weights(route(text, declared), text))
            total[code] += weight;
    }
    return total;
}

}
