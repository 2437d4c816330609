/*
 * Renders a sentence, or its next part, on a copy that the caller takes over afterwards.
 * `SentenceTask` gathers what is needed, with neighbouring texts for a sentence without letters;
 * `render` lets a `Speaker` speak the language runs of the part, and `add` joins their sound to
 * what was there and writes a new file. Progress is counted from the end of the text in `rest`.
 * When it is stopped or the engine is missing, the sentence comes back as it went in.
 */
#include "reading/speech/SentenceRenderer.h"

#include <algorithm>

#include "foundation/Log.h"
#include "foundation/Stopwatch.h"
#include "reading/language/Splitter.h"
#include "reading/speech/RunSynthesizer.h"
#include "reading/speech/Stitcher.h"

namespace {

using RunSynthesizer::Failure;

// Keeps a long stretch without letters, such as a table of numbers, from being searched to the end
// of the reading.
constexpr qsizetype kFarthestNeighbour = 100;     // sentences

// Speaks the stretches of one sentence and notes what falls short.
class Speaker {
public:
    // A `rest` of 0 means here that nothing is spoken yet, so the whole text is taken. It is read
    // from the task, because `rest` is initialised before `m_text`.
    Speaker(const SentenceTask& task, const std::stop_token& stop)
        : rest(task.sentence.rest > 0 ? task.sentence.rest : task.sentence.text.size())
        , m_task(task)
        , m_text(task.sentence.text)
        , m_stop(stop)
    {
    }

    std::vector<AudioRun> speak()
    {
        const Voicing& voicing = m_task.voicing;
        // The whole sentence is divided, not just the part, so that the languages are judged on
        // the same text whichever part is due.
        const std::vector<LanguageRun> runs =
            ReadingVoices::runs(m_task.index, m_task.texts, voicing.languages, voicing.held, voicing.readAs);
        const qsizetype from = m_text.size() - rest;
        const qsizetype to = partEnd(runs, from);
        // With 120 characters and a rest of 50, the part begins at 70; if it ends at 100, 20
        // remain. This moves on even if a voice then refuses, so the same stretch is not tried for
        // ever.
        rest = m_text.size() - to;
        // One voice for everything is tried first. If it fails, the part is spoken run by run
        // below, unless the engine is missing, which ends the loop at its first check.
        if (const auto whole = ReadingVoices::wholeSentenceVoice(m_text, runs, voicing.held)) {
            if (!add({ from, to - from }, *whole))
                return std::move(m_parts);
        }
        for (const LanguageRun& run : runs) {
            if (m_stop.stop_requested() || shortfalls.engineMissing)
                break;
            // The part may begin or end inside a run, and runs outside it shrink to nothing and
            // are skipped.
            const LanguageRun spoken { run.range.intersection({ from, to - from }), run.code };
            if (!spoken.text(m_text).trimmed().isEmpty())
                addRun(spoken);
        }
        return std::move(m_parts);
    }

    qsizetype rest;     // of the text, that is not spoken yet
    Shortfalls shortfalls;
    std::optional<double> secondsPerLetter;

private:
    // The voices of the engine take their time. A system voice says in one go what it has to say.
    qsizetype partEnd(const std::vector<LanguageRun>& runs, qsizetype from) const
    {
        // An undeclared run counts as quick too: `addRun` skips it without asking a voice.
        const auto isSlow = [&voicing = m_task.voicing](const LanguageRun& run) {
            const LanguagePref* declared = ReadingVoices::declared(voicing.languages, run.code);
            return declared && !voicing.builtInVoices && declared->provider != Provider::Apple;
        };
        if (std::ranges::none_of(runs, isSlow))
            return m_text.size();
        const qsizetype end = Splitter::partEnd(m_text, from, m_task.letters);
        // An end inside a run of an engine voice may stay. In another run it moves to that run's
        // end: a part ending at 40, in a system voice's run from 30 to 60, goes on to 60. An end
        // right between two runs cuts neither.
        const auto cut = std::ranges::find_if(
            runs, [end](const LanguageRun& run) { return run.range.at < end && end < run.range.end(); });
        return cut == runs.end() || isSlow(*cut) ? end : cut->range.end();
    }

    void addRun(const LanguageRun& run)
    {
        const LanguagePref* declared = ReadingVoices::declared(m_task.voicing.languages, run.code);
        if (!declared) {
            shortfalls.undeclared = true;
            Log::write("reader: skipped a run in an undeclared language");
            return;
        }
        std::optional<Failure> failure = add(run.range, ReadingVoices::heard(*declared, m_task.voicing.builtInVoices));
        if (failure && failure->kind == Failure::Kind::NoSuchVoice) {
            shortfalls.voiceMissing = true;
            failure = add(run.range, ReadingVoices::systemVoice(declared->code));
        }
        // Marks alone give no sound, and nobody misses it.
        if (failure && RunSynthesizer::hasWords(run.text(m_text)))
            shortfalls.refusal = failure->reason;
    }

    std::optional<Failure> add(const TextRange& range, const LanguagePref& voice)
    {
        const QString text = m_text.mid(range.at, range.length);
        const Stopwatch rendering;
        // One patience serves all runs of the part: of 8 seconds, a run that starts after 3 has 5
        // left to wait for its words.
        const double patience = m_task.patience - m_sinceStart.seconds();
        auto spoken = RunSynthesizer::render(text, m_task.sentence.offset + range.at, voice, patience, m_stop);
        if (const auto* failure = std::get_if<Failure>(&spoken)) {
            // Written anew by each failure. It stays true once set, because `speak` asks no
            // further voice then.
            shortfalls.engineMissing = failure->kind == Failure::Kind::Unreachable;
            return *failure;
        }
        // Includes the time spent listening for words, as that delays the sound just as much. The
        // last engine run of the part decides.
        if (voice.provider != Provider::Apple)
            secondsPerLetter = rendering.seconds() / Splitter::letters(text);
        m_parts.push_back(std::get<AudioRun>(std::move(spoken)));
        return std::nullopt;
    }

    const SentenceTask& m_task;
    const QString& m_text;
    const std::stop_token& m_stop;
    const Stopwatch m_sinceStart;
    std::vector<AudioRun> m_parts;
};

// Adds the new sound to the sentence's audio. The sample rate stays, because the player plays on into the new part.
bool add(std::vector<AudioRun> parts, Sentence& sentence)
{
    std::optional<int> rate = Stitcher::commonFormat(parts);
    // Earlier sound goes in front, with its words, and its sample rate wins over that of the new
    // parts. `parts` must hold something, which `render` checks.
    if (auto before = sentence.audioPath ? RunSynthesizer::readWAV(*sentence.audioPath) : std::nullopt) {
        rate = before->sampleRate;
        parts.insert(parts.begin(), { std::move(*before), sentence.words });
    }
    std::optional<AudioRun> joined = Stitcher::stitch(std::move(parts), *rate);
    const std::optional<QString> path = joined ? RunSynthesizer::writeWAV(joined->sound) : std::nullopt;
    if (!path)
        return false;
    // The sentence changes only once the file is written, so a failure leaves its old audio, words
    // and duration together. The earlier file is not removed here.
    sentence.audioPath = path;
    sentence.words = std::move(joined->words);
    sentence.duration = joined->sound.seconds();
    return true;
}

}

bool Voicing::needsEngine() const
{
    const auto isOfEngine = [](const LanguagePref& language) { return language.provider != Provider::Apple; };
    return !builtInVoices && std::ranges::any_of(languages, isOfEngine);
}

SentenceTask::SentenceTask(const std::vector<Sentence>& sentences, size_t number, Voicing given)
    : sentence(sentences[number])
    , texts { sentence.text }
    , voicing(std::move(given))
{
    // A word that could be of several languages is taken for the reading's main one: the first declared.
    std::stable_partition(voicing.languages.begin(), voicing.languages.end(),
        [this](const LanguagePref& language) { return language.code == voicing.mainLanguage; });

    const auto hasLetters = [](const Sentence& sentence) { return LanguageRouter::hasLetters(sentence.text); };
    // Looks from `from` onwards, over a limited number of sentences, for one with letters. It
    // serves both directions, backwards with reverse iterators.
    const auto nearest = [&](auto from, auto to) -> const Sentence* {
        const auto farthest = from + std::min<qsizetype>(to - from, kFarthestNeighbour);
        const auto found = std::find_if(from, farthest, hasLetters);
        return found == farthest ? nullptr : &*found;
    };
    // Letters of its own are enough to judge a language by, so the neighbours are left out.
    if (hasLetters(sentence))
        return;
    const auto place = sentences.begin() + qsizetype(number);
    if (const Sentence* later = nearest(place, sentences.end()))
        texts.push_back(later->text);
    // A reverse iterator made from `place` begins at the sentence before it. Its text goes to the
    // front, which moves the sentence from 0 to 1, and `index` has to follow.
    if (const Sentence* earlier = nearest(std::make_reverse_iterator(place), sentences.rend())) {
        texts.insert(texts.begin(), earlier->text);
        index = 1;
    }
}

RenderedSentence render(const SentenceTask& task, const std::stop_token& stop)
{
    Speaker speaker(task, stop);
    std::vector<AudioRun> parts = speaker.speak();
    RenderedSentence rendered { task.sentence, speaker.shortfalls, speaker.secondsPerLetter };
    // What was spoken up to here is dropped and `rest` stays as it was, so the same part can be
    // rendered again in full.
    if (stop.stop_requested() || rendered.shortfalls.engineMissing)
        return rendered;

    Sentence& sentence = rendered.sentence;
    sentence.rest = speaker.rest;
    if (!parts.empty() && !add(std::move(parts), sentence)) {
        rendered.shortfalls.refusal = "its sound could not be saved";
        Log::write("reader: the sound of a sentence could not be saved");
    }
    // A part without sound is no failure while more text is to come, nor when an earlier part can
    // be heard.
    sentence.failed = !sentence.audioPath && sentence.rest == 0;
    return rendered;
}
