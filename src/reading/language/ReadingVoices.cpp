/*
 * Decides which voices read a text. The languages of all its sentences are weighed together, and
 * the heaviest, or the one chosen by the user, may hold the whole reading in one voice if its
 * provider is Supertonic. Each sentence is then routed into runs, and the held voice takes the
 * sentence only if it, or the same speaker in another language, fits these runs. No state is kept
 * between calls: the weighing and the routing are done anew from the texts and declared languages
 * passed in.
 */
#include "reading/language/ReadingVoices.h"

#include <algorithm>
#include <cmath>

#include "engine/VoiceDiscovery.h"
#include "foundation/voices/SystemVoices.h"
#include "foundation/voices/VoiceModel.h"
#include "platform/text/Unicode.h"
#include "reading/language/Splitter.h"

using platform::unicode::Regex;

namespace {

using Languages = ReadingVoices::Languages;
using Code = ReadingVoices::Code;
using LanguageRouter::Weights;

double weightOf(const Weights& weights, const QString& code)
{
    const auto found = weights.find(code);
    return found == weights.end() ? 0 : found->second;
}

// The first of the heaviest languages that the condition admits.
template <typename Condition>
const LanguagePref* heaviest(const Languages& languages, const Weights& weights, const Condition& isCandidate)
{
    // Points into the given languages and is valid only as long as they are. Only a greater weight
    // replaces the best so far, so equal ones go to the language declared first; null if none is
    // admitted.
    const LanguagePref* best = nullptr;
    for (const LanguagePref& language : languages)
        if (isCandidate(language) && (!best || weightOf(weights, language.code) > weightOf(weights, best->code)))
            best = &language;
    return best;
}

bool isSupertonic(const LanguagePref& language)
{
    return language.provider == Provider::Supertonic;
}

// Folding comes last, as it needs finished runs: the language to read as takes over those it can
// read, and the others keep theirs.
std::vector<LanguageRun> routed(const QString& text, const Languages& over, const Code& neutral, const Code& readAs)
{
    const std::vector<LanguageRun> runs = LanguageRouter::route(text, over, neutral);
    return readAs ? LanguageRouter::fold(runs, *readAs, text) : runs;
}

// The language of a text without letters: a list number's is that of the item after it, any other's what came before.
Code neighbourLanguage(size_t index, const std::vector<QString>& texts, const Languages& over)
{
    static const Regex listNumber(R"(^\s*\d+[.)]\s*$)");
    const auto text = texts.begin() + qsizetype(index);
    // The reversed iterator starts at the text just before this one, so both searches go outwards
    // and find the nearest text with letters on either side.
    const auto earlier = std::find_if(std::make_reverse_iterator(text), texts.rend(), LanguageRouter::hasLetters);
    const auto later = std::find_if(text + 1, texts.end(), LanguageRouter::hasLetters);
    // The run nearest to the text counts: the last of the text before, the first of the text
    // after. Either may be without a language.
    const Code before = earlier == texts.rend() ? std::nullopt : LanguageRouter::route(*earlier, over).back().code;
    const Code after = later == texts.end() ? std::nullopt : LanguageRouter::route(*later, over).front().code;
    // A "3." between an English item and a Korean one is read in Korean; "2024" in the same place
    // is read in English. If the preferred side has no language, the other one decides.
    return listNumber.contains(*text) ? (after ? after : before) : (before ? before : after);
}

}

// The user's choice is reported first, then a held voice, then the heaviest Supertonic language;
// with none of these there is no line. A share of 0.256 is shown as 26%.
std::optional<QString> ReadingVoices::Hold::logLine() const
{
    const auto percent = [this](const QString& code) {
        return QString::number(std::lround(weightOf(shares, code) * 100)) + "%";
    };
    if (chosen && language)
        return (voice ? "held in " + voice->voice : QString("routed")) + " (read as " + *language
            + ", chosen in the panel)";
    if (voice)
        return "held in " + voice->voice + " (" + voice->code + " " + percent(voice->code) + " of the read)";
    if (supertonic)
        return "routed (" + *supertonic + " " + percent(*supertonic) + " of the read)";
    return std::nullopt;
}

// Weights of 30 for Korean and 10 for English give shares of 0.75 and 0.25, and Korean becomes the
// language of the reading.
ReadingVoices::Hold ReadingVoices::hold(const std::vector<QString>& texts, const Languages& over, const Code& readAs)
{
    const Weights weights = LanguageRouter::readWeights(texts, over);
    double total = 0;
    for (const auto& [code, weight] : weights)
        total += weight;

    Hold hold;
    for (const auto& [code, weight] : weights)
        hold.shares[code] = total > 0 ? weight / total : 0;
    // No weight is asked for here, so a declared Supertonic language is noted even if the texts
    // contain none of it.
    if (const LanguagePref* supertonic = heaviest(over, weights, isSupertonic))
        hold.supertonic = supertonic->code;

    // A choice that is not among the declared languages counts as no choice.
    const LanguagePref* reader = declared(over, readAs);
    hold.chosen = reader != nullptr;
    // Texts without letters weigh nothing; without the condition the first declared language would
    // win them all.
    if (!reader)
        reader =
            heaviest(over, weights, [&](const LanguagePref& language) { return weightOf(weights, language.code) > 0; });
    if (reader) {
        hold.language = reader->code;
        // With another provider the language is known but no voice is held, so the sentences are
        // read run by run.
        if (isSupertonic(*reader))
            hold.voice = *reader;
    }
    return hold;
}

std::optional<LanguagePref> ReadingVoices::sharedVoice(const std::vector<QString>& texts, const Languages& over)
{
    return hold(texts, over).voice;
}

std::optional<LanguagePref> ReadingVoices::panelLanguage(const QString& text, const Languages& over, const Code& readAs)
{
    if (over.empty())
        return std::nullopt;
    // The class name is needed, since the variable being declared hides the function of the same
    // name.
    const Hold hold = ReadingVoices::hold(texts(Splitter::sentences(text)), over, readAs);
    if (hold.voice)
        return hold.voice;
    // Without a language in the hold nothing is found, and the first declared one is shown.
    const LanguagePref* shown = declared(over, hold.language);
    return shown ? *shown : over.front();
}

LanguagePref ReadingVoices::pickerLanguage(const QString& text, const Languages& over)
{
    if (over.empty())
        return { "en-US", Provider::Kokoro, {} };
    // A single language needs no splitting and weighing. With several, panelLanguage() always has
    // an answer, as it returns none only for an empty list.
    return over.size() == 1 ? over.front() : *panelLanguage(text, over);
}

std::vector<LanguageRun> ReadingVoices::runs(size_t index, const std::vector<QString>& texts, const Languages& over,
    const std::optional<LanguagePref>& held, const Code& readAs)
{
    const QString& text = texts[index];
    if (LanguageRouter::hasLetters(text))
        return runs(text, over, readAs);
    // The neighbours come first, then the held voice; if neither gives a language, route() falls
    // back on the first declared one.
    Code neutral = neighbourLanguage(index, texts, over);
    if (!neutral && held)
        neutral = held->code;
    return routed(text, over, neutral, readAs);
}

std::vector<LanguageRun> ReadingVoices::runs(const QString& text, const Languages& over, const Code& readAs)
{
    return routed(text, over, std::nullopt, readAs);
}

std::optional<LanguagePref> ReadingVoices::heldVoice(
    const LanguagePref& held, const QString& text, const std::vector<LanguageRun>& runs)
{
    // Counted in characters as a user sees them, not in the weights used for routing.
    std::map<QString, qsizetype> characters;
    for (const LanguageRun& run : runs)
        if (run.code)
            characters[*run.code] += platform::unicode::characterCount(run.text(text));
    // If the held language occurs in the sentence, its voice reads everything or nothing. A Korean
    // voice keeps a sentence with some English in it, but an English voice gives up one with some
    // Hangul.
    if (characters.contains(held.code)) {
        const bool readsAll = std::all_of(runs.begin(), runs.end(),
            [&](const LanguageRun& run) { return LanguageRouter::canRead(held.code, run.text(text)); });
        return readsAll ? std::optional(held) : std::nullopt;
    }
    // The held language does not occur, so the one with the most characters is looked for. There
    // is none if no run has a language.
    const auto main = std::max_element(characters.begin(), characters.end(),
        [](const auto& one, const auto& other) { return one.second < other.second; });
    if (main == characters.end())
        return std::nullopt;
    const QString language = ProviderRegistry::languagePart(main->first);
    // The last part of the name is taken for the speaker: a held voice ending in "_x" becomes
    // "st_ko_x" for a Korean sentence.
    const QStringList parts = held.voice.split(u'_', Qt::SkipEmptyParts);
    if (parts.isEmpty() || !ProviderRegistry::supertonicLanguages().contains(language))
        return std::nullopt;
    // The same speaker in the other language.
    return LanguagePref { main->first, Provider::Supertonic, "st_" + language + "_" + parts.last() };
}

// One run without a language is enough to refuse a single voice. Without any runs the check
// passes, but heldVoice() then finds no characters and returns none.
std::optional<LanguagePref> ReadingVoices::wholeSentenceVoice(
    const QString& text, const std::vector<LanguageRun>& runs, const std::optional<LanguagePref>& held)
{
    const bool isCovered =
        std::all_of(runs.begin(), runs.end(), [](const LanguageRun& run) { return run.code.has_value(); });
    return held && isCovered ? heldVoice(*held, text, runs) : std::nullopt;
}

// Keeps the order, so an index into the sentences is also one into the texts.
std::vector<QString> ReadingVoices::texts(const std::vector<Sentence>& sentences)
{
    std::vector<QString> texts;
    texts.reserve(sentences.size());
    for (const Sentence& sentence : sentences)
        texts.push_back(sentence.text);
    return texts;
}

// The pointer leads into the given list, which must outlive it. A missing code matches nothing.
const LanguagePref* ReadingVoices::declared(const Languages& languages, const Code& code)
{
    const auto found = std::ranges::find(languages, code, &LanguagePref::code);
    return found == languages.end() ? nullptr : &*found;
}

// A declared system voice is kept as the user chose it; only those of other providers are
// replaced.
LanguagePref ReadingVoices::heard(const LanguagePref& declared, bool builtInVoices)
{
    return builtInVoices && declared.provider != Provider::Apple ? systemVoice(declared.code) : declared;
}

// The voice is left empty if no system voice is found for the language.
LanguagePref ReadingVoices::systemVoice(const QString& code)
{
    return { code, Provider::Apple, ProviderRegistry::bestAppleVoice(code).value_or(QString()) };
}
