#pragma once

#include <deque>
#include <functional>
#include <optional>
#include <span>
#include <vector>

#include <QStringList>

#include "recognition/LiveWord.h"

// Makes words of sound as it comes, with a recogniser that only knows whole sounds. It cuts the sound at its pauses and
// has each stretch decoded for good; until then it has the open stretch guessed at, and tells what two guesses in a row
// agree on. Silence is never decoded. It has neither clock nor thread.
class SpeechStream {
public:
    // One text for each language; none when it was given up.
    using Decode = std::function<std::optional<QStringList>(std::span<const float> samples)>;

    // All words of the take so far.
    using Report = std::function<void(const QString& language, const std::vector<LiveWord>& words)>;

    SpeechStream(const QStringList& languages, Decode decode, Report report);

    void hear(std::span<const float> samples);

    // Does nothing unless enough was said since the last guess. For when no more sound is waiting.
    void guess();

private:
    struct Frame {
        float level = 0;
        bool isLoud = false;
    };

    struct Language {
        QString code;
        std::vector<LiveWord> settled = {};
        QStringList lastGuess = {};     // this and the next: words of the open stretch as they are compared
        QStringList told = {};
    };

    void judge(std::span<const float> frame);
    size_t quietestCut() const;
    void settle(size_t frames, bool isMidSentence);
    void tellAgreed(Language& language, const QString& guess);
    std::optional<QStringList> decode(size_t frames) const;
    std::vector<LiveWord> timed(const QString& text, size_t frames, double share = 1) const;
    size_t quietFrames() const;
    void drop(size_t frames);

    const Decode m_decode;
    const Report m_report;
    std::vector<Language> m_languages;

    std::vector<float> m_samples;     // from the beginning of the open stretch, or of the next one
    std::vector<Frame> m_frames;     // those of them that are judged
    size_t m_dropped = 0;     // the number of frames that came before these
    size_t m_guessed = 0;     // the number of these frames that the last guess heard
    std::deque<float> m_levels;     // of the last seconds
};
