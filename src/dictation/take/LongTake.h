#pragma once

#include <functional>
#include <mutex>
#include <vector>

#include "recognition/WhisperEngine.h"

// A long take is heard in stretches that end at pauses, each told the text before it. So most of it can be written down
// while the rest is still spoken. Where it is cut depends on the sound alone, and what was heard once is kept.
// Any thread; all of it blocks.
class LongTake {
public:
    static constexpr size_t kShortest = 12 * WhisperEngine::kSampleRate;     // samples of a stretch that others follow

    using Samples = std::span<const float>;
    using Result = std::variant<WhisperEngine::Decode, WhisperEngine::Failure>;

    // Hears samples that go on from a text; there is none at the beginning.
    using Hear = std::function<Result(Samples samples, const QString& before)>;

    // What a stretch was heard with. It counts only for the same.
    struct Conditions {
        QString all;
        QString beginning;     // what matters only until there is a text to go on from
    };

    // The whole take; of one that is still spoken, no more than the next stretch that has ended and was not heard yet.
    Result hear(Samples take, bool isEnded, const Conditions& conditions, const Hear& hear);

    // The length of the stretch that the samples begin with; none while it may still go on.
    static std::optional<size_t> stretch(Samples samples);
    static bool holdsSpeech(Samples stretch);

private:
    struct Stretch {
        size_t begin = 0;
        size_t length = 0;
        QString conditions;
        WhisperEngine::Decode decode;
    };

    std::mutex m_mutex;     // held while a stretch is heard, so that none is heard twice
    std::vector<Stretch> m_heard;
};
