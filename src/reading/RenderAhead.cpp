/*
 * Keeps audio rendered for the sentences around the one being heard, one sentence at a time.
 * `renderNext` picks the next sentence without audio and hands a copy of its text to a serial
 * queue; the result returns to the main thread, where `take` stores it and asks for the next.
 * Sentences are touched on the main thread only. Cancelling marks outstanding work as stopped, and
 * its late results are thrown away together with their files.
 */
#include "reading/RenderAhead.h"

#include <algorithm>
#include <utility>

#include "engine/Supervisor.h"
#include "foundation/Tell.h"
#include "platform/sound/AudioOutput.h"
#include "platform/tasks/MainLoop.h"
#include "reading/RunSynthesizer.h"

namespace {

constexpr double kKeptAudio = 600;     // seconds on either side of the current sentence
constexpr double kEnoughAhead = 300;     // with less, rendering goes on

// Also a sentence without sound counts a little, so that no text is looked through as a whole.
double seconds(const Sentence& sentence)
{
    constexpr double kLeast = 0.1;
    return std::max(sentence.duration, kLeast);
}

void forgetAudio(Sentence& sentence)
{
    // The file goes first, since `reset` is what makes the sentence unrendered again.
    if (sentence.audioPath)
        RunSynthesizer::removeWAV(*sentence.audioPath);
    sentence.reset();
}

RenderedSentence prepareAndRender(const SentenceTask& task, bool checksEngine, const std::stop_token& stop)
{
    RenderedSentence result;
    // Runs on the queue, as preparing the engine may take long. The stop is looked at afterwards,
    // because the reading may have moved on meanwhile.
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

// What comes next gets a queue of its own: the old one may still wait for an engine that starts.
void RenderAhead::cancel()
{
    // The old source stops all work handed out so far, and the new one in its place lets later
    // work run.
    std::exchange(m_stop, {}).request_stop();
    m_queue.reset();
    m_isRendering = false;
    m_next.reset();
}

void RenderAhead::renderNext()
{
    if (m_isRendering || !m_next)
        return;
    // From here on `ahead` adds up the audio between the current sentence and the next one to
    // render. Ten sentences of 60 seconds reach the 600 that are kept, and rendering rests.
    m_next = std::max(*m_next, m_current);     // what a jump has passed over is not heard
    double ahead = 0;
    for (size_t index = m_current; index < *m_next; ++index)
        ahead += seconds(m_sentences[index]);
    while (*m_next < m_sentences.size() && m_sentences[*m_next].audioPath)
        ahead += seconds(m_sentences[(*m_next)++]);
    if (*m_next >= m_sentences.size() || ahead >= kKeptAudio) {
        m_next.reset();
        return;
    }

    m_isRendering = true;
    // The engine is checked for the first sentence after each `renderFrom`, not for every one.
    const bool checksEngine = !std::exchange(m_engineChecked, true) && m_voicing.needsEngine();
    if (!m_queue)
        m_queue = std::make_unique<platform::SerialQueue>("quorvane.gen");
    m_queue->async([this, index = *m_next, task = SentenceTask(m_sentences, *m_next, m_voicing), checksEngine,
                       stop = m_stop.get_token()] {
        platform::onMain([this, index, stop, result = prepareAndRender(task, checksEngine, stop)] {
            // The token is tested before `this` is used: after a cancel, which the destructor also
            // does, the object may no longer exist.
            if (!stop.stop_requested())
                take(index, result);
            else if (result.audioPath)
                RunSynthesizer::removeWAV(*result.audioPath);
        });
    });
}

void RenderAhead::take(size_t index, const RenderedSentence& result)
{
    m_isRendering = false;
    if (result.shortfalls.engineMissing) {
        m_next.reset();
    } else {
        Sentence& sentence = m_sentences[index];
        sentence.audioPath = result.audioPath;
        sentence.words = result.words;
        sentence.duration = result.duration;
        sentence.failed = !result.audioPath;
        // `renderFrom` may have pointed elsewhere during the rendering. The result is stored all
        // the same, and the new place is kept.
        if (m_next == index)
            ++*m_next;
        renderNext();
    }
    // Last, because the listener may destroy the reading and this object with it.
    tell(onRendered, result.shortfalls);
}

std::optional<size_t> RenderAhead::firstMissing() const
{
    // Looks less far than rendering fills up, so a gap 400 seconds ahead does not set it going
    // again.
    double ahead = 0;
    for (size_t index = m_current; index < m_sentences.size() && ahead < kEnoughAhead; ++index) {
        const Sentence& sentence = m_sentences[index];
        if (!sentence.audioPath && !sentence.failed)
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
            // The sentence that crosses the limit is still kept: with 590 seconds counted, one of
            // 20 stays and the one after it goes. The current sentence comes first in its
            // direction and is therefore never dropped.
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
