#include "reading/speech/RenderAhead.h"

#include <algorithm>
#include <utility>

#include "engine/Supervisor.h"
#include "foundation/Tell.h"
#include "platform/sound/AudioOutput.h"
#include "platform/tasks/MainLoop.h"
#include "reading/speech/RunSynthesizer.h"

namespace {

constexpr double kKeptAudio = 600;     // seconds on either side of the current sentence
constexpr double kEnoughAhead = 300;     // with less, rendering goes on
constexpr double kShortestPart = 28;     // letters: two seconds of speech
constexpr double kReserve = 0.3;     // of the time that a part may take: a clause may be longer than planned

// Also a sentence without sound counts a little, so that no text is looked through as a whole.
double seconds(const Sentence& sentence)
{
    constexpr double kLeast = 0.1;
    return std::max(sentence.duration, kLeast);
}

void forgetAudio(Sentence& sentence)
{
    if (sentence.audioPath)
        RunSynthesizer::removeWAV(*sentence.audioPath);
    sentence.reset();
}

void deleteUnless(const std::optional<QString>& kept, const std::optional<QString>& audio)
{
    if (audio && audio != kept)
        RunSynthesizer::removeWAV(*audio);
}

RenderedSentence prepareAndRender(const SentenceTask& task, bool checksEngine, const std::stop_token& stop)
{
    RenderedSentence result { task.sentence };
    if (checksEngine && !Supervisor::shared().prepareReading())
        result.shortfalls.engineMissing = true;
    else if (!stop.stop_requested())
        result = render(task, stop);
    platform::AudioOutput::prepare();
    return result;
}

}

RenderAhead::RenderAhead(std::vector<Sentence>& sentences, const size_t& current, const Voicing& voicing)
    : m_sentences(sentences)
    , m_current(current)
    , m_voicing(voicing)
{
}

RenderAhead::~RenderAhead()
{
    cancel();
    drop(0, m_sentences.size());
}

void RenderAhead::renderFrom(size_t index)
{
    m_next = index;
    m_engineChecked = false;
    renderNext();
}

void RenderAhead::cancel()
{
    abandon();
    m_next.reset();
}

// What comes next gets a queue of its own: the old one may still wait for an engine that starts.
void RenderAhead::abandon()
{
    std::exchange(m_stop, {}).request_stop();
    m_queue.reset();
    m_underWay.reset();
}

void RenderAhead::renderNext()
{
    if (!m_next)
        return;
    m_next = std::max(*m_next, m_current);     // what a jump has passed over is not heard
    double ahead = 0;
    for (size_t index = m_current; index < *m_next; ++index)
        ahead += seconds(m_sentences[index]);
    while (*m_next < m_sentences.size() && m_sentences[*m_next].isDone())
        ahead += seconds(m_sentences[(*m_next)++]);
    if (*m_next >= m_sentences.size() || ahead >= kKeptAudio) {
        m_next.reset();
        return;
    }

    if (m_underWay == m_next)
        return;
    if (m_underWay)
        abandon();     // a jump has left it behind

    m_underWay = m_next;
    SentenceTask task(m_sentences, *m_next, m_voicing);
    task.patience = lasts(ahead + task.sentence.duration);
    task.letters = std::max(kShortestPart, task.patience * (1 - kReserve) / m_secondsPerLetter);
    const bool checksEngine = !std::exchange(m_engineChecked, true) && m_voicing.needsEngine();
    if (!m_queue)
        m_queue = std::make_unique<platform::SerialQueue>("quorvane.gen");
    m_queue->async([this, index = *m_next, task = std::move(task), checksEngine, stop = m_stop.get_token()] {
        const std::optional<QString>& before = task.sentence.audioPath;
        platform::onMain([this, index, before, stop, result = prepareAndRender(task, checksEngine, stop)] {
            if (!stop.stop_requested())
                take(index, before, result);
            else
                deleteUnless(before, result.sentence.audioPath);
        });
    });
}

// `before` is the audio that the sentence had when its next part was begun.
void RenderAhead::take(size_t index, const std::optional<QString>& before, const RenderedSentence& result)
{
    platform::expectMainThread();
    m_underWay.reset();
    // One text that took no time, as when another voice stepped in, says little of the next.
    if (result.secondsPerLetter)
        m_secondsPerLetter = std::max(*result.secondsPerLetter, m_secondsPerLetter / 2);
    if (result.shortfalls.engineMissing) {
        m_next.reset();
    } else {
        Sentence& sentence = m_sentences[index];
        if (sentence.audioPath == before) {
            deleteUnless(result.sentence.audioPath, before);
            sentence = result.sentence;
        } else {     // the audio that this part continues was dropped meanwhile
            deleteUnless(before, result.sentence.audioPath);
        }
        renderNext();
    }
    tell(onRendered, result.shortfalls);
}

std::optional<size_t> RenderAhead::firstMissing() const
{
    double ahead = 0;
    for (size_t index = m_current; index < m_sentences.size() && ahead < kEnoughAhead; ++index) {
        const Sentence& sentence = m_sentences[index];
        if (!sentence.isDone())
            return index;
        ahead += seconds(sentence);
    }
    return std::nullopt;
}

void RenderAhead::drop(size_t from, size_t to)
{
    for (size_t index = from; index < to; ++index)
        forgetAudio(m_sentences[index]);
}

void RenderAhead::dropFarAudio()
{
    const auto trim = [](auto nearest, auto farthest) {
        double kept = 0;
        for (auto sentence = nearest; sentence != farthest; ++sentence) {
            if (kept < kKeptAudio)
                kept += sentence->duration;
            else if (sentence->audioPath)
                forgetAudio(*sentence);
        }
    };
    const auto current = m_sentences.begin() + qsizetype(m_current);
    trim(std::make_reverse_iterator(current), m_sentences.rend());
    trim(current, m_sentences.end());
}
