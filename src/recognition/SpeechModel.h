#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <span>
#include <stop_token>
#include <vector>

#include <QByteArray>
#include <QStringList>

#include "recognition/RememberedSilence.h"

struct whisper_context;
struct whisper_full_params;

// A loaded speech-recognition model: all that the program knows of the recognition library. One thread at a time.
class SpeechModel {
public:
    struct Request {
        QByteArray language;
        QByteArray prompt;
        bool wordByWord = false;     // each segment is a word
        std::stop_token stop {};     // makes it fail soon
    };

    struct Segment {
        QByteArray text;
        double start = 0;     // in seconds
        double end = 0;
    };

    struct Heard {
        std::vector<Segment> segments;
        float noSpeech = 0;     // how sure it is that nobody spoke, where it is surest; not told word by word
        float confidence = 0;     // mean log-probability of the tokens
        int tokens = 0;
    };

    // None when the file is no model. Without a number of threads it works with half of the cores.
    static std::unique_ptr<SpeechModel> load(const QString& path, std::optional<int> threads = {});

    // The large model, which needs the silence after a take.
    static std::unique_ptr<SpeechModel> loadWithSilence(const QString& path, const DerivedFile& silence);
    ~SpeechModel();

    static int halfOfTheCores();
    void setThreads(int threads) { m_threads = threads; }

    // None when the library fails.
    std::optional<Heard> listen(std::span<const float> samples, const Request& request);

    // A quick first hearing of five seconds at most: one text for each request, whose language the model must know. None
    // when the library fails or it is cancelled.
    std::optional<QStringList> glance(
        std::span<const float> samples, const std::vector<Request>& requests, const std::atomic<bool>& isCancelled);

    // The probability of each language that the model knows, by `languageNumber`; empty when the library fails.
    std::vector<float> languages(std::span<const float> samples);
    static std::optional<int> languageNumber(const QString& code);
    static QString languageCode(int number);

    int countTokens(const QString& text) const;

private:
    SpeechModel(whisper_context* context, int threads);

    struct Pass;
    struct SilenceWatch;
    int window(size_t samples) const;
    int fullWindow() const;
    std::optional<Pass> listenOnce(std::span<const float> samples, const Request& request, int window);
    whisper_full_params parameters(int window);
    bool setWindow(int window);
    float noSpeech();

    whisper_context* const m_context;
    int m_threads;
    std::optional<RememberedSilence> m_silence;
};
