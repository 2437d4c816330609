#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <stop_token>
#include <vector>

#include "platform/tasks/SerialQueue.h"
#include "reading/language/Sentence.h"
#include "reading/speech/SentenceRenderer.h"

// Gives the sentences of a reading their audio, one at a time in the background, and keeps ten minutes of it on either
// side of the current one. A sentence that the listener would have to wait for gets it part by part, each taking no
// longer than what is ready lasts. Main thread only.
class RenderAhead {
public:
    // All three are the reading's, and outlive this.
    RenderAhead(std::vector<Sentence>& sentences, const size_t& current, const Voicing& voicing);
    ~RenderAhead();

    // A sentence has got audio, or more of it, or has failed; with `engineMissing` it is neither, and rendering rests.
    // May destroy this.
    std::function<void(const Shortfalls&)> onRendered;

    // How many seconds the listener still hears of that much audio, counted from where the current sentence begins.
    std::function<double(double audio)> lasts;

    // Goes on at that sentence, as far ahead as is kept.
    void renderFrom(size_t index);
    bool isAt(size_t index) const { return m_next == index; }

    // Abandons what it renders, and rests.
    void cancel();

    // The sentence to render next, when less than five minutes are ready.
    std::optional<size_t> firstMissing() const;

    // Audio that is dropped is deleted.
    void drop(size_t from, size_t to);
    void dropFarAudio();

private:
    void renderNext();
    void abandon();
    void take(size_t index, const std::optional<QString>& before, const RenderedSentence& result);

    std::vector<Sentence>& m_sentences;
    const size_t& m_current;
    const Voicing& m_voicing;

    std::unique_ptr<platform::SerialQueue> m_queue;
    std::stop_source m_stop;
    std::optional<size_t> m_next;     // the sentence to look at next; none: it rests
    std::optional<size_t> m_underWay;     // the sentence that is being rendered
    bool m_engineChecked = false;     // since rendering last began
    double m_secondsPerLetter = 0.04;     // that an engine voice last took
};
