/*
 * Renders one sentence to a sound file with timed words. A `SentenceTask` is a self-contained copy
 * of the text, its neighbours where needed and the voices, so `render` can work on another thread.
 * The speaker inside splits the sentence into stretches by language, has each spoken and collects
 * the parts, which are then stitched into one sound and saved. What could not be spoken as asked
 * is noted in the shortfalls, which are returned even when there is no audio.
 */
#include "reading/SentenceRenderer.h"

#include <algorithm>

#include "foundation/Log.h"
#include "reading/RunSynthesizer.h"
#include "reading/Stitcher.h"

namespace {

using RunSynthesizer::Failure;

constexpr qsizetype kFarthestNeighbour = 100;     // sentences

// Speaks the stretches of one sentence and notes what falls short.
class Speaker {
public:
    // Keeps references only: the task and the token have to outlive the speaker.
    Speaker(const SentenceTask& task, const std::stop_token& stop)
        : m_task(task)
        , m_text(task.texts[task.index])
        , m_stop(stop)
    {
    }

    std::vector<AudioRun> speak()
    {
        const Voicing& voicing = m_task.voicing;
        const std::vector<LanguageRun> runs =
            ReadingVoices::runs(m_task.index, m_task.texts, voicing.languages, voicing.held, voicing.readAs);
        // One voice for the whole sentence is tried first. If it fails, the sentence is spoken
        // stretch by stretch below, unless the engine cannot be reached.
        if (const auto whole = ReadingVoices::wholeSentenceVoice(m_text, runs, voicing.held)) {
            if (!add({ 0, m_text.size() }, *whole))
                return std::move(m_parts);
        }
        for (const LanguageRun& run : runs) {
            if (m_stop.stop_requested() || shortfalls.engineMissing)
                break;
            if (!run.text(m_text).trimmed().isEmpty())
                addRun(run);
        }
        // Empties the member, so `speak` is good for one call.
        return std::move(m_parts);
    }

    Shortfalls shortfalls;

private:
    void addRun(const LanguageRun& run)
    {
        const LanguagePref* declared = ReadingVoices::declared(m_task.voicing.languages, run.code);
        // The stretch is left out, and the others of the sentence are still spoken.
        if (!declared) {
            shortfalls.undeclared = true;
            Log::write("reader: skipped a run in an undeclared language");
            return;
        }
        std::optional<Failure> failure = add(run.range, ReadingVoices::heard(*declared, m_task.voicing.builtInVoices));
        if (failure && failure->kind == Failure::Kind::NoSuchVoice) {
            shortfalls.voiceMissing = true;
            // The second outcome replaces the first, so a system voice that succeeds leaves only
            // the note about the missing one and no refusal.
            failure = add(run.range, ReadingVoices::systemVoice(declared->code));
        }
        // Marks alone give no sound, and nobody misses it.
        if (failure && RunSynthesizer::hasWords(run.text(m_text)))
            shortfalls.refusal = failure->reason;
    }

    std::optional<Failure> add(const TextRange& range, const LanguagePref& voice)
    {
        // Positions count in the whole text: for a sentence at 200, a stretch at 15 is rendered as
        // beginning at 215.
        auto spoken =
            RunSynthesizer::render(m_text.mid(range.at, range.length), m_task.offset + range.at, voice, true, m_stop);
        if (const auto* failure = std::get_if<Failure>(&spoken)) {
            // Told apart from other failures because it ends the loop in `speak` and, in the end,
            // all rendering.
            shortfalls.engineMissing = failure->kind == Failure::Kind::Unreachable;
            return *failure;
        }
        m_parts.push_back(std::get<AudioRun>(std::move(spoken)));
        return std::nullopt;
    }

    const SentenceTask& m_task;
    const QString& m_text;
    const std::stop_token& m_stop;
    std::vector<AudioRun> m_parts;
};

}

bool Voicing::needsEngine() const
{
    const auto isOfEngine = [](const LanguagePref& language) { return language.provider != Provider::Apple; };
    return !builtInVoices && std::ranges::any_of(languages, isOfEngine);
}

SentenceTask::SentenceTask(const std::vector<Sentence>& sentences, size_t number, Voicing given)
    : texts { sentences[number].text }
    , offset(sentences[number].offset)
    , voicing(std::move(given))
{
    // A word that could be of several languages is taken for the reading's main one: the first declared.
    std::stable_partition(voicing.languages.begin(), voicing.languages.end(),
        [this](const LanguagePref& language) { return language.code == voicing.mainLanguage; });

    const auto hasLetters = [](const Sentence& sentence) { return LanguageRouter::hasLetters(sentence.text); };
    const auto nearest = [&](auto from, auto to) -> const Sentence* {
        // The limit keeps a long table of numbers from being searched to its end for every one of
        // its sentences.
        const auto farthest = from + std::min<qsizetype>(to - from, kFarthestNeighbour);
        const auto found = std::find_if(from, farthest, hasLetters);
        return found == farthest ? nullptr : &*found;
    };
    const auto sentence = sentences.begin() + qsizetype(number);
    // A sentence with letters shows its language by itself. One such as "12." does not, so the
    // nearest sentences with letters go along as context.
    if (hasLetters(*sentence))
        return;
    // The search begins at the sentence itself, which has no letters and is passed over.
    if (const Sentence* later = nearest(sentence, sentences.end()))
        texts.push_back(later->text);
    if (const Sentence* earlier = nearest(std::make_reverse_iterator(sentence), sentences.rend())) {
        texts.insert(texts.begin(), earlier->text);
        // The earlier text now stands in front, so the sentence to be spoken has moved from 0 to
        // 1.
        index = 1;
    }
}

RenderedSentence render(const SentenceTask& task, const std::stop_token& stop)
{
    Speaker speaker(task, stop);
    std::vector<AudioRun> parts = speaker.speak();
    RenderedSentence rendered;
    rendered.shortfalls = speaker.shortfalls;
    const std::optional<int> rate = Stitcher::commonFormat(parts);
    // In these cases the result has no `audioPath`. Unless the engine is missing or the work was
    // stopped, `RenderAhead::take` then marks the sentence as failed, and playback passes over it.
    if (!rate || stop.stop_requested() || rendered.shortfalls.engineMissing)
        return rendered;

    std::optional<AudioRun> sentence = Stitcher::stitch(std::move(parts), *rate);
    // A sentence that cannot be stitched and one that cannot be written are treated alike: both
    // are reported as a refusal.
    rendered.audioPath = sentence ? RunSynthesizer::writeWAV(sentence->sound) : std::nullopt;
    if (!rendered.audioPath) {
        rendered.shortfalls.refusal = "its sound could not be saved";
        Log::write("reader: the sound of a sentence could not be saved");
        return rendered;
    }
    rendered.words = std::move(sentence->words);
    rendered.duration = sentence->sound.seconds();
    return rendered;
}
