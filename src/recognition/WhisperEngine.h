#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <stop_token>
#include <variant>
#include <vector>

#include <QStringList>

#include "foundation/text/TimedText.h"
#include "recognition/WhisperModel.h"

// On-device speech recognition. Making it loads nothing. Every operation blocks until the engine's own thread has done
// it; `isWarm` answers at once. What a dictation asks for goes ahead of waiting `align` calls.
// Samples are mono, 16,000 a second. A language has two letters; one that the model does not know is detected.
class WhisperEngine {
public:
    static constexpr int kSampleRate = 16000;
    static constexpr int kPromptWindow = 223;     // the tokens of a prompt that the model reads
    static constexpr size_t kShortestDecoded = 4801;     // samples

    static double seconds(size_t samples) { return double(samples) / kSampleRate; }

    struct Failure {
        enum class Kind { ModelMissing, LoadFailed, DecodeFailed, TooShort };

        Kind kind = Kind::DecodeFailed;
        QString path;     // of the model, when that is what failed

        QString localizedDescription() const;
        QString caseName() const;
    };

    // What the model is told before it listens: terms to spell right, and a text to go on from.
    struct Prompt {
        using CountTokens = std::function<int(const QString&)>;
        // The part of a context that has room in the budget, if any. Runs on the engine's thread.
        using FitContext = std::function<std::optional<QString>(int budget, const CountTokens& count)>;

        QStringList vocabulary;
        std::optional<QString> style;
        FitContext context;     // what it gives takes the place of the style
        bool countTokens = false;
        bool isAhead = false;     // the user still speaks
    };

    struct Decode {
        QString text;
        float noSpeechProb = 0;     // the highest of all segments
        float avgLogprob = 0;     // the mean of all tokens
        int tokens = 0;
        int promptTokens = 0;     // only when asked for
        std::optional<QString> context;     // as it was sent
        int contextTokens = 0;
    };

    struct LanguageGuess {
        QString code;     // the likeliest of the declared languages
        float probability = 0;
        float share = 0;     // of what all declared languages have together
        std::optional<QString> undeclared = {};     // the language that is spoken in place of a declared one
        float undeclaredP = 0;
        float declaredP = 1;

        bool isConfident() const { return share >= 0.75F; }
        static bool isUndeclared(float top, float declared) { return declared <= 0.02F && top >= 0.9F; }
    };

    // The small model works beside everything else, so it takes one core only.
    explicit WhisperEngine(WhisperModel::Size size = WhisperModel::Size::Large);
    ~WhisperEngine();

    bool isWarm() const;
    std::optional<Failure> warm();     // none: the model is loaded
    void unload();

    // Makes what lets the large model hear faster, unless it is there. The first time that takes a minute or two, on the
    // caller's thread; meanwhile, and where it cannot be kept, the model is slower but as right.
    void speedUp();

    // None for a file that cannot be read.
    static std::optional<std::vector<float>> pcm16k(const QString& file);

    // The words of a sound file in spoken order. Fails soon once it is stopped.
    std::variant<std::vector<TimedText>, Failure> align(
        const QString& file, const QString& language, const std::stop_token& stop = {});

    std::variant<Decode, Failure> decode(std::span<const float> samples, const QString& language, const Prompt& prompt);

    // None for less than 0.8 s of sound or without codes. A quiet call writes no log line.
    std::optional<LanguageGuess> detectLanguage(std::span<const float> samples, const QStringList& among, bool quiet);

private:
    class Worker;
    const std::unique_ptr<Worker> m_worker;
};
